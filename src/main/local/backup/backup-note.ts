import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { readOptional, writeFileAtomic } from '../../../shared/atomic-file.ts';
import { parseJson, readMembers, text } from '../../../shared/strict-read.ts';

/**
 * Names the last backup until the person has read how it ended: the program may end before it, or
 * before anybody has seen its result.
 */
export function backupNote(local: string) {
  const path = join(local, 'last-backup.json');
  return Object.freeze({
    async write(archivePath: string) {
      // No backup takes the place of a file, which would look like its own at the next start.
      if (existsSync(archivePath)) return;
      // A full disk is just when a backup to another one is wanted, so it goes on without the note.
      await writeFileAtomic(path, JSON.stringify({ archivePath })).catch(() => {});
    },
    remove: () => rm(path, { force: true }).catch(() => {}),
    /** Null: there is nothing to tell. */
    async ending(): Promise<'saved' | 'not-saved' | null> {
      const note = await readOptional(path).catch(() => null);
      const known = note && readMembers(parseJson(note), { archivePath: text(32_768) });
      // It gets its name only once it was read back whole.
      return known && (existsSync(known.archivePath) ? 'saved' : 'not-saved');
    },
  });
}
