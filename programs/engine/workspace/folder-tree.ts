import { execFile } from 'node:child_process';
import { type Dirent, linkSync, lstatSync, mkdirSync } from 'node:fs';
import { constants, copyFile, readdir, statfs } from 'node:fs/promises';
import { release } from 'node:os';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { flushFile, flushFolder, unlessMissing } from '../../../src/shared/atomic-file.ts';
import { eachOf } from '../../../src/shared/queues.ts';
import { UNFINISHED } from '../../shared/files/file-store.ts';
import { unlessStopped, type WorkContext } from '../work/work-context.ts';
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

const AT_ONCE = 16;

/**
 * Keeps all files of a folder in a second one, without their bytes: a stored file is never changed
 * in place, so that both folders can name the same one. Answers how many there are.
 */
export async function linkTree(from: string, to: string, reports: TreeReports): Promise<number> {
  const made: string[] = [];
  let linked = 0;
  for await (const { files, source, target } of secondFolders(from, to, reports)) {
    made.push(target);
    for (const name of files) {
      await reports.goOn();
      await linkFile(join(source, name), join(target, name));
    }
    linked += files.length;
  }
  await eachOf(made, AT_ONCE, folder => flushFolder(folder));
  return linked;
}

/** Copies them, for a folder where other programs may change the files; nothing is flushed yet. */
export async function copyTree(from: string, to: string, reports: TreeReports): Promise<void> {
  for await (const { files, source, target } of secondFolders(from, to, reports)) {
    await eachOf(files, AT_ONCE, async name => {
      await reports.goOn();
      await copyNew(join(source, name), join(target, name));
    });
  }
}

async function* secondFolders(from: string, to: string, { onProgress }: TreeReports) {
  for await (const { path, files, done, total } of foldersOf(from)) {
    onProgress?.(done, total);
    const target = join(to, ...path);
    mkdirSync(target, { recursive: true, mode: 0o700 });
    yield { files, source: join(from, ...path), target };
  }
}

async function linkFile(from: string, to: string): Promise<void> {
  try {
    linkSync(from, to);
  } catch {
    // Not every disk knows links, or lets a file have so many.
    await copyNew(from, to);
    await flushFile(to);
  }
}

/** Where the disk can, the copy shares its bytes until one of the two changes. */
function copyNew(from: string, to: string): Promise<void> {
  return copyFile(from, to, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
}

const FLUSHED_TOGETHER = 64;
/** ext4, XFS and Btrfs. Others, above all those that a program serves, may flush only single files. */
const FLUSHED_WHOLE = [0xef53, 0x58465342, 0x9123683e];

/**
 * Called before anything is written to the new folders. What it answers waits until all in them is
 * on the disk, and fails when any of it could not be written.
 */
export async function flushLater(
  roots: readonly string[],
  goOn: WorkContext['goOn'],
): Promise<() => Promise<void>> {
  // To flush one small file takes the disk longer than to write ten.
  const asWhole = async () => {
    for (const root of roots) await flushVolume(dirname(root));
  };
  const oneByOne = () => eachOf(roots, roots.length, flushTree);
  // A disk tells of a failure once, to whoever flushes next: earlier ones must not count later.
  const first = asWhole().then(
    () => asWhole,
    () => oneByOne,
  );
  const flush = await unlessStopped(first, goOn);
  return () => unlessStopped(flush(), goOn);
}

async function flushVolume(folder: string): Promise<void> {
  const { type } = await statfs(folder);
  if (!tellsFailures() || !FLUSHED_WHOLE.includes(type)) throw new Error('Flush single files.');
  await promisify(execFile)('sync', ['--file-system', folder]);
}

/** Only Linux can, and only since 5.8 it says when something could not be written. */
function tellsFailures(): boolean {
  const [major = 0, minor = 0] = release().split('.').map(Number);
  return process.platform === 'linux' && (major > 5 || (major === 5 && minor >= 8));
}

async function flushTree(root: string): Promise<void> {
  await eachOf(entriesBelow(root), FLUSHED_TOGETHER, ({ path, folder }) =>
    folder ? flushFolder(join(root, ...path)) : flushFile(join(root, ...path)),
  );
  await flushFolder(root);
}
