import type { Dirent } from 'node:fs';
import { lstat, readdir, rmdir, unlink } from 'node:fs/promises';
import { join } from 'node:path';
import { unlessMissing } from './atomic-file.ts';
import { codeOf } from './coded-error.ts';
import { eachOf } from './queues.ts';

/** Enough to keep a disk busy, and few enough that the process can do other things meanwhile. */
const DELETED_TOGETHER = 16;

/** Deletes a file, or a folder with all that is in it. A link goes as a link, never followed. */
export async function deleteTree(root: string): Promise<void> {
  const found = await unlessMissing(lstat(root), null);
  if (found === null) return;
  if (!found.isDirectory()) return deleteEntry(root, found);
  const stack = [{ folder: root, listed: false }];
  for (let top = stack.at(-1); top !== undefined; top = stack.at(-1)) {
    const { folder, listed } = top;
    if (listed) {
      await rmdir(folder);
      stack.pop();
      continue;
    }
    top.listed = true;
    const entries = await readdir(folder, { withFileTypes: true });
    await eachOf(entries, DELETED_TOGETHER, async entry => {
      const path = join(folder, entry.name);
      // Windows lists some true folders as links, so that only a closer look tells.
      const kind = entry.isFile() || entry.isDirectory() ? entry : await lstat(path);
      if (kind.isDirectory()) stack.push({ folder: path, listed: false });
      else await deleteEntry(path, kind);
    });
  }
}

async function deleteEntry(path: string, kind: Pick<Dirent, 'isSymbolicLink'>): Promise<void> {
  try {
    await unlink(path);
  } catch (error) {
    // Windows takes a link to a folder for a folder.
    const code = codeOf(error, '');
    if (!kind.isSymbolicLink() || (code !== 'EPERM' && code !== 'EISDIR')) throw error;
    await rmdir(path);
  }
}
