import { linkSync, mkdirSync } from 'node:fs';
import { constants, copyFile } from 'node:fs/promises';
import { join } from 'node:path';
import { flushFile, flushFolder } from '../../../src/shared/atomic-file.ts';
import { eachOf } from '../../../src/shared/queues.ts';
import { foldersOf, type TreeReports } from './folder-tree.ts';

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
