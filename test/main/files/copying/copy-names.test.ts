import { expect, it } from 'vitest';
import { numberedCopyName, safeCopyName } from '../../../../src/main/files/copying/copy-names.ts';

it.each([
  ['CON.txt', '_CON.txt'],
  ['a:b?.pdf', 'a_b_.pdf'],
  ['notes. .', 'notes'],
  ['. .', '_'],
  ['half\ud800.pdf', 'half_.pdf'],
  [`${'ש'.repeat(150)}.pdf`, `${'ש'.repeat(125)}.pdf`],
  [`${'😀'.repeat(70)}.pdf`, `${'😀'.repeat(62)}.pdf`],
])('%s is kept as %s', (name, safe) => {
  expect(safeCopyName(name)).toBe(safe);
});

it.each([
  ['report.pdf', 'report (2).pdf'],
  ['archive', 'archive (2)'],
  ['.hidden', '.hidden (2)'],
  [`${'ש'.repeat(125)}.pdf`, `${'ש'.repeat(123)} (2).pdf`],
])('the second %s is %s', (name, second) => {
  expect(numberedCopyName(name, 2)).toBe(second);
});
