import { join } from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import { EngineError, hasCode } from '../engine-error.ts';

/**
 * Keeps every other engine process off the workspace until released. The lock is the operating
 * system's on an empty database file, so it goes with the process that held it, however that ends.
 */
export function lockWorkspace(root: string, waitMs = 2000): () => void {
  const lock = new Database(join(root, 'lock'), { timeout: waitMs });
  try {
    lock.pragma('journal_mode = MEMORY');
    lock.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    lock.close();
    throw hasCode(error, 'SQLITE_BUSY') ? new EngineError('LOCAL_ENGINE_LOCKED') : error;
  }
  return () => lock.close();
}

export async function whileLocked<T>(root: string, work: () => Promise<T>): Promise<T> {
  const unlock = lockWorkspace(root);
  try {
    return await work();
  } finally {
    unlock();
  }
}
