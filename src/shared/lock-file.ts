import { randomUUID } from 'node:crypto';
import { rmSync, truncateSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import { codedError, codeOf } from './coded-error.ts';
import { safely } from './guarded.ts';

class LockFileError extends codedError('LockFileError', {
  LOCAL_DISK_WITHOUT_LOCKS: 'This disk lets nobody lock a file.',
}) {}

/**
 * Takes a lock that the system frees however its holder ends: one on an empty database file. Answers
 * how to let it go, or null while another program holds it.
 */
export function takeLockFile(file: string): (() => void) | null {
  const lock = new Database(file, { timeout: 0 });
  try {
    // Nothing is ever written, so that it is there on a full disk too.
    lock.pragma('journal_mode = MEMORY');
    lock.exec('BEGIN EXCLUSIVE');
    return () => void lock.close();
  } catch (error) {
    lock.close();
    const code = codeOf(error, '');
    if (code === 'SQLITE_BUSY') return null;
    if (code === 'SQLITE_IOERR_LOCK') throw new LockFileError('LOCAL_DISK_WITHOUT_LOCKS');
    if (code !== 'SQLITE_NOTADB') throw error;
    // A damaged file must not keep the person out. Emptied in its place, it stays the one to lock.
    truncateSync(file);
    return takeLockFile(file);
  }
}

/** Some disks in a network refuse every lock as if another program had it, also on a fresh file. */
export function requireLocks(folder: string): void {
  const file = join(folder, randomUUID());
  const unlock = takeLockFile(file);
  unlock?.();
  safely(() => rmSync(file), undefined);
  if (unlock === null) throw new LockFileError('LOCAL_DISK_WITHOUT_LOCKS');
}
