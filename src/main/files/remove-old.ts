import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { deleteTree } from '../../shared/delete-tree.ts';

/**
 * Removes what earlier runs left under such names in a folder that others use too. What is younger
 * may be in use: another program of ours could be running.
 */
export async function removeOld(
  folder: string,
  { name, olderThanMs, nowMs }: { name: RegExp; olderThanMs: number; nowMs: number },
): Promise<void> {
  const names = await readdir(folder).catch(() => []);
  for (const path of names.filter(found => name.test(found)).map(found => join(folder, found))) {
    const entry = await lstat(path).catch(() => null);
    // What was made at a time yet to come is old too: the person has set the clock back since.
    if (entry && Math.abs(nowMs - entry.mtimeMs) >= olderThanMs)
      await deleteTree(path).catch(() => {});
  }
}
