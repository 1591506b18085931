/*
 * Checks that leftovers are removed by name and age, using files whose times are set by hand.
 */
import { readdir, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { removeOld } from '../../../src/main/files/remove-old.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

it('removes what is old, also where the clock was ahead when it was made', async () => {
  const folder = await temporaryFolder();
  for (const [name, minutes] of Object.entries({
    'left-1': -10,
    'left-2': 10,
    'left-3': 0,
    a: -10,
  })) {
    await writeFile(join(folder, name), '');
    // Now is second 1,000,000 and the limit is 300 seconds. Ten minutes off in either direction is
    // 600, so both go; "left-3" is of this moment, and "a" does not match the name.
    await utimes(join(folder, name), 0, 1_000_000 + minutes * 60);
  }
  await removeOld(folder, { name: /^left/, olderThanMs: 300_000, nowMs: 1_000_000_000 });
  expect(await readdir(folder)).toEqual(['a', 'left-3']);
});
