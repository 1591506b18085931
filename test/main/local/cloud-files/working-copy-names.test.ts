/*
 * Checks which relative paths count as a working copy: a folder of eight characters, one slash and
 * a plain Office file name.
 */
import { expect, it } from 'vitest';
import { isWorkingCopyRelativePath } from '../../../../src/main/local/cloud-files/working-copy-names.ts';

// A reserved word may begin a longer name, as in console. The last name has 125 letters of two
// bytes and .docx, so 255 bytes.
it.each([
  'abcdefgh/Plan.docx',
  'a2b3c4d5/Plan.DOCX',
  'abcdefgh/תוכנית שנתית.xlsx',
  'abcdefgh/console.pptx',
  `abcdefgh/${'א'.repeat(125)}.docx`,
])('takes the path %s', path => {
  expect(isWorkingCopyRelativePath(path)).toBe(true);
});

// The digit 1 spoils the folder name, though 2 to 5 pass above. One letter more makes 256 bytes.
it.each([
  'Plan.docx',
  'ABCDEFGH/Plan.docx',
  'abcdefg1/Plan.docx',
  '../../../Plan.docx',
  'abcdefgh/sub/Plan.docx',
  'abcdefgh/..\\Plan.docx',
  'abcdefgh/Plan.docx:stream.docx',
  'abcdefgh/.docx',
  'abcdefgh/Plan.doc',
  'abcdefgh/Plan.docx.exe',
  'abcdefgh/Plan.docx ',
  'abcdefgh/Plan.docx.',
  'abcdefgh/Plan\u202excod.docx',
  'abcdefgh/Plan\n.docx',
  'abcdefgh/con.docx',
  'abcdefgh/CON .docx',
  'abcdefgh/com¹.docx',
  'abcdefgh/~$Plan.docx',
  'abcdefgh/.~lock.Plan.docx',
  `abcdefgh/${'א'.repeat(125)}a.docx`,
  null,
])('refuses the path %s', path => {
  expect(isWorkingCopyRelativePath(path)).toBe(false);
});
