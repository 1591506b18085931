import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import {
  readOptional,
  removeStaleTemporaryFiles,
  writeFileAtomic,
} from '../../../shared/atomic-file.ts';
import type { OperationResult } from '../../../shared/contracts/local-window-contract.ts';
import {
  isBoolean,
  isCode,
  nullable,
  oneOf,
  parseJson,
  readMembers,
  text,
  whole,
} from '../../../shared/strict-read.ts';

const BEGUN = { archivePath: text(32_768) };
const ENDED = { kind: oneOf(['backup', 'restore']), ok: isBoolean, code: nullable(isCode) };
const ENDED_MORE = { damagedFiles: whole(1), newComputer: oneOf([true]) };

/**
 * Says how the last backup or restore ended until the person has read it: the program may end before
 * it, or before anybody has seen its result.
 */
export function operationNote(local: string) {
  const path = join(local, 'last-operation.json');
  // A full disk is just when a backup to another one is wanted, so it goes on without the note.
  const write = (note: object) => writeFileAtomic(path, JSON.stringify(note)).catch(() => {});
  return Object.freeze({
    async backupBegins(archivePath: string) {
      // No backup takes the place of a file, which would look like its own at the next start.
      if (!existsSync(archivePath)) await write({ archivePath });
    },
    ended: (result: OperationResult) => write(result),
    remove: () => rm(path, { force: true }).catch(() => {}),
    /** Null: there is nothing to tell. */
    async read(): Promise<OperationResult | null> {
      await removeStaleTemporaryFiles(local, [basename(path)]).catch(() => {});
      const bytes = await readOptional(path).catch(() => null);
      const note = bytes && parseJson(bytes);
      const begun = readMembers(note, BEGUN);
      if (!begun) return readMembers(note, ENDED, ENDED_MORE);
      // It gets its name only once it was read back whole. Else the program ended before it, as the
      // person may have wanted: another place would not have helped.
      const ok = existsSync(begun.archivePath);
      return { kind: 'backup', ok, code: ok ? null : 'LOCAL_BACKUP_CANCELLED' };
    },
  });
}

export function doneOf(kind: OperationResult['kind'], damagedFiles = 0): OperationResult {
  return Object.freeze({ kind, ok: true, code: null, ...(damagedFiles > 0 && { damagedFiles }) });
}
