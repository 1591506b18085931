import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { unlessMissing } from '../../../src/shared/atomic-file.ts';
import { UNFINISHED } from '../../shared/files/file-store.ts';
import { RESTORE_MARK } from './workspace-folders.ts';

export type TreeEntry = Readonly<{ path: readonly string[]; folder: boolean }>;

/** All folders and files below, a folder before what lies in it; links and devices are left out. */
export async function* entriesBelow(
  root: string,
  above: readonly string[] = [],
): AsyncGenerator<TreeEntry> {
  const folder = join(root, ...above);
  const entries = await unlessMissing(readdir(folder, { withFileTypes: true }), []);
  for (const entry of entries) {
    const path = [...above, entry.name];
    if (entry.isDirectory()) {
      yield { path, folder: true };
      yield* entriesBelow(root, path);
    } else if (entry.isFile() && entry.name !== RESTORE_MARK && !entry.name.endsWith(UNFINISHED)) {
      yield { path, folder: false };
    }
  }
}

export type TreeSize = Readonly<{ folders: number; files: number; bytes: number }>;

/** The workspace may be open meanwhile: what leaves it on the way does not count. */
export async function measureTree(root: string): Promise<TreeSize> {
  const size = { folders: 0, files: 0, bytes: 0 };
  for await (const { path, folder } of entriesBelow(root)) {
    if (folder) size.folders += 1;
    else {
      const file = await unlessMissing(lstat(join(root, ...path)), null);
      if (!file) continue;
      size.files += 1;
      size.bytes += file.size;
    }
  }
  return size;
}
