import type { Shaped } from '../../shared/contracts/page-bridge/page-call.ts';
import {
  type WorkGuardMode,
  workGuard,
  workGuardAnswers,
} from '../../shared/contracts/page-bridge/shell-families.ts';
import { listenerList } from '../../shared/listeners.ts';
import { text } from '../../shared/strict-read.ts';
import { type Clock, systemClock } from '../../shared/timers.ts';
import type { MainSide } from '../main-side.ts';

const isRequestId = text(80, { pattern: /^[A-Za-z0-9-]+$/ });
const DIRTIED_THROTTLE_MS = 250;

/** Answers for the page from the moment it is made: a page that guards nothing may always close. */
export function createWorkGuardBridge(
  { request, send, on }: MainSide,
  clock: Clock = systemClock,
): Shaped<typeof workGuard> {
  const checks = new Set<(mode: WorkGuardMode) => unknown>();
  const cancelled = listenerList();

  on(workGuard.onWorkGuardCheck, (requestId, mode) => {
    if (!isRequestId(requestId)) return;
    send(workGuardAnswers.heard, requestId);
    void mayClose(modeOf(mode)).then(proceed => send(workGuardAnswers.settled, requestId, proceed));
  });
  on(workGuard.onWorkGuardCancelled, () => cancelled.tell());

  /** Unattended, all are asked so that all keep their work, and none can hold the page. */
  async function mayClose(mode: WorkGuardMode) {
    for (const check of [...checks]) {
      const approved = await answerOf(check, mode);
      if (approved !== true && mode === 'interactive') return false;
    }
    return true;
  }

  return {
    onWorkGuardCheck(handler) {
      checks.add(handler);
      return () => void checks.delete(handler);
    },
    notifyWorkDirtied: throttled(clock, DIRTIED_THROTTLE_MS, () =>
      send(workGuard.notifyWorkDirtied),
    ),
    onWorkGuardCancelled: cancelled.add,
    confirmDetachedWork: mode => request(workGuard.confirmDetachedWork, modeOf(mode)),
  };
}

function modeOf(value: unknown): WorkGuardMode {
  return value === 'unattended' ? value : 'interactive';
}

async function answerOf(check: (mode: WorkGuardMode) => unknown, mode: WorkGuardMode) {
  try {
    return await check(mode);
  } catch {
    return false;
  }
}

/** Runs at once and, for all calls that come too soon after it, once more when the time has passed. */
function throttled(clock: Clock, ms: number, run: () => void): () => void {
  let last = Number.NEGATIVE_INFINITY;
  let isWaiting = false;
  const runNow = () => {
    isWaiting = false;
    last = clock.elapsed();
    run();
  };
  return () => {
    if (isWaiting) return;
    const rest = last + ms - clock.elapsed();
    if (rest <= 0) runNow();
    else {
      isWaiting = true;
      clock.after(rest, runNow);
    }
  };
}
