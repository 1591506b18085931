/*
 * Runs the release test on real files, then with an injected step that rejects, to see how system
 * errors are sorted into results.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { releaseTest } from '../../../../src/main/local/office/copy-release.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

test('asks for the copy without changing it', async () => {
  const file = join(await temporaryFolder(), 'a.docx');
  expect(await releaseTest(file)).toBe('gone');
  await writeFile(file, 'whole');
  expect(await releaseTest(file)).toBe('released');
  // The parent is a file here, which on POSIX systems fails with ENOTDIR instead of ENOENT, yet
  // counts as gone too.
  expect(await releaseTest(join(file, 'b.docx'))).toBe('gone');
  expect(await readFile(file, 'utf8')).toBe('whole');
});

test.each([
  ['EBUSY', 'held'],
  ['EPERM', 'held'],
  ['EACCES', 'held'],
  ['EIO', 'failed'],
])('%s says that the copy is %s', async (code, result) => {
  const refuses = () => Promise.reject(Object.assign(new Error(code), { code }));
  expect(await releaseTest('/a.docx', refuses)).toBe(result);
});
