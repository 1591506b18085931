import { expect, it } from 'vitest';
import { finds } from '../../../programs/shared/find-text.ts';

it.each<[string, string, boolean]>([
  ['Milk bread', 'Buy bread, and milk.', true],
  ['milk tea', 'Buy bread, and milk.', false],
  ['שלום', 'שָׁלוֹם עולם', true],
  ['cafe', 'Le Café', true],
  ['محمد', 'مُحَمَّد', true],
  ['  ', 'anything', false],
])('looks for "%s" in "%s"', (words, text, isFound) => {
  expect(finds(words)(text)).toBe(isFound);
});
