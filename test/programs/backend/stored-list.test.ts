/*
 * Checks that lists use up a reserve file when the disk is full and fill it again afterwards. The
 * size of that file shows which of the two has happened.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { statSync, truncateSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { storedList } from '../../../programs/backend/files/stored-list.ts';
import { unfinishedTasks } from '../../../programs/backend/files/unfinished-tasks.ts';
import { fileStore } from '../../../programs/shared/files/file-store.ts';
import { diskReserve } from '../../../src/shared/disk-reserve.ts';
import { listOf, text } from '../../../src/shared/strict-read.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

it('a list with a reserve is kept on a full disk too, and gives back what it did not need', async () => {
  const root = await temporaryFolder();
  const place = join(root, 'reserve');
  const reserve = diskReserve(place, 128 * 1024);
  await reserve.fill();
  const files = fileStore(root, randomBytes(32), { isFlat: true });
  const write: typeof files.write = async (...given) => {
    // Plays a full disk for as long as the reserve takes more than 64 of its 128 KiB. The first
    // write therefore fails, and `note` succeeds only after the reserve has shrunk.
    if (statSync(place).size > 64 * 1024)
      throw Object.assign(new Error('full'), { code: 'ENOSPC' });
    return files.write(...given);
  };
  const id = randomUUID();
  // A new list for each call, so `all` must read from the disk what `note` wrote there.
  const open = () => storedList({ open: files.open, write }, id, listOf(text(10)), { reserve });
  expect(await open().note(all => ['film', ...all])).toBe(true);
  expect(await open().all()).toEqual(['film']);
  expect(statSync(place).size).toBe(128 * 1024);
});

it('the list of what is under way has its reserve back once there is room', async () => {
  const root = await temporaryFolder();
  const place = join(root, 'reserve');
  const size = () => statSync(place, { throwIfNoEntry: false })?.size;
  const files = fileStore(root, randomBytes(32), { isFlat: true });
  const tasks = unfinishedTasks(files, diskReserve(place, 1000));
  await expect.poll(size).toBe(1000);
  truncateSync(place, 0);
  // No task has this id; finishing it is just the occasion on which the emptied reserve is filled
  // again.
  await tasks.over(randomUUID());
  await expect.poll(size).toBe(1000);
});
