import Database from 'better-sqlite3-multiple-ciphers';
import { wipe } from '../../../src/shared/secret-bytes.ts';
import { EngineError, hasCode } from '../engine-error.ts';

export type EncryptedDatabase = Database.Database;

/** Opens the database, or makes an empty one where the file is missing. */
export function openDatabase(path: string, key: Uint8Array): EncryptedDatabase {
  const database = new Database(path);
  try {
    database.pragma("cipher = 'chacha20'");
    // A raw key: it is already as strong as can be, and stretching it would slow every start.
    const raw = Buffer.from(`raw:${Buffer.from(key).toString('hex')}`);
    database.key(raw);
    wipe(raw);
    // A large sort would otherwise lie in the clear in the computer's temporary folder.
    database.pragma('temp_store = MEMORY');
    // The workspace's lock lets in one at a time anyhow. Without this the journal's index would be a
    // file, for which a full disk has no room: the workspace could not even be read.
    database.pragma('locking_mode = EXCLUSIVE');
    database.pragma('journal_mode = WAL');
    // What the person saved must be there after a power cut.
    database.pragma('synchronous = FULL');
    database.pragma('foreign_keys = ON');
    return database;
  } catch (error) {
    database.close();
    throw refusalOf(error);
  }
}

/** Reads every page: each is sealed, so none can have changed unnoticed. */
export function requireSound(database: EncryptedDatabase): void {
  try {
    if (database.pragma('quick_check', { simple: true }) === 'ok') return;
  } catch (error) {
    throw refusalOf(error);
  }
  throw new EngineError('LOCAL_ENGINE_DATABASE_DAMAGED');
}

/** Works on the database and closes it, so that all of it lies in its one file again. */
export function withDatabase<T>(
  path: string,
  key: Uint8Array,
  work: (database: EncryptedDatabase) => T,
): T {
  const database = openDatabase(path, key);
  try {
    return work(database);
  } finally {
    database.close();
  }
}

function refusalOf(error: unknown): unknown {
  if (hasCode(error, 'SQLITE_NOTADB')) return new EngineError('LOCAL_ENGINE_DATABASE_KEY_REJECTED');
  if (hasCode(error, 'SQLITE_CORRUPT')) return new EngineError('LOCAL_ENGINE_DATABASE_DAMAGED');
  return error;
}
