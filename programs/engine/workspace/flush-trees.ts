import { execFile } from 'node:child_process';
import { open } from 'node:fs/promises';
import { release } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { flushFolder } from '../../../src/shared/atomic-file.ts';
import { eachOf } from '../../../src/shared/queues.ts';
import { within } from '../../../src/shared/timers.ts';
import type { WorkContext } from '../work/work-context.ts';
import { entriesBelow } from './folder-tree.ts';

const LOOK_EVERY_MS = 100;
const FLUSHED_TOGETHER = 64;

/** Waits until everything below the folders is on the disk, unless the work is to stop before. */
export async function flushTrees(
  roots: readonly string[],
  goOn: WorkContext['goOn'],
): Promise<void> {
  const flushed = Promise.all(roots.map(flushTree));
  while ((await within(flushed, LOOK_EVERY_MS)).end !== 'done') await goOn();
}

async function flushTree(root: string): Promise<void> {
  // To flush one small file takes the disk longer than to write ten.
  if (canFlushVolume() && (await flushVolume(root))) return;
  await eachOf(entriesBelow(root), FLUSHED_TOGETHER, ({ path, folder }) =>
    folder ? flushFolder(join(root, ...path)) : flushFile(join(root, ...path)),
  );
  await flushFolder(root);
}

/** Only Linux can, and only since 5.8 it says when something could not be written. */
function canFlushVolume(): boolean {
  const [major = 0, minor = 0] = release().split('.').map(Number);
  return process.platform === 'linux' && (major > 5 || (major === 5 && minor >= 8));
}

function flushVolume(folder: string): Promise<boolean> {
  return promisify(execFile)('sync', ['--file-system', folder]).then(
    () => true,
    () => false,
  );
}

export async function flushFile(path: string): Promise<void> {
  const file = await open(path, 'r+');
  try {
    await file.sync();
  } finally {
    await file.close();
  }
}
