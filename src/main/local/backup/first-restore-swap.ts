import { lstat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { flushFolder, renameWhenFree, unlessMissing } from '../../../shared/atomic-file.ts';
import { deleteTree } from '../../../shared/delete-tree.ts';
import { UPDATES_FOLDER } from '../configuration/folders.ts';

/**
 * The places of a first restore, beside the folder whose place it takes. Whatever is killed on the
 * way, there is the unused workspace or the restored one: the one rename to `restored` decides, and
 * from there every start carries on where the last one ended.
 */
export const swapPlaces = (local: string) => ({
  restoring: `${local}.restoring`,
  restored: `${local}.restored`,
  replaced: `${local}.replaced`,
});

/** Decides for the restored workspace; everything in it must be on the disk. */
export async function decideFirstRestore(local: string): Promise<void> {
  const { restoring, restored } = swapPlaces(local);
  await flushFolder(restoring);
  await renameWhenFree(restoring, restored);
  // No failure any more: at worst a power cut takes the name back, and the next start clears it all.
  await flushFolder(dirname(local)).catch(() => {});
}

/**
 * Puts a decided one in its place and clears leftovers; true: an earlier run was killed in one that
 * was not decided yet. Nothing may have opened the workspace yet.
 */
export async function finishFirstRestore(local: string): Promise<boolean> {
  const { restoring, restored, replaced } = swapPlaces(local);
  const brokeOff = await isThere(restoring);
  if (await isThere(restored)) {
    if (await isThere(local)) {
      await keepUpdates(local, restored);
      await deleteTree(replaced);
      await renameWhenFree(local, replaced);
    }
    await renameWhenFree(restored, local);
    await flushFolder(dirname(local));
  }
  for (const leftover of [restoring, replaced]) {
    // What another program still holds goes at the next start.
    await deleteTree(leftover).catch(() => {});
  }
  return brokeOff;
}

/** What was moved before a kill is the true one: the start after that has begun anew. */
async function keepUpdates(local: string, restored: string) {
  const from = join(local, UPDATES_FOLDER);
  const to = join(restored, UPDATES_FOLDER);
  if ((await isThere(from)) && !(await isThere(to))) await renameWhenFree(from, to);
}

async function isThere(path: string): Promise<boolean> {
  return (await unlessMissing(lstat(path), null)) !== null;
}
