import { safely } from '../../../../shared/guarded.ts';
import { type Clock, systemClock, within } from '../../../../shared/timers.ts';
import type { StartFailureChoice } from './start-failure-box.ts';

interface FailedStartEnding {
  /** The ordered stop of what has started. */
  readonly stop: () => unknown;
  /** Ends every local program at once. */
  readonly killAllNow: () => void;
  /** The program starts again once this process has ended. */
  readonly relaunch: () => void;
  readonly exit: (code: number) => void;
  readonly deadlineMs?: number | undefined;
  readonly clock?: Clock | undefined;
}

const FAILURE_STOP_DEADLINE_MS = 15_000;

/** Whatever fails on the way, the process ends. */
export async function endFailedStart(
  choice: StartFailureChoice,
  ending: FailedStartEnding,
): Promise<void> {
  const { deadlineMs = FAILURE_STOP_DEADLINE_MS, clock = systemClock } = ending;
  const stopped = Promise.resolve().then(ending.stop);
  await within(stopped, deadlineMs, { clock }).catch(() => {});
  safely(ending.killAllNow, undefined);
  if (choice === 'try-again') safely(ending.relaunch, undefined);
  ending.exit(choice === 'try-again' ? 0 : 1);
}
