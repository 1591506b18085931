/*
 * Tests a file that holds disk space back and lends it to work that finds the disk full. `fill`
 * brings the file to its full size, `use` shrinks it as far as the work needs, and whether the
 * work succeeds or fails the file is whole again afterwards.
 */
import { statSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { diskReserve } from '../../src/shared/disk-reserve.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

it('gives a full disk room for the work, and at once has back what that did not take', async () => {
  const root = await temporaryFolder();
  const held = () => statSync(join(root, 'reserve')).size;
  const reserve = diskReserve(join(root, 'reserve'), 1_000_000);
  // Two fills at once must end at one million bytes, not two.
  await Promise.all([reserve.fill(), reserve.fill()]);
  const whole = held();
  expect(whole).toBe(1_000_000);
  // `blocks` counts units of 512 bytes actually allocated. A sparse file would show the right size
  // while holding no room at all.
  expect((await stat(join(root, 'reserve'))).blocks * 512, 'true room').toBeGreaterThanOrEqual(
    whole,
  );

  const during: number[] = [];
  // Plays a disk whose only free room is what the reserve has let go. Each attempt notes the size
  // of the file, so `during.at(-1)` is what was still held at the last try.
  const work = (bytes: number) => () => {
    during.push(held());
    if (whole - held() < bytes) throw Object.assign(new Error(), { code: 'ENOSPC' });
    return 'done';
  };
  expect(await reserve.use(work(100_000))).toBe('done');
  expect(during.at(-1)).toBeGreaterThan(whole - 200_000);
  expect(held()).toBe(whole);
  await expect(reserve.use(work(whole + 1))).rejects.toThrow();
  expect([during.at(-1), held()]).toEqual([0, whole]);
  // The second argument is a floor. The work needs 600,000 bytes, but only 500,000 may be given
  // up, so it fails with 500,000 still held.
  await expect(reserve.use(work(whole - 400_000), 500_000)).rejects.toThrow();
  expect([during.at(-1), held()], 'what matters more').toEqual([500_000, whole]);
  await Promise.all([100_000, 200_000, 300_000].map(bytes => reserve.use(work(bytes))));
  expect(held()).toBe(whole);
});
