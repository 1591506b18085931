import { codeOf, type Outcome, refused } from '../../../shared/coded-error.ts';
import type {
  LockReason,
  Session,
  UnlockMethod,
} from '../../../shared/contracts/account-messages.ts';
import { safely, succeeds } from '../../../shared/guarded.ts';
import { type AccessCore, DONE, refuse } from './access-core.ts';
import { PIN_CHANGE_NOTICES } from './access-snapshot.ts';

/** How long a PIN may be chosen after a fresh proof. */
export const PIN_PROOF_MS = 600_000;

export type WorkspaceSession = ReturnType<typeof workspaceSession>;

/**
 * The session with which the backend opens the workspace: made there, held while a PIN is chosen,
 * placed as the pages' cookie and revoked again.
 */
export function workspaceSession(core: AccessCore, onOpened: () => void) {
  const { options, memory, clock, locks, move } = core;
  const { channel, cookies, front } = options;
  let watch: ReturnType<typeof cookies.watch> | null = null;
  let pendingLock: LockReason | null = null;

  /** Tells the backend to revoke its sessions; what it does not confirm is asked again later. */
  async function lockBackend(reason: LockReason) {
    const answer = await channel.lock(reason);
    pendingLock = answer.ok ? null : reason;
  }

  /** Asks again for the lock that the backend did not confirm. */
  async function repeatPendingLock() {
    if (pendingLock !== null) await lockBackend(pendingLock);
  }

  /** Undoes what an overtaken operation had the backend make. */
  async function revoke() {
    await lockBackend('request');
    return refuse('LOCAL_ACCESS_LOCKED_MEANWHILE');
  }

  /** Takes the session from the pages; false when the cookie store failed to the last. */
  async function removeCookies(): Promise<boolean> {
    if (await succeeds(cookies.remove())) return true;
    await cookies.clear().catch(() => {});
    return succeeds(cookies.remove());
  }

  async function place(session: Session, lockBegan: () => boolean): Promise<Outcome> {
    // The store reports the new cookie while it is being placed.
    watch?.expect(session.token);
    try {
      await cookies.place(session, clock.now());
    } catch (error) {
      watch?.expect(null);
      await lockBackend('request');
      return refused(codeOf(error, 'LOCAL_COOKIE_FAILED'));
    }
    if (!lockBegan()) return DONE;
    await removeCookies();
    return revoke();
  }

  async function unlockBackend(method: UnlockMethod, lockBegan: () => boolean) {
    await repeatPendingLock();
    const answer = await channel.unlock(method);
    if (answer.ok) return { ok: true, session: answer.value.session } as const;
    if (answer.code === 'LOCAL_ACCOUNT_NO_PERSON') {
      memory.boundAccountId = null;
      // The proof that leads to a new first run does not outlast a lock.
      if (!lockBegan()) move('noPerson');
    }
    return answer;
  }

  /** Allows a PIN to be chosen; the workspace stays closed. */
  function holdAsProof(session: Session) {
    pendingLock = null;
    memory.proof = { session, untilMs: clock.elapsed() + PIN_PROOF_MS };
    move('proofGiven');
  }

  return Object.freeze({
    unlockBackend,
    lockBackend,
    repeatPendingLock,
    revoke,

    holdAsProof,
    /** Allows it to whoever has typed the recovery key. */
    async allowPin(lockBegan: () => boolean) {
      const unlocked = await unlockBackend('recovery-key', lockBegan);
      if (!unlocked.ok) return unlocked;
      if (lockBegan()) return revoke();
      holdAsProof(unlocked.session);
      return DONE;
    },

    /** Gives the session to the pages and opens the front, unless a lock began meanwhile. */
    async open(session: Session, lockBegan: () => boolean) {
      if (lockBegan()) return revoke();
      const placed = await place(session, lockBegan);
      if (!placed.ok) return placed;
      // From this comparison to the end nothing waits, so no lock can fall in between.
      if (lockBegan()) return refuse('LOCAL_ACCESS_LOCKED_MEANWHILE');
      pendingLock = null;
      front.setLocked(false);
      memory.openedIn = locks.current;
      for (const notice of PIN_CHANGE_NOTICES) memory.notices.delete(notice);
      safely(onOpened, undefined);
      move('opened');
      return DONE;
    },

    startWatch(onLost: () => void) {
      watch = cookies.watch(onLost);
      return watch.stop;
    },
    expectNone: () => safely(() => watch?.expect(null), undefined),
    removeCookies,
  });
}
