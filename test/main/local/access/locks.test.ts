/*
 * Checks what a lock closes, who hears of it and in which order, when it may first give the pages
 * time, and when a cover or a limit spares the workspace. A test gets its access from `rigIn`,
 * locks it directly, through a played signal or by moving the manual clock, and then looks at
 * `standing`, the snapshot or the epoch. The backend's list of reasons shows which lock reached
 * it.
 */
import { describe, expect, it, vi } from 'vitest';
import { lockSignalsFrom } from '../../../../src/main/local/access/access-ports.ts';
import { LOCK_REASONS } from '../../../../src/shared/contracts/account-messages.ts';
import { settled } from '../../../support/manual-clock.ts';
import { IN_USE, PIN, RECOVERY_KEY, type RigOptions, rigIn, standing } from './rig.ts';

const CLOSED = {
  open: false,
  state: 'locked',
  frontLocked: true,
  cookie: 'none',
  sessions: 0,
};

/** A computer whose person has been away for so long. */
function idleFor(seconds: number, minutes = 15): RigOptions {
  const signals = { ...IN_USE, idleSeconds: () => seconds };
  return { signals, idleLockMinutes: () => minutes };
}

describe('a lock', () => {
  it.each(LOCK_REASONS)('for "%s" closes everything and tells the backend why', async reason => {
    const made = await rigIn('unlocked');
    expect(await made.access.lock(reason)).toMatchObject({ ok: true });
    expect(standing(made)).toEqual(CLOSED);
    expect(made.backend.locks.at(-1)).toBe(reason);
  });

  it('serves nothing any more when the call returns, before anybody has answered', async () => {
    const { access, front } = await rigIn('unlocked');
    const seen: unknown[] = [];
    access.onLockStarted(cause => {
      // Records the moment in between: the epoch is already gone while the front is still open,
      // which gives `null` and `false`. When `lock` returns, the front is locked too, though
      // nothing has been awaited.
      seen.push(cause, access.unlockedEpoch(), front.locked);
      // Who locks because of a lock is not told again.
      void access.lock('request');
      throw new Error('A listener that fails');
    });
    // The throw above must not keep the next listener from being told. The nested lock adds no
    // entry, so the list ends with a single `then lock`.
    access.onLockStarted(cause => seen.push(`then ${cause}`));
    void access.lock('sleep');
    expect(front.locked).toBe(true);
    expect(seen).toEqual(['lock', null, false, 'then lock']);
  });

  it('follows the computer: its sleep, its screen lock and a lost cookie', async () => {
    const heard = new Map<string, () => void>();
    const presence = {
      on(name: string, listener: () => void) {
        heard.set(name, listener);
        return () => heard.delete(name);
      },
      idleSeconds: () => Number.NaN,
    };
    const signals = lockSignalsFrom(presence);
    expect(signals.idleSeconds()).toBe(0);
    const made = await rigIn('unlocked', { signals });
    // The keys double as the reasons the backend must be told, so `os-lock` is expected after the
    // `lock-screen` listener has run. Calling `jar.lose` reports a vanished cookie.
    const causes = {
      sleep: () => heard.get('suspend')?.(),
      'os-lock': () => heard.get('lock-screen')?.(),
      'session-lost': () => made.jar.lose(),
    };
    for (const [reason, cause] of Object.entries(causes)) {
      cause();
      await settled();
      expect(standing(made)).toEqual(CLOSED);
      expect(made.backend.locks.at(-1)).toBe(reason);
      await made.access.unlock(PIN);
    }
    await made.access.stop();
    expect(heard.size).toBe(0);
  });

  it('empties the whole cookie storage when the cookies cannot be removed', async () => {
    const made = await rigIn('unlocked');
    // The failure is thrown before the played removal does its part. Without the call of
    // `cookies.clear` the jar would keep its session, and `standing` would show a cookie.
    made.failures.add('cookies.remove');
    expect(await made.access.lock('sleep')).toMatchObject({ code: 'LOCAL_ACCESS_FAILED' });
    expect(made.asked).toContain('cookies.clear');
    expect(standing(made)).toEqual(CLOSED);
  });

  it('shows and reaches the backend while windows that hang keep the cookies, and opens only then', async () => {
    const { access, backend, hooks } = await rigIn('unlocked');
    let goOn = () => {};
    // Holds up only the removal of the cookies, until `goOn` is called. The unlock has to wait for
    // it, or the old removal could take the new session's cookie away.
    hooks.within = moment =>
      moment === 'cookies.remove asked' && new Promise<void>(resolve => (goOn = resolve));
    void access.lock('sleep');
    void access.unlock(PIN);
    await settled();
    expect([access.snapshot().state, backend.locks.at(-1)]).toEqual(['locked', 'sleep']);
    goOn();
    await settled();
    expect(access.snapshot().state).toBe('unlocked');
  });

  it('that the backend did not confirm is sent again, but never against a newer session', async () => {
    const made = await rigIn('unlocked');
    const { access, backend, refusals } = made;
    refusals.set('channel.lock', 'LOCAL_ACCOUNT_UNREACHABLE');
    await access.lock('idle');
    // The refused call never reached the played lock, so the session stays until the lock is sent
    // again.
    expect(standing(made)).toMatchObject({ open: false, sessions: 1 });
    refusals.clear();
    backend.tellReady();
    await settled();
    expect(backend.locks.at(-1)).toBe('idle');
    expect(backend.sessions.size).toBe(0);

    await access.unlock(PIN);
    refusals.set('channel.lock', 'LOCAL_ACCOUNT_TIMEOUT');
    await access.lock('idle');
    refusals.clear();
    await access.unlock(PIN);
    // The played lock ends every session, so the unconfirmed `idle` sent now would close the newer
    // one too. One session rather than two shows that the old one was ended before the new one was
    // made.
    backend.tellReady();
    await settled();
    expect(standing(made)).toMatchObject({ open: true, cookie: 'live', sessions: 1 });
  });

  it('ends a first sign-in that waits for a yes, and lets its account go', async () => {
    const { access, account } = await rigIn('confirm-account');
    await access.lock('os-lock');
    await settled();
    expect(access.snapshot()).toMatchObject({ state: 'first-run', pendingAccount: null });
    expect(account.current()).toBeNull();
  });

  it('at a sign-out comes first', async () => {
    const made = await rigIn('unlocked');
    await made.account.signIn();
    let signedInAtTheLock = false;
    made.access.onLockStarted(() => {
      signedInAtTheLock = made.account.current() !== null;
    });
    expect(await made.access.signOut()).toMatchObject({ ok: true });
    expect(signedInAtTheLock).toBe(true);
    expect(made.account.current()).toBeNull();
    expect(standing(made)).toEqual(CLOSED);
  });
});

describe('the first phase', () => {
  it('leaves the pages three seconds, takes no proof, and ends for a lock that cannot wait', async () => {
    const beforeLock = vi.fn(() => new Promise<void>(() => {}));
    const made = await rigIn('unlocked', { beforeLock });
    const { access, clock, backend } = made;
    const deadline = clock.elapsed() + 3_000;
    // The second call joins the phase that the first began: `beforeLock` is called once, and the
    // backend hears only `request`.
    const locks = [access.lock('request'), access.lock('idle')];
    await settled();
    expect(beforeLock.mock.calls).toEqual([['request', deadline]]);
    expect(await access.confirmPin(PIN, 'account')).toMatchObject({ code: 'LOCAL_ACCESS_NOT_NOW' });
    await clock.advance(2_999);
    expect(access.unlockedEpoch()).not.toBeNull();
    await clock.advance(1);
    await Promise.all(locks);
    expect(standing(made)).toEqual(CLOSED);
    // One reason was already noted while the rig was set up, hence the slice.
    expect(backend.locks.slice(1)).toEqual(['request']);

    await access.unlock(PIN);
    const waiting = access.lock('request');
    await access.lock('sleep');
    expect(standing(made)).toEqual(CLOSED);
    // Passes the deadline of the overtaken lock, which must answer well without telling the
    // backend a second time.
    await clock.advance(3_000);
    expect(await waiting).toMatchObject({ ok: true });
    expect(backend.locks.slice(2)).toEqual(['sleep']);
  });

  it('that another lock overtook does not swallow the next one', async () => {
    const made = await rigIn('unlocked', { beforeLock: () => new Promise(() => {}) });
    const { access, clock } = made;
    void access.lock('request');
    await access.lock('sleep');
    await clock.advance(1_000);
    await access.unlock(PIN);
    expect(await access.confirmPin(PIN, 'account')).toEqual({ ok: true });
    const next = access.lock('request');
    // The overtaken phase began at 0 and would have ended at 3,000 ms; the new one began at 1,000
    // and ends at 4,000. The clock now stands at 3,000, so an old timer that still acted would
    // show as a closed workspace.
    await clock.advance(2_000);
    expect(access.unlockedEpoch()).not.toBeNull();
    await clock.advance(1_000);
    expect(await next).toMatchObject({ ok: true });
    expect(standing(made)).toEqual(CLOSED);
  });

  it('ends as soon as the pages are done, well or not', async () => {
    const made = await rigIn('unlocked', { beforeLock: () => Promise.reject(new Error()) });
    // The clock is not moved, so the rejection itself has to end the wait.
    await made.access.lock('request');
    expect(standing(made)).toEqual(CLOSED);
  });
});

describe('a cover', () => {
  // Of these reasons, `request` and `os-lock` are spared by a cover, and only by exactly `true`. A
  // truthy `yes` or a thrown error locks, and `idle` and `sleep` lock even under a cover.
  it.each([
    ['request', true, 'open'],
    ['os-lock', true, 'open'],
    ['idle', true, 'locked'],
    ['sleep', true, 'locked'],
    ['request', false, 'locked'],
    ['request', 'yes', 'locked'],
    ['request', new Error(), 'locked'],
  ] as const)('at "%s" with the answer %s leaves it %s', async (reason, answer, ends) => {
    const lockCovers = (): boolean => {
      if (answer instanceof Error) throw answer;
      return answer as boolean;
    };
    const { access } = await rigIn('unlocked', { lockCovers });
    await access.lock(reason);
    expect(access.unlockedEpoch() === null ? 'locked' : 'open').toBe(ends);
  });
});

describe('the idle lock', () => {
  // Fifteen minutes are 900 seconds, and reaching the limit is enough to lock. A limit of 0 or NaN
  // counts as no limit.
  it.each([
    ['at the limit', idleFor(900), 'locked'],
    ['a second earlier', idleFor(899), 'unlocked'],
    ['without a limit', idleFor(900, 0), 'unlocked'],
    ['with a limit that is none', idleFor(900, Number.NaN), 'unlocked'],
    ['during a recording', { ...idleFor(900), idleLockWaits: () => true }, 'unlocked'],
  ])('%s', async (_when, options, state) => {
    const { access, clock } = await rigIn('unlocked', options);
    await clock.advance(15_000);
    expect(access.snapshot().state).toBe(state);
  });

  it('takes a held proof away as well, recording or not', async () => {
    const { access, clock } = await rigIn('locked', {
      ...idleFor(900),
      idleLockWaits: () => true,
    });
    // The key leads to `pin-setup` without opening the workspace. A recording spares an open
    // workspace but not this proof, which the next check ends.
    await access.unlockWithRecoveryKey(RECOVERY_KEY);
    await clock.advance(15_000);
    expect(access.snapshot()).toMatchObject({ state: 'locked', pinSetupAllowed: false });
  });
});
