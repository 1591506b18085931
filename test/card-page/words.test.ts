/*
 * Checks how waits round up, and how Arabic cards set computer names between isolation marks.
 */
import { expect, test } from 'vitest';
import { wordsIn } from '../../src/card-page/words.ts';

// 121 seconds exceed two minutes, so 3; 82,000 are about 22.8 hours, so 23.
test.each([
  [120, '120 seconds'],
  [121, '3 minutes'],
  [7200, '120 minutes'],
  [82_000, '23 hours'],
])('a wait of %d seconds is told as "%s"', (seconds, told) => {
  expect(wordsIn('en').duration(seconds)).toBe(told);
});

test.each([
  ['Windows computer', 'حاسوب Windows'],
  ['Studio', 'Studio'],
])('an Arabic card calls the computer "%s" "%s"', (name, called) => {
  expect(wordsIn('ar').t('removeComputerTitle', { name })).toContain(`\u2068${called}\u2069`);
});
