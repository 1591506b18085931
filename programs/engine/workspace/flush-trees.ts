import { execFile } from 'node:child_process';
import { statfs } from 'node:fs/promises';
import { release } from 'node:os';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { flushFile, flushFolder } from '../../../src/shared/atomic-file.ts';
import { eachOf } from '../../../src/shared/queues.ts';
import { unlessStopped, type WorkContext } from '../work/work-context.ts';
import { entriesBelow } from './folder-tree.ts';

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
