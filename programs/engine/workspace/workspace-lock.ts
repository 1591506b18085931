import { join } from 'node:path';
import { safely } from '../../../src/shared/guarded.ts';
import { takeLockFile } from '../../../src/shared/lock-file.ts';
import { systemClock, wait } from '../../../src/shared/timers.ts';
import { EngineError } from '../engine-error.ts';
import type { WorkContext } from '../work/work-context.ts';
import { type HeldFor, signHolder, strayHolder } from './lock-holder.ts';

const RETRY_MS = 100;
/** A program that was just stopped lets go of the workspace within that time. */
const SHORT_WAIT_MS = 2000;
/** The worker of a run that crashed first ends the migration that it is in. */
export const START_WAIT_MS = 120_000;

interface LockWait extends Partial<Pick<WorkContext, 'goOn'>> {
  readonly heldFor?: HeldFor;
  readonly waitMs?: number;
  /** The workspace is in use, and is waited for. */
  readonly onWait?: () => void;
}

/** How long a process that lost its main side may still need to end by itself. */
const STRAY_ENDS_MS: Readonly<Record<HeldFor, number>> = {
  answers: SHORT_WAIT_MS,
  work: START_WAIT_MS,
};

/** Keeps every other engine process off the workspace until released. */
export async function lockWorkspace(
  root: string,
  { heldFor = 'answers', waitMs = SHORT_WAIT_MS, onWait, goOn }: LockWait = {},
): Promise<() => void> {
  const began = performance.now();
  let last = began + waitMs;
  let ended = false;
  for (;;) {
    const unlock = takeLockFile(join(root, 'lock'));
    if (unlock !== null) {
      const unsign = signHolder(root, heldFor);
      return () => {
        unsign();
        unlock();
      };
    }
    const now = performance.now();
    if (!ended && endStray(root, now - began)) {
      ended = true;
      last = Math.max(last, now + SHORT_WAIT_MS);
    }
    if (now > last) throw new EngineError('LOCAL_ENGINE_LOCKED');
    onWait?.();
    await wait(systemClock, RETRY_MS);
    await goOn?.();
  }
}

/** One that hangs would keep the person out until the computer starts anew. */
function endStray(root: string, waitedMs: number): boolean {
  if (waitedMs < SHORT_WAIT_MS) return false;
  const stray = strayHolder(root);
  if (stray === null || waitedMs < STRAY_ENDS_MS[stray.heldFor]) return false;
  return safely(() => process.kill(stray.pid, 'SIGKILL'), false);
}

export async function whileLocked<T>(
  root: string,
  work: () => Promise<T>,
  waiting?: Omit<LockWait, 'heldFor'>,
): Promise<T> {
  const unlock = await lockWorkspace(root, { ...waiting, heldFor: 'work' });
  try {
    return await work();
  } finally {
    unlock();
  }
}
