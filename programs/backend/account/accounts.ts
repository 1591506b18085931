/*
 * Binds the workspace to one person and opens sessions for them. A first sign-in proves a
 * statement against a challenge and leaves a pending account, which a confirmation turns into the
 * bound person; later sign-ins must come from that same account and issuer. Challenge and pending
 * account are held in memory, one of each at a time, and can be taken once. Locking drops both and
 * raises a count, which sign-in and confirmation compare across their waits so that no session
 * opens behind a lock.
 */
import {
  type AccountAsk,
  type AccountOp,
  type AccountReply,
  type BackendRefusalCode,
  LOCAL_SIGN_IN_AUDIENCE,
} from '../../../src/shared/contracts/account-messages.ts';
import { randomText } from '../../../src/shared/secret-bytes.ts';
import { isServiceOrigin } from '../../../src/shared/service-origin.ts';
import type { Clock } from '../../../src/shared/timers.ts';
import type { PersonKeeper } from './person.ts';
import type { Sessions } from './sessions.ts';
import { type Challenge, readStatement, type Statement } from './statement.ts';
import type { StatementKey } from './statement-keys.ts';

/** What the main side may ask about the workspace's one person; a refusal is its code. */
export type Accounts = {
  readonly [Op in AccountOp]: (
    ask: AccountAsk[Op],
  ) => Promise<AccountReply[Op] | BackendRefusalCode>;
};

interface AccountsOptions {
  readonly person: PersonKeeper;
  readonly sessions: Sessions;
  readonly statementKey: StatementKey;
  /** The workspace's language where the person chose none. */
  readonly language: string;
  readonly clock: Clock;
}

const CHALLENGE_SECONDS = 300;
const CONFIRMATION_SECONDS = 600;
/** How long ago a sign-in may be that stands in for the PIN. */
const FRESH_SIGN_IN_SECONDS = 300;

/** An account that signed in first and waits for the person's yes. */
interface PendingSignIn extends Statement {
  readonly id: string;
  readonly issuer: string;
}

export function accounts({
  person,
  sessions,
  statementKey,
  language,
  clock,
}: AccountsOptions): Accounts {
  const challenge = heldOnce<Challenge>(clock);
  const pending = heldOnce<PendingSignIn>(clock);
  // Grows and is never reset, so comparing it before and after a wait reveals a lock in between,
  // however many there were.
  let locks = 0;

  // Gives the statement's content or a refusal code; the caller tells them apart by the string
  // type.
  const proven = async ({ statement, issuer, loopbackHttp }: AccountAsk['sign-in']) => {
    // Checked before the challenge is taken, so a malformed issuer doesn't use it up.
    if (!isServiceOrigin(issuer, loopbackHttp)) return 'LOCAL_ACCOUNT_REQUEST_INVALID';
    // Taken before the statement is read, so a refused statement costs the challenge as well and
    // the next try needs a new one.
    const asked = challenge.take();
    if (!asked) return 'LOCAL_ACCOUNT_STATEMENT_REFUSED';
    try {
      const stated = await readStatement(statement, issuer, asked, kid =>
        statementKey(issuer, kid),
      );
      // A null result means the statement didn't hold; an exception while reading it, such as a
      // failed key lookup, is reported as missing keys instead.
      return stated ?? 'LOCAL_ACCOUNT_STATEMENT_REFUSED';
    } catch {
      return 'LOCAL_ACCOUNT_KEYS_UNAVAILABLE';
    }
  };
  // The count is compared and the opening started without a wait between them, so no lock can slip
  // in there. Callers treat null as a lock that came first.
  const openedSince = (before: number) => (before === locks ? sessions.open() : null);

  return Object.freeze<Accounts>({
    async status() {
      const bound = person.current();
      if (!bound) return { person: 'none' };
      return { person: 'bound', accountId: bound.accountId, issuer: bound.issuer };
    },

    async challenge() {
      // No key stands behind the thumbprint: the statement comes straight to this program, and the
      // two values only tie it to this one challenge.
      const made = { windowJkt: randomText(), requestId: randomText() };
      // Replaces an earlier challenge, so just the newest can be answered.
      challenge.hold(made, CHALLENGE_SECONDS);
      return { audience: LOCAL_SIGN_IN_AUDIENCE, ...made, expiresInSeconds: CHALLENGE_SECONDS };
    },

    async 'sign-in'(ask) {
      const { issuer, purpose } = ask;
      const bound = person.current();
      // Else whoever finds the account signed in on this computer would get in without the PIN.
      if (bound && purpose === 'sign-in') return 'LOCAL_ACCOUNT_PURPOSE_REFUSED';
      if (!bound && purpose !== 'sign-in') return 'LOCAL_ACCOUNT_NO_PERSON';
      if (bound && bound.issuer !== issuer) return 'LOCAL_ACCOUNT_ISSUER_CHANGED';

      const before = locks;
      const stated = await proven(ask);
      // Comes before the result is looked at, so a lock outranks whatever the proof said. It also
      // keeps a first sign-in from storing a pending account after the lock has cleared that
      // place.
      if (before !== locks) return 'LOCAL_ACCOUNT_LOCKED_MEANWHILE';
      if (typeof stated === 'string') return stated;
      const { accountId, deviceId, sinceSignIn } = stated;
      // Nothing is written yet: until the confirmation the account exists in memory alone, for 600
      // seconds.
      if (!bound) {
        const pendingId = randomText();
        pending.hold({ ...stated, id: pendingId, issuer }, CONFIRMATION_SECONDS);
        const expiresInSeconds = CONFIRMATION_SECONDS;
        return { outcome: 'pending', pendingId, accountId, deviceId, expiresInSeconds };
      }

      if (accountId !== bound.accountId) return 'LOCAL_ACCOUNT_OTHER_ACCOUNT';
      // An unknown sign-in time counts as stale. 300 seconds still pass, 301 don't, and it matters
      // for a PIN proof alone.
      const stale = sinceSignIn === null || sinceSignIn > FRESH_SIGN_IN_SECONDS;
      if (purpose === 'pin-proof' && stale) return 'LOCAL_ACCOUNT_PROOF_STALE';
      // Worked out before the change below replaces the old id; null when the device is the same.
      const previousDeviceId = deviceId === bound.deviceId ? null : bound.deviceId;
      // Builds on the person as it stands now and not on the one read before the wait, so sessions
      // that were opened or ended meanwhile are kept as they are.
      await person.change(now => now && { ...now, deviceId });
      const named = { accountId, deviceId, previousDeviceId };
      // A reconnect renews the device's id and opens no session.
      if (purpose === 'reconnect') return { outcome: 'reconnected', ...named };
      const session = await openedSince(before);
      if (!session) return 'LOCAL_ACCOUNT_LOCKED_MEANWHILE';
      return { outcome: 'signed-in', ...named, session };
    },

    async confirm({ pendingId, language: chosen }) {
      // A wrong id leaves the pending account in place; the right one uses it up, even if the
      // confirmation then fails.
      const waiting = pending.take(({ id }) => id === pendingId);
      if (!waiting || person.current()) return 'LOCAL_ACCOUNT_CONFIRMATION_INVALID';
      const { accountId, deviceId, issuer } = waiting;
      const createdAt = new Date(clock.now()).toISOString();
      const bound = { accountId, issuer, deviceId, language: chosen ?? language, createdAt };
      const before = locks;
      // The second function undoes a failed write: the person is none again, and the error leaves
      // this method before a session is opened.
      await person.change(
        () => ({ ...bound, sessions: [] }),
        () => null,
      );
      const session = await openedSince(before);
      // The person stays bound even then; just the session is withheld, and an unlock can open one
      // later.
      if (!session) return 'LOCAL_ACCOUNT_LOCKED_MEANWHILE';
      return { outcome: 'created', accountId, deviceId, previousDeviceId: null, session };
    },

    async cancel({ pendingId }) {
      // The answer is the same whether or not something was waiting under this id.
      pending.take(({ id }) => id === pendingId);
      return { cancelled: true };
    },

    async unlock() {
      if (!person.current()) return 'LOCAL_ACCOUNT_NO_PERSON';
      const session = await sessions.open();
      return session ? { session } : 'LOCAL_ACCOUNT_LOCKED_MEANWHILE';
    },

    async lock() {
      // Raised before the wait for the sessions to end, so a sign-in still under way sees the lock
      // at once.
      locks += 1;
      challenge.take();
      pending.take();
      return { revoked: await sessions.endAll() };
    },
  });
}

/** Holds one value for a while, to be taken once. */
function heldOnce<T>(clock: Clock) {
  let held: { readonly value: T; readonly until: number } | null = null;
  return {
    hold(value: T, seconds: number) {
      // One place: a new value pushes out the old. The end is in milliseconds of elapsed time, so
      // 300 seconds add 300,000, and a change of the wall clock that now() reads isn't what ends
      // it.
      held = { value, until: clock.elapsed() + seconds * 1000 };
    },
    // A value that doesn't fit stays for a later call. One that fits is removed even when its time
    // is up, and then null comes back; the very moment of until counts as too late.
    take(fits: (value: T) => boolean = () => true): T | null {
      if (!held || !fits(held.value)) return null;
      const { value, until } = held;
      held = null;
      return clock.elapsed() < until ? value : null;
    },
  };
}
