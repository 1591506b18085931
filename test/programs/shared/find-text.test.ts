import { expect, it } from 'vitest';
import { finds } from '../../../programs/shared/find-text.ts';

it.each<[string, string, boolean]>([
  ['Milk bread', 'Buy bread, and milk.', true],
  ['milk tea', 'Buy bread, and milk.', false],
  ['שלום', 'שָׁלוֹם עולם', true],
  ['cafe', 'Le Café', true],
  ['חשבונ', 'חשבון המים', true],
  ['צה"ל', 'גלי צה״ל', true],
  ['محمد', 'مُحَمَّد', true],
  ['اكل', 'أكل وآداب', true],
  ['اداب', 'أكل وآداب', true],
  ['مدرسه', 'المدرسة الأولى', true],
  ['  ', 'anything', false],
])('looks for "%s" in "%s"', (words, text, isFound) => {
  expect(finds(words)(text)).toBe(isFound);
});
