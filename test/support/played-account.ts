/*
 * Plays the account client in memory, with at most one sign-in in force and at most one held.
 * `complete` makes a sign-in, and `change` puts it in force or ends it and tells the listeners.
 * Calls that need a sign-in, in force or held, first take a refusal laid down with `refuseNext`,
 * then check the state, then answer. Attempts to sign in are kept apart by `attempt` and
 * `starting`.
 */
import { randomUUID } from 'node:crypto';
import type {
  AccountChangeReason,
  AccountRefusal,
  AccountSignIn,
  HeldSignIn,
  LocalVimraAccountClient,
  SignInRefusal,
  SignInResult,
} from '../../src/main/local/account/account-client.ts';
import { PersonText } from '../../src/main/local/account/service/person-text.ts';
import { refused } from '../../src/shared/coded-error.ts';
import type { SignInWay } from '../../src/shared/contracts/local-window-contract.ts';
import { listenerList } from '../../src/shared/listeners.ts';
import { SIGN_IN_WAY_ORDER } from '../../src/shared/sign-in-ways.ts';
import { type Clock, systemClock } from '../../src/shared/timers.ts';

interface Noa {
  readonly accountId: string;
  readonly signupCompletedVia: string;
  readonly maskedEmail: string | null;
  readonly displayName: string | null;
}

const NOA: Noa = {
  accountId: '0b5f2c52-6d0e-4c5f-9a37-6a2f4f0f6a11',
  signupCompletedVia: 'platform-email',
  maskedEmail: 'n•••@example.org',
  displayName: 'Noa Example',
};

type Call =
  | 'signIn'
  | 'continueSignUp'
  | 'listWayBackDevices'
  | 'takeWayBack'
  | 'requestStatement'
  | 'removeDevice'
  | 'confirmThisComputer'
  | 'signedInAs'
  | 'whoSignedIn'
  | 'acceptDocument';

interface PlayedAccountOptions {
  /** What the person does in the browser; absent, each sign-in succeeds at once. */
  readonly browser?: (cancelled: AbortSignal) => Promise<void>;
  /** The last step of a sign-in, which nothing cuts short. */
  readonly startSession?: () => Promise<void>;
  readonly ways?: readonly SignInWay[];
  readonly clock?: Clock;
}

/** The account client as the program sees it, with one person and no service behind it. */
export function playedAccount({
  browser = async () => {},
  startSession = async () => {},
  ways = SIGN_IN_WAY_ORDER,
  clock = systemClock,
}: PlayedAccountOptions = {}) {
  const changes = listenerList<[AccountSignIn | null, AccountChangeReason]>();
  // One refusal waits per call; setting another for the same call replaces it.
  const refusals = new Map<Call, SignInRefusal>();
  let person = NOA;
  let deviceId = '7f0d2b1e-52a4-4b0e-8a55-1c9f3f0b7d22';
  let signIn: AccountSignIn | null = null;
  let held: HeldSignIn | null = null;
  let lastWay: SignInWay | null = null;
  let attempt: AbortController | null = null;
  // The last step of the latest sign-in that got so far. A new attempt waits for it, since it
  // cannot be cut short.
  let starting = Promise.resolve();

  function change(next: AccountSignIn | null, reason: AccountChangeReason) {
    signIn = next;
    // The state is new at once, but listeners hear of it in a microtask and get `signIn` as it is
    // then. Two changes in one turn therefore tell the later value twice, each time with its own
    // reason.
    queueMicrotask(() => changes.tell(signIn, reason));
  }

  function refusal(call: Call): SignInRefusal | null {
    const next = refusals.get(call) ?? null;
    // Used up by this call, so that the one after it is judged by the state alone.
    refusals.delete(call);
    // A refusal that carries a held sign-in makes it the one to go on with; without one, an
    // earlier one stays.
    held = next?.held ?? held;
    return next;
  }

  /** A call that needs the sign-in in force. */
  const signedIn = <T>(call: Call, answer: (by: AccountSignIn) => T): T | AccountRefusal =>
    refusal(call) ?? (signIn === null ? refused('not-signed-in') : answer(signIn));

  /** A call that goes on with the held sign-in. */
  function goingOn<T>(call: Call, next: HeldSignIn['next'], answer: (kept: HeldSignIn) => T) {
    const refusedBy = refusal(call);
    if (refusedBy !== null) return refusedBy;
    if (held === null) return refused('sign-in-needed');
    // The held sign-in must wait for this very step: while its `next` is `way-back`,
    // `continueSignUp` gets `invalid-request` and the held sign-in stays.
    return held.next === next ? answer(held) : refused('invalid-request');
  }

  function complete(way: SignInWay): SignInResult & { ok: true } {
    const { accountId, signupCompletedVia } = person;
    const issuer = 'https://account.test';
    held = null;
    lastWay = way;
    const made = { accountId, deviceId, issuer, signupCompletedVia, signedInAtMs: clock.now() };
    change(made, 'signed-in');
    return { ok: true, signIn: made };
  }

  const done = { ok: true, value: true } as const;
  /** What only the account screens ask. */
  const notPlayed = async () => refused('offline');

  const client: LocalVimraAccountClient = {
    start: async () => ({ signIn, code: null }),
    async stop() {
      attempt?.abort();
      // Listeners go before the sign-in does, so they are not told of its end.
      changes.clear();
      signIn = null;
    },
    current: () => signIn,
    onChange: changes.add,
    onSignInWaiting: () => () => {},
    onSignInOpeningAgain: () => () => {},
    onSignInBrowserOpened: () => () => {},
    onSignInReturned: () => () => {},

    availableWays: () => ways,
    lastSignInWay: async () => lastWay,
    async signIn({ way = 'email', authentication } = {}) {
      held = null;
      attempt?.abort();
      const mine = new AbortController();
      attempt = mine;
      await starting;
      // Asked after the wait, because the attempt before may have completed in the meantime.
      if (signIn !== null) return refused('already-signed-in');
      await browser(mine.signal);
      // Comes before the check of the signal: a newer attempt has aborted this one too, and in the
      // other order it would be reported as cancelled.
      if (attempt !== mine) return refused('sign-in-superseded');
      if (mine.signal.aborted) return refused('sign-in-cancelled');
      // Taken only now, so an attempt that was superseded or cancelled leaves the refusal for the
      // next one.
      const refusedBy = refusal('signIn');
      if (refusedBy !== null) return refusedBy;
      // The signal is not looked at again from here on, so a cancel during this step does not stop
      // the sign-in.
      starting = startSession();
      await starting;
      // Whole seconds, rounded down: a clock at 1700000000999 ms gives 1700000000.
      const fresh = { requested: 'fresh', authTime: Math.floor(clock.now() / 1000) } as const;
      return { ...complete(way), ...(authentication && { authentication: fresh }) };
    },
    continueSignUp: async () =>
      goingOn('continueSignUp', 'invitation-code', ({ way }) => complete(way)),
    listWayBackDevices: async () =>
      goingOn('listWayBackDevices', 'way-back', () => ({ ok: true, value: [OLD_LAPTOP] })),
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
      // Without a sign-in in force there is nothing to end, and listeners hear nothing.
      if (signIn !== null) change(null, 'signed-out');
    },

    requestStatement: async () =>
      signedIn('requestStatement', () => ({ ok: true, statement: 'signed', expiresIn: 60 })),
    removeDevice: async removed =>
      signedIn('removeDevice', by => {
        // Removing the device in use ends the sign-in, and the next one comes from a device with a
        // new id. Any other id is answered as done and changes nothing.
        if (removed === by.deviceId) {
          deviceId = randomUUID();
          change(null, 'device-removed');
        }
        return done;
      }),
    confirmThisComputer: async () => signedIn('confirmThisComputer', () => done),
    signedInAs: async () => signedIn('signedInAs', () => ({ ok: true, value: person })),
    whoSignedIn: async () =>
      signedIn('whoSignedIn', ({ accountId, signupCompletedVia: way }) => {
        // These come from the present person, the account id from the sign-in; after
        // `beSignedInBy` the two can differ until the next sign-in.
        const { maskedEmail, displayName: name } = person;
        const displayName = name === null ? null : PersonText.of(name);
        return { ok: true, value: { accountId, maskedEmail, way, displayName } };
      }),
    acceptDocument: async () => signedIn('acceptDocument', () => done),

    reauthenticate: notPlayed,
    chainStart: () => refused('not-signed-in'),
    readAccount: notPlayed,
    listNotices: notPlayed,
    listDevices: notPlayed,
    renameDevice: notPlayed,
    endAccount: notPlayed,
    endAccountByDevice: notPlayed,
    keepAccount: notPlayed,
    exportAccount: notPlayed,
  };

  return Object.assign(client, {
    /** Who signs in from now on. */
    beSignedInBy(next: Partial<Noa>) {
      // Starts from `NOA` each time, so members given in an earlier call return to their defaults.
      person = { ...NOA, ...next };
    },
    refuseNext(call: Call, next: SignInRefusal) {
      refusals.set(call, next);
    },
    /** The service ends the sign-in, for example with "account-suspended". */
    end: (reason: Exclude<AccountChangeReason, 'signed-in'>) => change(null, reason),
  });
}

const OLD_LAPTOP = {
  deviceId: '3c1f6d0a-4a0b-4f5e-8f43-0f8f5d1f2a33',
  name: 'Old laptop',
  platform: 'windows',
  appVersion: '0.1.0',
  createdAt: '2026-01-05T08:00:00.000Z',
  lastSeenAt: '2026-03-01T08:00:00.000Z',
  removable: true,
} as const;
