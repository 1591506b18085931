/*
 * Plays the account service in memory: one set of closure variables holds the person, the sign-in
 * in force, a held sign-in, the computers and a waiting deletion, and the client's calls read or
 * change them. Most calls pass through `refusal`, which hands out a refusal prepared by
 * `refuseNext`, and then through `signedIn` or `goingOn`, which check that the state allows the
 * call. A sign-in that succeeds ends in `complete`, and `change` tells the listeners of it. `stop`
 * closes the object for good; a later `start` doesn't reopen it.
 */
import { randomUUID } from 'node:crypto';
import { refused } from '../../../shared/coded-error.ts';
import type { SignInWay } from '../../../shared/contracts/local-window-contract.ts';
import { listenerList } from '../../../shared/listeners.ts';
import { LOOPBACK_HTTP_BUILT_IN } from '../../../shared/service-origin.ts';
import { type Clock, systemClock } from '../../../shared/timers.ts';
import { SIGN_IN_WAY_ORDER } from '../access/local-sign-in-ways.ts';
import type {
  AccountChangeReason,
  AccountRefusal,
  AccountSignIn,
  HeldSignIn,
  LocalVimraAccountClient,
  SignInRefusal,
  SignInResult,
} from './account-client.ts';
import type {
  Account,
  Computer,
  Deletion,
  WaitingDeletion,
  WayBackComputer,
} from './service/account-service.ts';
import { PersonText } from './service/person-text.ts';
import { STATEMENT_LIFE_SECONDS, standInStatements } from './stand-in-statements.ts';

/**
 * `complete` copies the account id and `signupCompletedVia` into the sign-in, while the other two
 * are read from the current person at each call.
 */
export interface StandInPerson {
  readonly accountId: string;
  readonly signupCompletedVia: string;
  readonly maskedEmail: string | null;
  readonly displayName: string | null;
}

/** The calls that can be refused: all that ask the account service. */
export type StandInCall =
  | 'signIn'
  | 'continueSignUp'
  | 'listWayBackDevices'
  | 'takeWayBack'
  | 'requestStatement'
  | 'removeDevice'
  | 'confirmThisComputer'
  | 'signedInAs'
  | 'whoSignedIn'
  | 'acceptDocument'
  | 'reauthenticate'
  | 'readAccount'
  | 'listNotices'
  | 'listDevices'
  | 'renameDevice'
  | 'endAccount'
  | 'endAccountByDevice'
  | 'keepAccount'
  | 'exportAccount';

/**
 * Stands in for the account service and its client, with one person and no network: for tests, and
 * for a development run in which a first run is gone through offline.
 */
export interface AccountStandIn extends LocalVimraAccountClient {
  /** Who signs in from now on. */
  beSignedInBy(person: Partial<StandInPerson>): void;
  /**
   * Holds one refusal for each call: a second one set before the call replaces the first, and the
   * call that meets it uses it up.
   */
  refuseNext(call: StandInCall, refusal: SignInRefusal): void;
  /** The service ends the sign-in, for example with "account-suspended". */
  end(reason: Exclude<AccountChangeReason, 'signed-in'>): void;
}

export interface AccountStandInOptions {
  readonly serviceOrigin: string;
  /** What the person does in the browser; absent, each sign-in succeeds at once. */
  readonly browser?: ((cancelled: AbortSignal) => Promise<void>) | undefined;
  readonly ways?: readonly SignInWay[] | undefined;
  readonly clock?: Clock | undefined;
}

const SOMEONE: StandInPerson = {
  accountId: '0b5f2c52-6d0e-4c5f-9a37-6a2f4f0f6a11',
  signupCompletedVia: 'platform-email',
  maskedEmail: 'n•••@example.org',
  displayName: 'Noa Example',
};
const THIS_COMPUTER = '7f0d2b1e-52a4-4b0e-8a55-1c9f3f0b7d22';

export function accountStandIn({
  serviceOrigin,
  browser = async () => {},
  ways = SIGN_IN_WAY_ORDER,
  clock = systemClock,
}: AccountStandInOptions): AccountStandIn {
  if (!LOOPBACK_HTTP_BUILT_IN) throw new Error('The account stand-in is for development only.');

  const statements = standInStatements(serviceOrigin, clock.now);
  const changes = listenerList<[AccountSignIn | null, AccountChangeReason]>();
  const refusals = new Map<StandInCall, SignInRefusal>();
  // Kept apart from `signIn`, so changing the person leaves the account id of a sign-in in force
  // as it was.
  let person = SOMEONE;
  let deviceId = THIS_COMPUTER;
  let signIn: AccountSignIn | null = null;
  let held: HeldSignIn | null = null;
  let lastWay: SignInWay | null = null;
  // The newest `signIn` call's controller, which also serves as its identity: an older call sees
  // that it was overtaken when this is no longer its own.
  let attempt: AbortController | null = null;
  let closed = false;
  let others: readonly Computer[] = OTHER_COMPUTERS;
  let deletion: WaitingDeletion | null = null;
  // New names by device id, laid over the list when it is read, because this computer's entry is
  // built anew each time and couldn't keep one.
  const names = new Map<string, string>();

  const devices = (by: AccountSignIn) =>
    [thisComputer(by), ...others].map(one => ({
      ...one,
      name: names.get(one.deviceId) ?? one.name,
    }));

  function account(by: AccountSignIn): Account {
    return {
      accountId: by.accountId,
      state: 'active',
      signupCompletedVia: by.signupCompletedVia,
      email: 'noa@example.org',
      emailVerified: true,
      displayName: person.displayName,
      createdAt: '2026-01-05T08:00:00.000Z',
      documents: [],
      deletion,
      freshSignInRequired: false,
    };
  }

  function waitToBeDeleted(): Deletion {
    const now = clock.now();
    // Asking again keeps the first dates: asked on 1 March, the deletion is due on 31 March, and a
    // second request on 5 March doesn't move it. Only `keepAccount` clears it.
    deletion ??= {
      requestedAt: new Date(now).toISOString(),
      dueAt: new Date(now + DELETION_WAIT_MS).toISOString(),
    };
    return { state: 'waiting', ...deletion };
  }

  function change(next: AccountSignIn | null, reason: AccountChangeReason) {
    signIn = next;
    // Listeners run after the present synchronous code, so a caller's state is settled first.
    // `signIn` is read at that later moment: two changes in one stretch are both told with the
    // later sign-in, each with its own reason.
    queueMicrotask(() => changes.tell(signIn, reason));
  }

  function refusal(call: StandInCall): SignInRefusal | null {
    const next = refusals.get(call) ?? null;
    refusals.delete(call);
    if (closed) return refused('closed');
    // A refusal can carry a sign-in to go on with, which then waits for `goingOn`; one without it
    // leaves what is held untouched.
    held = next?.held ?? held;
    return next;
  }

  /** A call that needs the sign-in in force. */
  function signedIn<T>(
    call: StandInCall,
    answer: (signIn: AccountSignIn) => T,
  ): T | AccountRefusal {
    // The prepared refusal comes first, even when nobody is signed in, and `answer` doesn't run
    // then, so a refused call changes no state.
    return refusal(call) ?? (signIn === null ? refused('not-signed-in') : answer(signIn));
  }

  /** A call that goes on with the sign-in that the service keeps for this next step. */
  function goingOn<T>(
    call: StandInCall,
    next: HeldSignIn['next'],
    answer: (kept: HeldSignIn) => T,
  ): T | SignInRefusal {
    const refusedBy = refusal(call);
    if (refusedBy !== null) return refusedBy;
    if (held === null) return refused('sign-in-needed');
    // A step of the wrong kind leaves the held sign-in in place: with `next` at "way-back",
    // `continueSignUp` gets "invalid-request" and `takeWayBack` still works afterwards.
    return held.next === next ? answer(held) : refused('invalid-request');
  }

  function complete(way: SignInWay): SignInResult & { ok: true } {
    held = null;
    lastWay = way;
    const { accountId, signupCompletedVia } = person;
    const signedInAtMs = clock.now();
    // Frozen because the caller, the listeners and `signIn` all share this one object.
    const made = Object.freeze({
      accountId,
      deviceId,
      issuer: serviceOrigin,
      signupCompletedVia,
      signedInAtMs,
    });
    change(made, 'signed-in');
    return { ok: true, signIn: made };
  }

  return Object.freeze({
    async start() {
      await statements.listen();
      return { signIn, code: null };
    },
    async stop() {
      closed = true;
      attempt?.abort();
      changes.clear();
      // Set directly and not through `change`, so stopping is not announced as a sign-out.
      signIn = null;
      await statements.close();
    },
    current: () => signIn,
    onChange: changes.add,
    // These three events don't occur here: the listener is dropped, and the caller still gets a
    // function to unsubscribe with.
    onSignInWaiting: () => () => {},
    onSignInOpeningAgain: () => () => {},
    onSignInBrowserOpened: () => () => {},

    availableWays: () => ways,
    lastSignInWay: async () => lastWay,
    async signIn(options = {}) {
      const { way = 'email', authentication } = options;
      if (!ways.includes(way)) return refused('sign-in-way-unavailable');
      // A fresh authentication is let through while signed in, and then replaces the sign-in in
      // force.
      if (signIn !== null && authentication !== 'fresh') return refused('already-signed-in');
      attempt?.abort();
      const mine = new AbortController();
      attempt = mine;
      held = null;
      // A rejection is swallowed because the outcome is judged by `attempt` and the signal below.
      // A browser that rejects without having been cancelled therefore still leads to a sign-in.
      await browser(mine.signal).catch(() => {});
      // Must come before the look at the signal: a newer call has aborted this one too, and it
      // would otherwise be reported as cancelled.
      if (attempt !== mine) return refused('sign-in-superseded');
      if (mine.signal.aborted) return refused(closed ? 'closed' : 'sign-in-cancelled');
      // Asked only after the browser is done, so an attempt that was cancelled or overtaken leaves
      // the prepared refusal for the next one.
      const refusedBy = refusal('signIn');
      if (refusedBy !== null) return refusedBy;
      const result = complete(way);
      if (authentication !== 'fresh') return result;
      // Whole seconds, rounded down: 1500 ms gives 1.
      const authTime = Math.floor(clock.now() / 1000);
      return { ...result, authentication: { requested: 'fresh', authTime } };
    },
    // Reached by refusing `signIn` with a held sign-in whose `next` is "invitation-code"; the way
    // is taken from what was held.
    continueSignUp: async () =>
      goingOn('continueSignUp', 'invitation-code', ({ way }) => complete(way)),
    listWayBackDevices: async () =>
      goingOn('listWayBackDevices', 'way-back', () => ({ ok: true, value: WAY_BACK_DEVICES })),
    takeWayBack: async () => goingOn('takeWayBack', 'way-back', ({ way }) => complete(way)),
    heldSignIn: () => held,
    dropHeldSignIn() {
      held = null;
    },
    cancelSignIn() {
      attempt?.abort();
      held = null;
    },
    async signOut() {
      attempt?.abort();
      // Signing out twice tells the listeners once.
      if (signIn !== null) change(null, 'signed-out');
    },

    async requestStatement(audience, windowJkt, requestId) {
      return signedIn('requestStatement', by => ({
        ok: true,
        statement: statements.issue(by, audience, windowJkt, requestId),
        expiresIn: STATEMENT_LIFE_SECONDS,
      }));
    },
    async removeDevice(removed) {
      return signedIn('removeDevice', by => {
        if (removed === by.deviceId) {
          // The next sign-in comes from a new device id, while `by` still has the removed one.
          deviceId = randomUUID();
          change(null, 'device-removed');
        }
        others = others.filter(one => one.deviceId !== removed);
        return { ok: true, value: true };
      });
    },
    confirmThisComputer: async () =>
      signedIn('confirmThisComputer', () => ({ ok: true, value: true })),
    signedInAs: async () =>
      signedIn('signedInAs', ({ accountId }) => ({
        ok: true,
        value: { accountId, maskedEmail: person.maskedEmail },
      })),
    // `way` is how the sign-up was completed, not the way used for the latest sign-in.
    whoSignedIn: async () =>
      signedIn('whoSignedIn', ({ accountId, signupCompletedVia: way }) => {
        const { maskedEmail, displayName: name } = person;
        const displayName = name === null ? null : PersonText.of(name);
        return { ok: true, value: { accountId, maskedEmail, way, displayName } };
      }),
    acceptDocument: async () => signedIn('acceptDocument', () => ({ ok: true, value: true })),
    reauthenticate: async () => signedIn('reauthenticate', by => ({ ok: true, signIn: by })),
    // Answers synchronously and without `refusal`, so it neither meets nor uses up a prepared one.
    chainStart: () =>
      signIn === null
        ? refused('not-signed-in')
        : { ok: true, value: { deletionDueAt: null, fresh: false } },
    readAccount: async () => signedIn('readAccount', by => ({ ok: true, value: account(by) })),
    listNotices: async () => signedIn('listNotices', () => ({ ok: true, value: [] })),
    listDevices: async () =>
      signedIn('listDevices', by => ({ ok: true, value: devices(by), maxDevices: 3 })),
    renameDevice: async (renamed, name) =>
      signedIn('renameDevice', () => {
        names.set(renamed, name);
        return { ok: true, value: true };
      }),
    endAccount: async () => signedIn('endAccount', () => ({ ok: true, value: waitToBeDeleted() })),
    // Needs no sign-in, unlike `endAccount`; both start or repeat the same waiting deletion.
    endAccountByDevice: async () =>
      refusal('endAccountByDevice') ?? { ok: true, value: waitToBeDeleted() },
    keepAccount: async ({ removeDeviceId } = {}) =>
      signedIn('keepAccount', () => {
        deletion = null;
        // Without an id this filter keeps every computer, as no device id is undefined.
        others = others.filter(one => one.deviceId !== removeDeviceId);
        return { ok: true, value: { kept: true, removed: removeDeviceId !== undefined } };
      }),
    exportAccount: async () =>
      signedIn('exportAccount', by => ({
        ok: true,
        value: {
          accountId: by.accountId,
          exportedAt: new Date(clock.now()).toISOString(),
          text: `${JSON.stringify({ account: account(by) }, null, 2)}\n`,
        },
      })),

    beSignedInBy(next) {
      // Laid over `SOMEONE` and not over the present person: a field left out goes back to its
      // default, even if an earlier call had set it.
      person = { ...SOMEONE, ...next };
    },
    refuseNext(call, next) {
      refusals.set(call, next);
    },
    end: reason => change(null, reason),
  } satisfies AccountStandIn);
}

/**
 * 30 days in milliseconds, 2,592,000,000.
 */
const DELETION_WAIT_MS = 30 * 24 * 60 * 60 * 1000;

const OLD_LAPTOP = {
  deviceId: '3c1f6d0a-4a0b-4f5e-8f43-0f8f5d1f2a33',
  name: 'Old laptop',
  platform: 'windows',
  appVersion: '0.1.0',
  createdAt: '2026-01-05T08:00:00.000Z',
  lastSeenAt: '2026-03-01T08:00:00.000Z',
} as const;
const OTHER_COMPUTERS: readonly Computer[] = [{ ...OLD_LAPTOP, current: false }];
const WAY_BACK_DEVICES: readonly WayBackComputer[] = [{ ...OLD_LAPTOP, removable: true }];

/**
 * Takes platform and version from `OLD_LAPTOP`; the fields after the spread must stay there to
 * override it. Both times are that of the sign-in, so they move with each new one.
 */
function thisComputer({ deviceId, signedInAtMs }: AccountSignIn): Computer {
  const at = new Date(signedInAtMs).toISOString();
  return {
    ...OLD_LAPTOP,
    deviceId,
    name: 'This computer',
    createdAt: at,
    lastSeenAt: at,
    current: true,
  };
}
