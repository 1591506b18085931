/*
 * Shows that a lock file works whatever it contained before. `takeLockFile` answers a function
 * that releases the lock, or null while it is held, even to a second caller in the same process.
 */
import { readdir, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { takeLockFile } from '../../src/shared/lock-file.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

test('a damaged lock file keeps nobody out, and the lock takes no space', async () => {
  const folder = await temporaryFolder();
  const file = join(folder, 'lock');
  await writeFile(file, 'x'.repeat(4096));
  const unlock = takeLockFile(file);
  expect(unlock).not.toBeNull();
  expect(takeLockFile(file)).toBeNull();
  // A full disk could take no more.
  expect((await stat(file)).size).toBe(0);
  // Taking the lock leaves no helper file beside it.
  expect(await readdir(folder)).toEqual(['lock']);
  unlock?.();
  takeLockFile(file)?.();
});
