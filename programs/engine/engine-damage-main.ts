/*
 * Checks files for the parent thread and gathers the paths of damaged ones in a shared list. The
 * closing null goes through the same queue as the paths, so the answer comes after the checks
 * asked for before it.
 */
import { parentPort } from 'node:worker_threads';
import { serialQueue } from '../../src/shared/queues.ts';
import { isIntact } from '../shared/files/sealed-file.ts';
import { hasCode } from './engine-error.ts';
import { withQuickFile } from './workspace/quick-file.ts';

/** The thread behind `damageCount`: it is given paths, and null when it is to answer. */
const queue = serialQueue();
const damaged: string[] = [];
parentPort?.on('message', (path: string | null) =>
  queue.run(async () => {
    if (path === null) parentPort?.postMessage(damaged);
    else if (!(await isReadable(path))) damaged.push(path);
  }),
);

async function isReadable(path: string): Promise<boolean> {
  try {
    return await withQuickFile(path, async () => {}, isIntact);
  } catch (error) {
    // Only a failed read of the disk counts as damage; other errors are passed on.
    if (!hasCode(error, 'EIO')) throw error;
    return false;
  }
}
