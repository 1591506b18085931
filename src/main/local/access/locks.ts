import type { LockReason } from '../../../shared/contracts/account-messages.ts';
import { safely } from '../../../shared/guarded.ts';
import { within } from '../../../shared/timers.ts';
import { type AccessCore, DONE, refuse, saysYes } from './access-core.ts';
import type { LocalAccessOutcome } from './access-snapshot.ts';
import type { AccountWaits } from './account-waits.ts';
import type { FirstRun } from './first-run.ts';
import type { Settling } from './settling.ts';
import type { WorkspaceSession } from './workspace-session.ts';

/** How long the pages may finish their work before a lock. */
const BEFORE_LOCK_MS = 3_000;

/** What a reason leaves time for; the others lock at once. */
const GENTLE_REASONS: Partial<Record<LockReason, { readonly mayCover: boolean }>> = {
  request: { mayCover: true },
  'os-lock': { mayCover: true },
  idle: { mayCover: false },
};

/** Locks wait for no operation: they act at once and every operation finds itself overtaken. */
export function workspaceLocks(
  core: AccessCore,
  session: WorkspaceSession,
  settling: Settling,
  firstRun: FirstRun,
  waits: AccountWaits,
) {
  const { options, memory, clock, locks, outcome } = core;
  const { beforeLock, lockCovers, idleLockWaits, idleLockMinutes, signals, front } = options;
  let closing: Promise<LocalAccessOutcome> | null = null;

  /** A cover where one is possible, else the pages' first phase where there is time, else at once. */
  async function lock(reason: LockReason): Promise<LocalAccessOutcome> {
    const gentle = GENTLE_REASONS[reason];
    if (gentle?.mayCover && core.isOpenForProof() && coversNow(reason)) {
      waits.end();
      return outcome(DONE);
    }
    if (gentle === undefined || beforeLock === undefined || !core.isOpen()) {
      return lockAtOnce(reason);
    }
    // A first phase that another lock overtook may still run: it closes nothing any more.
    if (closing === null || memory.closingIn !== locks.current) {
      closing = lockAfterFirstPhase(reason, beforeLock);
    }
    return closing;
  }

  function coversNow(reason: LockReason) {
    return saysYes(
      lockCovers && (() => lockCovers(reason, signals.idleSeconds(), idleLimitSeconds())),
    );
  }

  async function lockAfterFirstPhase(
    reason: LockReason,
    hook: NonNullable<typeof beforeLock>,
  ): Promise<LocalAccessOutcome> {
    const lockBegan = locks.watch();
    memory.closingIn = locks.current;
    const finished = Promise.resolve().then(() => hook(reason, clock.elapsed() + BEFORE_LOCK_MS));
    await within(finished, BEFORE_LOCK_MS, { clock }).catch(() => {});
    if (!lockBegan()) return lockAtOnce(reason);
    await locks.over();
    return outcome(DONE);
  }

  async function lockAtOnce(reason: LockReason): Promise<LocalAccessOutcome> {
    // All up to the first wait happens in this very call: from then on nothing is served.
    locks.raise('lock');
    waits.end();
    memory.proof = null;
    safely(() => front.setLocked(true), undefined);
    const dropped = firstRun.dropConfirmation();
    session.expectNone();
    try {
      return await locks.during(finishLock(reason));
    } catch {
      return outcome(refuse('LOCAL_ACCESS_FAILED'));
    } finally {
      if (dropped !== null) void core.later(() => firstRun.releaseIfUnbound(dropped));
    }
  }

  async function finishLock(reason: LockReason): Promise<LocalAccessOutcome> {
    // The windows' side does this, and a page may hold that up: nothing else waits for it.
    const removed = locks.during(session.removeCookies());
    await settling.settleClosed();
    await session.lockBackend(reason);
    core.tell();
    return outcome((await removed) ? DONE : refuse('LOCAL_ACCESS_FAILED'));
  }

  /** Locks a workspace that nobody uses, and ends a proof after which no PIN was chosen in time. */
  function checkIdle(): void {
    if (memory.stopped) return;
    const proof = memory.state === 'pin-setup' ? memory.proof : null;
    if (proof !== null && clock.elapsed() >= proof.untilMs) {
      void lock('proof-ended');
      return;
    }
    if (proof === null && !core.isOpen()) return;
    const limit = idleLimitSeconds();
    if (limit === null) return;
    const idle = signals.idleSeconds();
    if (idle < limit) return;
    const held = proof === null && saysYes(idleLockWaits && (() => idleLockWaits(idle, limit)));
    if (held) waits.end();
    else void lock('idle');
  }

  /** The person's choice, read anew at every use; null: no idle lock. */
  function idleLimitSeconds(): number | null {
    const minutes = safely(() => idleLockMinutes?.() ?? null, null);
    return minutes !== null && Number.isFinite(minutes) && minutes > 0 ? minutes * 60 : null;
  }

  return Object.freeze({ lock, lockAtOnce, checkIdle });
}
