import { lstat, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { readOptional, writeFileAtomic } from '../../../src/shared/atomic-file.ts';
import { unfinishedBackup } from '../../../src/shared/contracts/engine-work.ts';
import { succeeds } from '../../../src/shared/guarded.ts';
import { BACKUP_NOTE } from './workspace-folders.ts';

/** Names the file that a backup is being written to, wherever the person chose to save it. */
const notePath = (root: string) => join(root, BACKUP_NOTE);

/** The file is gone at the end unless it got its final name; after a kill the next run clears it. */
export async function whileBackingUp<T>(
  root: string,
  archivePath: string,
  write: (unfinished: string) => Promise<T>,
): Promise<T> {
  const unfinished = unfinishedBackup(archivePath);
  await clearUnfinishedBackup(root);
  // A full disk is just when a backup to another one is wanted, so it goes on without the note.
  await writeFileAtomic(notePath(root), unfinished).catch(() => {});
  try {
    // A kill may have left it while its drive was away from the next start.
    await rm(unfinished, { force: true });
    return await write(unfinished);
  } finally {
    await rm(unfinished, { force: true }).catch(() => {});
    await clearUnfinishedBackup(root);
  }
}

export async function hasUnfinishedBackup(root: string): Promise<boolean> {
  return (await readOptional(notePath(root))) !== null;
}

export async function clearUnfinishedBackup(root: string): Promise<void> {
  const unfinished = (await readOptional(notePath(root)))?.toString();
  if (unfinished?.endsWith(unfinishedBackup(''))) {
    // On a drive that is away it would stay for good, and may fill it: it goes once that is back.
    if (!(await succeeds(lstat(dirname(unfinished))))) return;
    await rm(unfinished, { force: true }).catch(() => {});
  }
  await rm(notePath(root), { force: true });
}
