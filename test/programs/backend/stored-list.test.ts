import { randomBytes, randomUUID } from 'node:crypto';
import { statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { storedList } from '../../../programs/backend/files/stored-list.ts';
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
    if (statSync(place).size > 64 * 1024)
      throw Object.assign(new Error('full'), { code: 'ENOSPC' });
    return files.write(...given);
  };
  const id = randomUUID();
  const open = () => storedList({ open: files.open, write }, id, listOf(text(10)), { reserve });
  expect(await open().note(all => ['film', ...all])).toBe(true);
  expect(await open().all()).toEqual(['film']);
  expect(statSync(place).size).toBe(128 * 1024);
});
