import { join } from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import { systemClock, wait } from '../../../src/shared/timers.ts';
import { EngineError, hasCode } from '../engine-error.ts';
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

/**
 * Keeps every other engine process off the workspace until released. The lock is the operating
 * system's on an empty database file, so it goes with the process that held it, however that ends.
 */
export async function lockWorkspace(
  root: string,
  { waitMs = SHORT_WAIT_MS, onWait, goOn }: LockWait = {},
): Promise<() => void> {
  const lock = new Database(join(root, 'lock'), { timeout: 0 });
  try {
    const last = performance.now() + waitMs;
    while (!takeLock(lock)) {
      if (performance.now() > last) throw new EngineError('LOCAL_ENGINE_LOCKED');
      onWait?.();
      await wait(systemClock, RETRY_MS);
      await goOn?.();
    }
  } catch (error) {
    lock.close();
    throw error;
  }
  return () => lock.close();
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

function takeLock(lock: Database.Database): boolean {
  try {
    lock.pragma('journal_mode = MEMORY');
    lock.exec('BEGIN EXCLUSIVE');
    return true;
  } catch (error) {
    if (hasCode(error, 'SQLITE_BUSY')) return false;
    throw error;
  }
}
