import { join } from 'node:path';
import { takeLockFile } from '../../../src/shared/lock-file.ts';
import { systemClock, wait } from '../../../src/shared/timers.ts';
import { EngineError } from '../engine-error.ts';
import type { WorkContext } from '../work/work-context.ts';

const RETRY_MS = 100;
/** A program that was just stopped lets go of the workspace within that time. */
const SHORT_WAIT_MS = 2000;
/** The worker of a run that crashed first ends the migration that it is in. */
export const START_WAIT_MS = 120_000;

export interface LockWait extends Partial<Pick<WorkContext, 'goOn'>> {
  readonly waitMs?: number;
  /** The workspace is in use, and is waited for. */
  readonly onWait?: () => void;
}

/** Keeps every other engine process off the workspace until released. */
export async function lockWorkspace(
  root: string,
  { waitMs = SHORT_WAIT_MS, onWait, goOn }: LockWait = {},
): Promise<() => void> {
  const last = performance.now() + waitMs;
  for (;;) {
    const unlock = takeLockFile(join(root, 'lock'));
    if (unlock !== null) return unlock;
    if (performance.now() > last) throw new EngineError('LOCAL_ENGINE_LOCKED');
    onWait?.();
    await wait(systemClock, RETRY_MS);
    await goOn?.();
  }
}

export async function whileLocked<T>(
  root: string,
  work: () => Promise<T>,
  waiting?: LockWait,
): Promise<T> {
  const unlock = await lockWorkspace(root, waiting);
  try {
    return await work();
  } finally {
    unlock();
  }
}
