import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { isAbsolute } from 'node:path';
import type { Log } from '../../../shared/guarded.ts';
import { fieldsOf, parseJson } from '../../../shared/strict-read.ts';
import { errnoOf } from './disk-failures.ts';

export const SAVE_TO_COMPUTER_JOURNAL_FILE = 'save-to-computer-pending.json';
const SAVE_TO_COMPUTER_JOURNAL_LIMIT = 256;

/** Names every temporary file that may still lie somewhere; no operation ever throws. */
export type TempsJournal = ReturnType<typeof createFileSaveToComputerJournal>;

/**
 * A file that is written whole at each change and at once: a path stands in it before its file is
 * made. One object for each file, since each trusts its own list. Without an absolute path the list
 * lives in memory only, as it does while the disk refuses.
 */
export function createFileSaveToComputerJournal(file: string, warn: Log) {
  const isKept = isAbsolute(file);
  let read: readonly string[] | null = null;

  function temps(): readonly string[] {
    read ??= isKept ? readTemps(file) : [];
    return read;
  }

  function change(to: readonly string[]): void {
    read = to;
    if (!isKept) return;
    const staging = `${file}.${process.pid}.tmp`;
    try {
      writeFileSync(staging, JSON.stringify({ version: 1, temps: to }), { mode: 0o600 });
      renameSync(staging, file);
    } catch (error) {
      warn(`the save journal could not be written (${errnoOf(error)})`);
    }
  }

  return Object.freeze({
    add(path: string) {
      if (temps().includes(path)) return;
      change([...temps(), path].slice(-SAVE_TO_COMPUTER_JOURNAL_LIMIT));
    },
    remove(path: string) {
      if (temps().includes(path)) change(temps().filter(other => other !== path));
    },
    list: () => [...temps()],
  });
}

function readTemps(file: string): readonly string[] {
  try {
    const { temps } = fieldsOf(parseJson(readFileSync(file)));
    return Array.isArray(temps) ? temps.filter(path => typeof path === 'string') : [];
  } catch {
    return [];
  }
}
