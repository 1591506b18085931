/*
 * Checks text search in Hebrew, Arabic and Latin script, where marks, letter variants, punctuation
 * and the writing of numbers may differ between the words and the text. The first test asks only
 * for yes or no, the second for order and cut-off.
 */
import { expect, it } from 'vitest';
import { bestOf, finds } from '../../../programs/shared/find-text.ts';

it.each<[string, string, boolean]>([
  ['Milk bread', 'Buy bread, and milk.', true],
  ['milk tea', 'Buy bread, and milk.', false],
  ['שלום', 'שָׁלוֹם עולם', true],
  ['cafe', 'Le Café', true],
  ['חשבונ', 'חשבון המים', true],
  ['צה"ל', 'גלי צה״ל', true],
  ['דוח', 'דו"ח שנתי.pdf', true],
  ['2 - חשמל', 'קבלה 2 – חשמל', true],
  ['محمد', 'مُحَمَّد', true],
  ['اكل', 'أكل وآداب', true],
  ['اداب', 'أكل وآداب', true],
  ['مدرسه', 'المدرسة الأولى', true],
  ['الكنافة', 'كنافة نابلسية', true],
  ['الكنافة', 'قهوة وكنافة', true],
  ['الله', 'له بيت', false],
  ['الوان', 'العنوان: حيفا', false],
  ['٢٠٢٧', 'فاتورة 2027.pdf', true],
  ['036123456', 'Dr. Cohen: 03-6123456', true],
  ['972543210987', 'نادية +972 (54) 321 0987', true],
  ['5400', 'שכר דירה 5,400 ש"ח', true],
  ['5,400', 'שכר דירה 5400 ש"ח', true],
  ['1250.50', 'فاتورة الماء ١٬٢٥٠٫٥٠ شيكل', true],
  ['15/12/2026', 'ביקור 15.12.2026', true],
  ['15.12', 'زيارة 15-12-2026', true],
  ['60x120', 'طاولة 60 × 120 × 75 سم', true],
  ['60 120', 'طاولة 60×120', true],
  ['  ', 'anything', false],
])('looks for "%s" in "%s"', (words, text, isFound) => {
  expect(finds(words)(text)).toBe(isFound);
});

it('finds what is called so before all that only has the words too', () => {
  const best = ['קבלה 2 – חשמל', 'קבלה 25', 'סריקה של קבלה 2', 'סריקה של קבלה 25'];
  // 34 names, of which 20 come back, so more is true. They are handed over reversed, with the best
  // last, so the order cannot come from the input. The spread makes a copy, and best itself stays
  // unreversed.
  const names = [...best, ...Array(30).fill('מקבלה 12')];
  const { found, more } = bestOf(
    'קבלה 2',
    names.reverse().map(text => ({ text })),
  );
  expect(found.slice(0, 4).map(({ text }) => text)).toEqual(best);
  expect([found.length, more]).toEqual([20, true]);
});
