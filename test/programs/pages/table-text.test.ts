import { expect, test } from 'vitest';
import { withFieldsApart } from '../../../programs/pages/app/files/table-text.tsx';

test.each([
  ['שם,סכום\r\n"לוי, ""דנה""",38.50\r\n', '[שם],[סכום]\r\n["לוי, ""דנה"""],[38.50]\r\n'],
  ['שם;סכום\nדנה;1.250,50\n;"ב', '[שם];[סכום]\n[דנה];[1.250,50]\n;["ב]'],
  ['شاشة 24"\t7', '[شاشة 24"]\t[7]'],
])('the fields of %j stand apart', (table, apart) => {
  const signs = withFieldsApart(table).replaceAll('\u2068', '[').replaceAll('\u2069\u2002', ']');
  expect(signs).toBe(apart);
});
