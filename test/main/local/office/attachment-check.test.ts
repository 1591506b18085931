/*
 * Gives the check a fake answer from Windows for a real file, once with the file left alone and
 * once with its content rewritten during the call.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { checkAttachment } from '../../../../src/main/local/office/attachment-check.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

/**
 * The bitwise or makes the second code a negative 32-bit number, while the third stays positive.
 */
const [OK, FAILED, SECURITY] = [0, 0x80004005 | 0, 0x800c000e];

test.each([
  [null, 'not-checked', 'not-accepted'],
  [OK, 'accepted', 'not-accepted'],
  [FAILED, 'not-checked', 'refused'],
  [SECURITY, 'refused-by-settings', 'refused-by-settings'],
  [5, 'not-checked', 'not-accepted'],
])('Windows answering %s', async (result, unchanged, changed) => {
  const file = join(await temporaryFolder(), 'a.docx');
  await writeFile(file, 'whole');
  expect(await checkAttachment(file, 0, async () => result)).toBe(unchanged);
  // As long as 'whole', so a comparison of lengths would miss the change.
  const altering = () => writeFile(file, 'holes').then(() => result);
  expect(await checkAttachment(file, 0, altering)).toBe(changed);
});

test('a copy that cannot be read is not shown to Windows', async () => {
  const ask = () => Promise.reject(new Error('asked'));
  expect(await checkAttachment('/none.docx', 0, ask)).toBe('not-accepted');
});
