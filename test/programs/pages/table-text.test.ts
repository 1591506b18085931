/*
 * Checks that rowsOf finds out by itself whether commas, semicolons or tabs part the fields, and
 * keeps doubled quotes, decimal commas and a lone inch mark intact.
 */
import { expect, test } from 'vitest';
import { rowsOf } from '../../../programs/pages/app/files/table-text.tsx';

test.each([
  [
    'שם,סכום\r\n"לוי, ""דנה""",38.50\r\n',
    [
      ['שם', 'סכום'],
      ['לוי, "דנה"', '38.50'],
    ],
  ],
  [
    'שם;סכום\nדנה;1.250,50\n',
    [
      ['שם', 'סכום'],
      ['דנה', '1.250,50'],
    ],
  ],
  ['شاشة 24"\t7', [['شاشة 24"', '7']]],
])('the fields of %j are found', (text, rows) => {
  expect(rowsOf(text)).toEqual(rows);
});
