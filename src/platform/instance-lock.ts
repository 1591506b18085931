import { randomUUID } from 'node:crypto';
import {
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  truncateSync,
  watch,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import { codeOf } from '../shared/coded-error.ts';
import { safely } from '../shared/guarded.ts';
import { listOf, text } from '../shared/strict-read.ts';

export interface InstanceLock {
  release(): void;
}

const ARGUMENTS = listOf(text(1 << 16, { least: 0 }), 1000);

/**
 * One program for each profile folder. A database file carries the lock, since the system frees it
 * however its holder ends. Null: another program holds it, and has been told what this one was
 * started with.
 */
export function takeInstanceLock(
  folder: string,
  args: readonly string[],
  onSecondStart: (args: readonly string[]) => void,
): InstanceLock | null {
  const messages = join(folder, 'second-starts');
  mkdirSync(messages, { recursive: true, mode: 0o700 });
  const lock = lockFile(join(folder, 'instance.lock'));
  if (lock === null) {
    leaveMessage(messages, args);
    return null;
  }
  const clear = () => readMessages(messages);
  clear();
  const watcher = watch(messages, { persistent: false }, () => {
    for (const message of readMessages(messages)) onSecondStart(message);
  });
  return Object.freeze({
    release() {
      watcher.close();
      lock.close();
    },
  });
}

/** Null: another program holds it. */
function lockFile(file: string): Database.Database | null {
  const lock = new Database(file, { timeout: 0 });
  try {
    // Nothing is ever written, so that the program opens on a full disk too.
    lock.pragma('journal_mode = MEMORY');
    lock.exec('BEGIN EXCLUSIVE');
    return lock;
  } catch (error) {
    lock.close();
    const code = codeOf(error, '');
    if (code === 'SQLITE_BUSY') return null;
    if (code !== 'SQLITE_NOTADB') throw error;
    // A damaged file must not keep the person out. Emptied in its place, it stays the one to lock.
    truncateSync(file);
    return lockFile(file);
  }
}

/** Under its name only once it is whole, since the holder reads at once. */
function leaveMessage(folder: string, args: readonly string[]) {
  const file = join(folder, randomUUID());
  writeFileSync(file, JSON.stringify(args), { mode: 0o600 });
  renameSync(file, `${file}.json`);
}

function readMessages(folder: string): readonly (readonly string[])[] {
  // Removing the workspace takes the folder away under the running program.
  const names = safely(() => readdirSync(folder), []).filter(name => name.endsWith('.json'));
  return names.flatMap(name => {
    const file = join(folder, name);
    const message: unknown = safely(() => JSON.parse(readFileSync(file, 'utf8')), null);
    rmSync(file, { force: true });
    return ARGUMENTS(message) ? [message] : [];
  });
}
