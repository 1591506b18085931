import { linkSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { flushFolder, keepCopyNoReplace } from '../../../src/shared/atomic-file.ts';
import { eachOf } from '../../../src/shared/queues.ts';
import { foldersOf, type TreeReports } from './folder-tree.ts';

const FLUSHED_TOGETHER = 16;

/**
 * Keeps all files of a folder in a second one, without their bytes: a stored file is never changed
 * in place, so that both folders can name the same one. Answers how many there are.
 */
export async function linkTree(
  from: string,
  to: string,
  { goOn, onProgress }: TreeReports,
): Promise<number> {
  const made: string[] = [];
  let linked = 0;
  for await (const { path, files, done, total } of foldersOf(from)) {
    onProgress?.(done, total);
    const folder = join(to, ...path);
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    made.push(folder);
    for (const name of files) {
      await goOn();
      await linkFile(join(from, ...path, name), join(folder, name));
    }
    linked += files.length;
  }
  await eachOf(made, FLUSHED_TOGETHER, folder => flushFolder(folder));
  return linked;
}

async function linkFile(from: string, to: string): Promise<void> {
  try {
    linkSync(from, to);
  } catch {
    // Not every disk knows links.
    await keepCopyNoReplace(from, to);
  }
}
