import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { readOptional, writeFileAtomic } from '../../../shared/atomic-file.ts';
import { isBoolean, parseJson, readMembers, text } from '../../../shared/strict-read.ts';

const BEGUN = { archivePath: text(32_768) };
const ENDED = { isSaved: isBoolean };

/**
 * Names the last backup until the person has read how it ended: the program may end before it, or
 * before anybody has seen its result.
 */
export function backupNote(local: string) {
  const path = join(local, 'last-backup.json');
  return Object.freeze({
    /** Without `isSaved` it only begins. */
    async write(archivePath: string, isSaved?: boolean) {
      // No backup takes the place of a file, which would look like its own at the next start.
      if (isSaved === undefined && existsSync(archivePath)) return;
      // A full disk is just when a backup to another one is wanted, so it goes on without the note.
      await writeFileAtomic(path, JSON.stringify({ archivePath, isSaved })).catch(() => {});
    },
    remove: () => rm(path, { force: true }).catch(() => {}),
    /** Null: there is nothing to tell. */
    async ending(): Promise<'saved' | 'not-saved' | null> {
      const note = await readOptional(path).catch(() => null);
      const known = note && readMembers(parseJson(note), BEGUN, ENDED);
      if (!known) return null;
      // It gets its name only once it was read back whole. Its drive may be away by now.
      const { isSaved = existsSync(known.archivePath) } = known;
      return isSaved ? 'saved' : 'not-saved';
    },
  });
}
