import { type Dirent, lstatSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { unlessMissing } from '../../../src/shared/atomic-file.ts';
import { UNFINISHED } from '../../shared/files/file-store.ts';
import type { WorkContext } from '../work/work-context.ts';
import { RESTORE_MARK } from './workspace-folders.ts';

interface TreeFolder {
  /** The names that lead to it from the root; the root's own way is empty. */
  readonly path: readonly string[];
  /** The names of the files in it that belong to the workspace; no links, no devices. */
  readonly files: readonly string[];
  /** How many of the folders that lie in the root itself were gone through before, and of how many. */
  readonly done: number;
  readonly total: number;
}

/** The root and all folders below it, each before those that lie in it. */
export async function* foldersOf(root: string): AsyncGenerator<TreeFolder> {
  const entries = await unlessMissing(readdir(root, { withFileTypes: true }), []);
  const folders = entries.filter(entry => entry.isDirectory());
  const total = folders.length;
  yield { path: [], files: entries.filter(isKept).map(({ name }) => name), done: 0, total };
  for (const [done, { name }] of folders.entries()) {
    for await (const { path, files } of foldersOf(join(root, name))) {
      yield { path: [name, ...path], files, done, total };
    }
  }
}

type TreeEntry = Readonly<{ path: readonly string[]; folder: boolean }>;

/** The same one by one, without the root, a folder before what lies in it. */
export async function* entriesBelow(root: string): AsyncGenerator<TreeEntry> {
  for await (const { path, files } of foldersOf(root)) {
    if (path.length > 0) yield { path, folder: true };
    for (const name of files) yield { path: [...path, name], folder: false };
  }
}

export type TreeSize = Readonly<{ folders: number; files: number; bytes: number }>;

export interface TreeReports extends Pick<WorkContext, 'goOn'> {
  onProgress?(done: number, total: number): void;
}

/** The workspace may be open meanwhile: what leaves it on the way does not count. */
export async function measureTree(
  root: string,
  { goOn, onProgress }: TreeReports,
): Promise<TreeSize> {
  const size = { folders: 0, files: 0, bytes: 0 };
  for await (const { path, files, done, total } of foldersOf(root)) {
    await goOn();
    onProgress?.(done, total);
    if (path.length > 0) size.folders += 1;
    for (const name of files) {
      const file = lstatSync(join(root, ...path, name), { throwIfNoEntry: false });
      if (!file) continue;
      size.files += 1;
      size.bytes += file.size;
    }
  }
  return size;
}

function isKept(entry: Dirent): boolean {
  return entry.isFile() && entry.name !== RESTORE_MARK && !entry.name.endsWith(UNFINISHED);
}
