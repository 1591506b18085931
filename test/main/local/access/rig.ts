/*
 * Builds a workspace access among played neighbours and lets a test steer and inspect both sides.
 * `rig` sets the neighbours around one manual clock and passes those with asynchronous calls
 * through `tapped`, where a call meets the notes, hooks, failures and refusals. `rigIn` builds on
 * it: it starts the access, brings it into the asked state and then clears the refusals and the
 * noted calls. The neighbours keep their state in plain objects such as `backend`, `store` and
 * `jar`, which a test may change between calls and which `standing` sums up together with the
 * access.
 */
import { expect } from 'vitest';
import type {
  BackendAccounts,
  LockSignals,
  WorkspaceAccessOptions,
} from '../../../../src/main/local/access/access-ports.ts';
import type { LocalAccessSnapshot } from '../../../../src/main/local/access/access-snapshot.ts';
import type { LocalAccessState } from '../../../../src/main/local/access/access-states.ts';
import { createWorkspaceAccess } from '../../../../src/main/local/access/workspace-access.ts';
import type { SessionCookies } from '../../../../src/main/local/session/session-cookies.ts';
import { LocalShellError } from '../../../../src/main/local/vault/shell-error.ts';
import type { ShownAccount } from '../../../../src/main/local/vault/unlock/pin-store.ts';
import { refused } from '../../../../src/shared/coded-error.ts';
import type { LockReason, Session } from '../../../../src/shared/contracts/account-messages.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { playedAccount } from '../../../support/played-account.ts';

export const PIN = '481516';
export const RECOVERY_KEY = 'the right key';
export const ACCOUNT = '0b5f2c52-6d0e-4c5f-9a37-6a2f4f0f6a11';
export const OTHER_ACCOUNT = '1c6f2c52-6d0e-4c5f-9a37-6a2f4f0f6a11';

/** A computer that somebody uses. */
export const IN_USE: LockSignals = {
  onSuspend: () => () => {},
  onLockScreen: () => () => {},
  idleSeconds: () => 0,
};

/**
 * `bound` and `pin` shape the neighbours; the remaining options go to the access itself. A `pin`
 * of null means that none is set, and the word `unreadable` makes the played store report that it
 * cannot read one.
 */
export interface RigOptions extends Partial<WorkspaceAccessOptions> {
  readonly bound?: boolean;
  readonly pin?: string | null;
}

/** The access among neighbours that keep what they are told, so that a test can look there. */
export function rig({ bound = true, pin = PIN, ...options }: RigOptions = {}) {
  const clock = manualClock();
  const asked: string[] = [];
  const told: LocalAccessSnapshot[] = [];
  /** What the next calls of a neighbour answer: by its name and the call's, such as `pins.verify`. */
  const refusals = new Map<string, string>();
  /** The calls that throw until they are taken out again. */
  const failures = new Set<string>();
  /** Joins each wait of the access, before and after the neighbour does its part. */
  const hooks: { within: (moment: string) => unknown } = { within: () => {} };
  // With `wait` set, the played browser comes back only when the sign-in is cancelled.
  const browser = { wait: false, startSession: async () => {} };
  const account = playedAccount({
    browser: cancelled =>
      new Promise(resolve => {
        if (browser.wait) cancelled.addEventListener('abort', () => resolve());
        else resolve();
      }),
    startSession: () => browser.startSession(),
    clock,
  });

  const backend = {
    ready: true,
    person: bound ? ACCOUNT : null,
    /** Whether a first sign-in waits for the person's yes. */
    waitsForYes: true,
    language: null as string | null,
    cancelled: 0,
    sessions: new Set<string>(),
    locks: [] as LockReason[],
    tellReady: () => {},
  };
  let made = 0;
  // Tokens count up as `session-1`, `session-2` and so on, so a session can be told from its
  // successor. The expiry lies an hour ahead on the manual clock.
  function newSession(): Session {
    made += 1;
    const token = `session-${made}`;
    backend.sessions.add(token);
    return { token, expiresAt: new Date(clock.now() + 3_600_000).toISOString() };
  }
  const value = <T>(given: T) => ({ ok: true, value: given }) as const;
  const completed = (outcome: 'created' | 'signed-in', deviceId: string) =>
    value({
      outcome,
      accountId: backend.person ?? ACCOUNT,
      deviceId,
      previousDeviceId: null,
      session: newSession(),
    });
  const waiting = { pendingId: 'waiting', deviceId: 'device' };

  const channel: BackendAccounts = {
    isReady: () => backend.ready,
    onReady(listener) {
      // Only the latest listener is kept. A test calls `tellReady` to play the backend becoming
      // ready; after unsubscribing, that does nothing.
      backend.tellReady = listener;
      return () => {
        backend.tellReady = () => {};
      };
    },
    status: async () =>
      value(
        backend.person === null
          ? { person: 'none' }
          : { person: 'bound', accountId: backend.person, issuer: 'https://accounts.example' },
      ),
    challenge: async () =>
      value({
        audience: 'vimra-local',
        windowJkt: 'jkt',
        requestId: 'request',
        expiresInSeconds: 300,
      }),
    async signIn({ purpose }) {
      const signIn = account.current();
      if (signIn === null) return refused('LOCAL_ACCOUNT_STATEMENT_REFUSED');
      const { accountId, deviceId } = signIn;
      // An unbound backend binds at once only if a test has set `waitsForYes` to false. Otherwise
      // it answers `pending`, and `person` stays null until `confirm`.
      if (backend.person === null && !backend.waitsForYes) {
        backend.person = accountId;
        return completed('created', deviceId);
      }
      if (backend.person === null) {
        return value({ outcome: 'pending', ...waiting, accountId, expiresInSeconds: 600 });
      }
      if (accountId !== backend.person) return refused('LOCAL_ACCOUNT_OTHER_ACCOUNT');
      // A reconnect answers without a session, so it adds nothing to `backend.sessions`.
      if (purpose === 'reconnect') {
        return value({ outcome: 'reconnected', accountId, deviceId, previousDeviceId: 'earlier' });
      }
      return completed('signed-in', deviceId);
    },
    async confirm(_pendingId, language) {
      backend.language = language;
      backend.person = account.current()?.accountId ?? ACCOUNT;
      return completed('created', waiting.deviceId);
    },
    async cancel() {
      backend.cancelled += 1;
      return value({ cancelled: true });
    },
    unlock: async () =>
      backend.person === null
        ? refused('LOCAL_ACCOUNT_NO_PERSON')
        : value({ session: newSession() }),
    async lock(reason) {
      // Counted before the set is emptied, or the answer would be 0. The reason is noted even when
      // no session was open.
      const revoked = backend.sessions.size;
      backend.locks.push(reason);
      backend.sessions.clear();
      return value({ revoked });
    },
  };

  const store = {
    pin,
    standing: null as number | null,
    deleted: null as string | null,
    shown: null as ShownAccount | null,
    proven: false,
  };
  const pins: WorkspaceAccessOptions['pins'] = {
    state: async () => {
      if (store.pin === null) return 'none';
      return store.pin === 'unreadable' ? 'unreadable' : 'set';
    },
    verify: async typed => {
      if (store.pin === 'unreadable') return refused('LOCAL_PIN_UNREADABLE');
      if (store.pin === null) return refused('LOCAL_PIN_NOT_SET');
      // The 30 comes out as `retryAfterSeconds` in the answer of the access.
      return typed === store.pin ? { ok: true } : refused('LOCAL_PIN_WRONG', 30);
    },
    setPin: async next => {
      store.pin = String(next);
      return { ok: true };
    },
    accountStanding: async () => store.standing,
    recordAccountStanding: async at => {
      store.standing = at;
    },
    deletedAccount: async () => store.deleted,
    recordDeletedAccount: async accountId => {
      store.deleted = accountId;
    },
    shownAccount: async () => store.shown,
    recordShownAccount: async account => {
      store.shown = account;
    },
    keepRecoveryProof: async () => {
      store.proven = true;
    },
    async takeRecoveryProof() {
      // Reads and clears in one go, so a kept proof is handed out once; the next call gives false
      // until another is kept.
      const { proven } = store;
      store.proven = false;
      return proven;
    },
  };

  const jar = {
    session: null as string | null,
    expected: null as string | null,
    refuses: false,
    lose: () => {},
  };
  const cookies: SessionCookies = {
    async place({ token }) {
      if (jar.refuses) throw Object.assign(new Error(), { code: 'LOCAL_COOKIE_REFUSED' });
      jar.session = token;
    },
    async remove() {
      // Removing the cookie that is still expected counts as losing it. The access has to change
      // its expectation before it removes a cookie itself, or its own removal would be reported to
      // it as a loss.
      if (jar.session !== null && jar.expected === jar.session) jar.lose();
      jar.session = null;
    },
    async clear() {
      jar.session = null;
    },
    watch(onLost) {
      jar.lose = onLost;
      return {
        expect(token) {
          jar.expected = token;
        },
        stop() {
          jar.lose = () => {};
        },
      };
    },
  };

  const front = { locked: true };
  // Kept apart from `backend.person`, so a test can take the person away from the backend while
  // the recovery side still knows of an earlier binding.
  let neverBound = !bound;
  const recovery = {
    async checkRecoveryKey(typed: unknown) {
      if (typed !== RECOVERY_KEY) throw new LocalShellError('LOCAL_RECOVERY_KEY_WRONG');
    },
    neverBound: () => neverBound,
    async noteBound() {
      neverBound = false;
    },
  };

  /** Every call that the access waits for is noted, may be refused, and can be interrupted. */
  function tapped<Port extends object>(name: string, port: Port): Port {
    // Only functions declared `async` are wrapped; others, such as `isReady` or `watch`, stay
    // synchronous. A plain function that returns a promise is passed through as well, so it is
    // neither noted nor refused. Wrapped calls run without their object, so these methods must not
    // rely on `this`.
    const wrapped = Object.entries(port).map(([member, call]) => [
      member,
      typeof call !== 'function' || call.constructor.name !== 'AsyncFunction'
        ? call
        : async (...values: unknown[]) => {
            const step = `${name}.${member}`;
            asked.push(step);
            // Whatever the hook returns is awaited, which lets a test hold a call open. Failures
            // and refusals are looked up only afterwards, so a hook can still set them for this
            // very call.
            await hooks.within(`${step} asked`);
            if (failures.has(step)) throw new Error(step);
            const code = refusals.get(step);
            // A refused call never reaches the neighbour: with `channel.lock` refused, no reason
            // is noted and the sessions stay.
            const answer = code === undefined ? await call(...values) : refused(code);
            await hooks.within(`${step} answered`);
            return answer;
          },
    ]);
    return Object.freeze({ ...port, ...Object.fromEntries(wrapped) });
  }

  // The options of the test are spread last, so a neighbour handed in there replaces the played
  // one whole and is not tapped.
  const access = createWorkspaceAccess({
    channel: tapped('channel', channel),
    account: tapped('account', account),
    pins: tapped('pins', pins),
    cookies: tapped('cookies', cookies),
    recovery: tapped('recovery', recovery),
    front: {
      setLocked(locked) {
        front.locked = locked;
      },
    },
    issuer: 'https://accounts.example',
    signals: { onSuspend: () => () => {}, onLockScreen: () => () => {}, idleSeconds: () => 0 },
    onChange: snapshot => told.push(snapshot),
    clock,
    ...options,
  });

  return {
    access,
    account,
    asked,
    backend,
    browser,
    clock,
    failures,
    front,
    hooks,
    jar,
    pins,
    refusals,
    store,
    told,
  };
}

export type Rig = ReturnType<typeof rig>;

/** What must hold at any moment of rest: the workspace is whole open or whole closed. */
export function standing({ access, front, jar, backend }: Rig) {
  // Taken from the epoch and not from the state, so that a disagreement between the two becomes
  // visible. For the cookie, `live` means that the backend still knows its session, and `dead`
  // that the jar holds one it has ended.
  const open = access.unlockedEpoch() !== null;
  return {
    open,
    state: access.snapshot().state,
    frontLocked: front.locked,
    cookie: jar.session === null ? 'none' : backend.sessions.has(jar.session) ? 'live' : 'dead',
    sessions: backend.sessions.size,
  };
}

const UNBOUND: RigOptions = { bound: false, pin: null };

/** The ways into each state, as a person or a failing neighbour brings them about. */
const WAYS_INTO: Record<
  LocalAccessState,
  { options?: RigOptions; refused?: [string, string]; act?: (rig: Rig) => Promise<unknown> }
> = {
  starting: { refused: ['channel.status', 'LOCAL_ACCOUNT_NOT_READY'] },
  unavailable: { refused: ['channel.status', 'LOCAL_ACCOUNT_FAILED'] },
  'first-run': { options: UNBOUND },
  'confirm-account': { options: UNBOUND, act: ({ access }) => access.firstRun() },
  'pin-setup': { options: { pin: null } },
  locked: {},
  'pin-unreadable': { options: { pin: 'unreadable' } },
  unlocked: { act: ({ access }) => access.unlock(PIN) },
};

export async function rigIn(state: LocalAccessState, options: RigOptions = {}): Promise<Rig> {
  const way = WAYS_INTO[state];
  // The test's options win over those of the state, so a `pin` given here can keep the state from
  // being reached; the expectation at the end then fails.
  const made = rig({ ...way.options, ...options });
  // Set before `start`, because that is the call that has to meet the refusal.
  if (way.refused !== undefined) made.refusals.set(...way.refused);
  await made.access.start();
  await way.act?.(made);
  // From here on the operation under test meets willing neighbours. `asked` is emptied in place
  // because `tapped` goes on pushing to the same array. `backend.locks` and `told` keep what the
  // setup left in them.
  made.refusals.clear();
  made.asked.length = 0;
  expect(made.access.snapshot().state).toBe(state);
  return made;
}
