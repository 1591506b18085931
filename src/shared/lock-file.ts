import { truncateSync } from 'node:fs';
import Database from 'better-sqlite3-multiple-ciphers';
import { codeOf } from './coded-error.ts';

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
    if (code !== 'SQLITE_NOTADB') throw error;
    // A damaged file must not keep the person out. Emptied in its place, it stays the one to lock.
    truncateSync(file);
    return takeLockFile(file);
  }
}
