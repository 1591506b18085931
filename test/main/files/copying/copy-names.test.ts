/*
 * Checks how a foreign file name is made fit for the disk and how a number is put into a name
 * already taken.
 */
import { expect, it } from 'vitest';
import { safeCopyName } from '../../../../src/main/files/copying/copy-names.ts';
import { numberedName } from '../../../../src/shared/file-name-room.ts';

// Names are cut by UTF-8 bytes and between whole characters, with the short ending kept. The
// Hebrew letter takes 2 bytes: 125 of them and .pdf make 254. The emoji takes 4: 62 and .pdf make
// 252, and one more would make 256, past the 255 that common file systems allow.
it.each([
  ['CON.txt', '_CON.txt'],
  ['a:b?.pdf', 'a_b_.pdf'],
  ['notes. .', 'notes'],
  ['. .', '_'],
  ['half\ud800.pdf', 'half_.pdf'],
  [`${'ש'.repeat(150)}.pdf`, `${'ש'.repeat(125)}.pdf`],
  [`${'😀'.repeat(70)}.pdf`, `${'😀'.repeat(62)}.pdf`],
  [`a.${'ש'.repeat(150)}`, `a.${'ש'.repeat(126)}`],
])('%s is kept as %s', (name, safe) => {
  expect(safeCopyName(name)).toBe(safe);
});

// The number needs room too: 123 letters, the number and the ending make 246 + 4 + 4 = 254 bytes.
it.each([
  ['report.pdf', 'report (2).pdf'],
  ['archive', 'archive (2)'],
  ['.hidden', '.hidden (2)'],
  [`${'ש'.repeat(125)}.pdf`, `${'ש'.repeat(123)} (2).pdf`],
])('the second %s is %s', (name, second) => {
  expect(numberedName(name, 2)).toBe(second);
});
