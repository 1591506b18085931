/*
 * Checks the instance lock against a real folder: a file left over with content is no obstacle,
 * while a held lock turns the next taker away with null.
 */
import { readdir, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { takeInstanceLock } from '../../src/platform/instance-lock.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

test('a damaged lock file keeps nobody out, and the lock takes no space', async () => {
  const folder = await temporaryFolder();
  await writeFile(join(folder, 'instance.lock'), 'x'.repeat(4096));
  const take = () => takeInstanceLock(folder, [], () => {});
  const lock = take();
  expect(lock).not.toBeNull();
  expect(take()).toBeNull();
  // A full disk could take no more.
  expect((await stat(join(folder, 'instance.lock'))).size).toBe(0);
  // Damaged content must not make the lock move to a second file beside the first.
  expect((await readdir(folder)).filter(name => name.startsWith('instance'))).toHaveLength(1);
  lock?.release();
});
