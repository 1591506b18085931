import { statSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { diskReserve } from '../../src/shared/disk-reserve.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

it('gives a full disk only as much room as the work takes, and has it back later', async () => {
  const root = await temporaryFolder();
  const held = () => statSync(join(root, 'reserve')).size;
  const reserve = diskReserve(join(root, 'reserve'), 1_000_000);
  await reserve.fill();
  const whole = held();
  expect((await stat(join(root, 'reserve'))).blocks * 512, 'true room').toBeGreaterThanOrEqual(
    whole,
  );

  const work = (bytes: number) => () => {
    if (whole - held() < bytes) throw Object.assign(new Error(), { code: 'ENOSPC' });
    return 'done';
  };
  expect(await reserve.use(work(100_000))).toBe('done');
  expect(held()).toBeGreaterThan(whole - 200_000);
  await expect(reserve.use(work(whole + 1))).rejects.toThrow();
  expect(held()).toBe(0);
  await reserve.fill();
  expect(held()).toBe(whole);
});
