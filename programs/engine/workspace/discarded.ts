import { randomBytes } from 'node:crypto';
import { lstat, mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import {
  removeStaleTemporaryFiles,
  renameWhenFree,
  unlessMissing,
} from '../../../src/shared/atomic-file.ts';
import { deleteTree } from '../../../src/shared/delete-tree.ts';
import { BACKUP_NOTE, SWITCH_RECORD } from './workspace-folders.ts';

/** Holds what is to be deleted once nobody waits for the workspace. */
const discardedFolder = (root: string) => join(root, 'discarded');

/**
 * Takes a file or folder out of the way. To delete all that a restore replaced takes as long as the
 * workspace is large; to move it takes no time.
 */
export async function discard(root: string, path: string): Promise<void> {
  if (!(await unlessMissing(lstat(path), null))) return;
  try {
    await mkdir(discardedFolder(root), { recursive: true, mode: 0o700 });
    await renameWhenFree(path, join(discardedFolder(root), randomBytes(8).toString('hex')));
  } catch {
    // It lies on another disk, or this one is too full for one more name.
    await deleteTree(path);
  }
}

/** Breaks off anywhere; what is left, as a file that another program holds, goes the next time. */
export async function deleteDiscarded(root: string): Promise<void> {
  const halfWritten = removeStaleTemporaryFiles(root, [BACKUP_NOTE, SWITCH_RECORD]);
  await Promise.allSettled([halfWritten, deleteTree(discardedFolder(root))]);
}
