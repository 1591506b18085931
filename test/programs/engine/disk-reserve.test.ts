/*
 * Runs the reserve against work that pretends to meet a full disk, and watches the size of the
 * reserve file shrink and grow back.
 */
import { statSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { diskReserve } from '../../../programs/engine/workspace/disk-reserve.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

it('gives a full disk only as much room as the work takes, and has it back later', async () => {
  const root = await temporaryFolder();
  const held = () => statSync(join(root, 'reserve')).size;
  const reserve = diskReserve(root);
  await reserve.fill();
  const whole = held();
  expect((await stat(join(root, 'reserve'))).blocks * 512, 'true room').toBeGreaterThanOrEqual(
    whole,
  );

  // Fails as SQLite does until the reserve has given up at least the asked number of bytes.
  const work = (bytes: number) => () => {
    if (whole - held() < bytes) throw Object.assign(new Error(), { code: 'SQLITE_FULL' });
    return 'done';
  };
  expect(reserve.use(work(100_000))).toBe('done');
  expect(held()).toBeGreaterThan(whole - 200_000);
  // One byte more than the reserve holds can never be had, so it is used up and the error comes
  // through.
  expect(() => reserve.use(work(whole + 1))).toThrow();
  expect(held()).toBe(0);
  await reserve.fill();
  expect(held()).toBe(whole);
});
