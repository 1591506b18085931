import { expect, test } from 'vitest';
import { withFieldsApart } from '../../../programs/pages/app/files/table-text.tsx';

test.each([
  [
    'שם,סכום\r\n"לוי, ""דנה""",38.50\r\n',
    '[שם],\u2002[סכום]\r\n["לוי, ""דנה"""],\u2002[38.50]\r\n',
  ],
  ['שם;סכום\nדנה;1.250,50\n;"ב', '[שם];\u2002[סכום]\n[דנה];\u2002[1.250,50]\n;["ב]'],
  ['7,"a, b"', '[7],["a, b"]'],
  ['شاشة 24"\t7', '[شاشة 24"]\t[7]'],
])('the fields of %j stand apart', (table, apart) => {
  const signs = withFieldsApart(table).replaceAll('\u2068', '[').replaceAll('\u2069', ']');
  expect(signs).toBe(apart);
});
