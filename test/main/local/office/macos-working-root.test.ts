/*
 * Checks that the folder of all copies becomes private to its owner and is reported as left out of
 * backups only on evidence. Rights are tried on real folders, the backup command through scripted
 * answers.
 */
import { chmod, lstat } from 'node:fs/promises';
import { describe, expect, test, vi } from 'vitest';
import {
  excludeFromTimeMachine,
  keepRootPrivate,
} from '../../../../src/main/local/office/macos-working-root.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

describe('the folder of all copies', () => {
  test("becomes the person's alone, unless it is another's", async () => {
    const root = await temporaryFolder();
    await chmod(root, 0o755);
    // No folder belongs to user -1, so this one counts as another's and must keep its mode.
    expect(await keepRootPrivate(root, { userId: -1 })).toBe(false);
    expect((await lstat(root)).mode & 0o777).toBe(0o755);
    expect(await keepRootPrivate(root)).toBe(true);
    expect((await lstat(root)).mode & 0o777).toBe(0o700);
    expect(await keepRootPrivate(import.meta.filename)).toBe(false);
  });

  test('does not count as private where the disk keeps no rights', async () => {
    const root = await temporaryFolder();
    await chmod(root, 0o755);
    // This chmod reports success and does nothing; only reading the mode again reveals it.
    expect(await keepRootPrivate(root, { files: { lstat, chmod: async () => {} } })).toBe(false);
  });

  test('counts as left out of backups only as read back', async () => {
    const answers = [
      { code: 70, stdout: '' },
      { code: 0, stdout: '[Excluded]    /wc' },
    ];
    // The first call fails with 70, but the next reads back as excluded, which suffices. After
    // that, calls succeed yet read back as included, so the result is false.
    const run = vi.fn(async () => answers.shift() ?? { code: 0, stdout: '[Included]    /wc' });
    expect(await excludeFromTimeMachine('/wc', run)).toBe(true);
    expect(await excludeFromTimeMachine('/wc', run)).toBe(false);
  });
});
