import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { codeOf } from '../../../src/shared/coded-error.ts';
import { UNFINISHED } from '../../shared/files/file-store.ts';
import { RESTORE_MARK } from './workspace-folders.ts';

export type TreeEntry = Readonly<{ path: readonly string[]; folder: boolean }>;

/** All folders and files below, a folder before what lies in it; links and devices are left out. */
export async function* entriesBelow(
  root: string,
  above: readonly string[] = [],
): AsyncGenerator<TreeEntry> {
  const entries = await readdir(join(root, ...above), { withFileTypes: true }).catch(noneIfMissing);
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

export async function measureTree(root: string): Promise<TreeSize> {
  const size = { folders: 0, files: 0, bytes: 0 };
  for await (const { path, folder } of entriesBelow(root)) {
    if (folder) size.folders += 1;
    else {
      size.files += 1;
      size.bytes += (await lstat(join(root, ...path))).size;
    }
  }
  return size;
}

function noneIfMissing(error: unknown): [] {
  if (codeOf(error, null) === 'ENOENT') return [];
  throw error;
}
