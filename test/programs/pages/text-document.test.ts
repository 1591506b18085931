/*
 * Checks how a typed text becomes a file name and a printable document, using the same request
 * parser that the main process applies.
 */
import { expect, it } from 'vitest';
import {
  nameOf,
  sheetOptions,
  textDocument,
} from '../../../programs/pages/app/paper/text-document.ts';
import { parseHtmlToPdfRequest } from '../../../src/main/files/paper/html-to-pdf-options.ts';
import { INTERFACE_LANGUAGES } from '../../../src/shared/interface-language.ts';

// A name holds at most 60 characters and ends with a whole word: "The lease of 2027," has 18,
// eight more words make 58, and a ninth would make 63. Pictures count as one character each.
it.each([
  ['\n  Shopping list: milk\nbread', 'Shopping list milk'],
  ['\u202b../../רשימה\u202c: "a" \\ עו"ד', 'רשימה ״a״ עו״ד'],
  [`The lease of 2027, ${'word '.repeat(20)}`, `The lease of 2027,${' word'.repeat(8)}`],
  [`${'😀'.repeat(70)}`, '😀'.repeat(60)],
  ['Buy milk... or not. ', 'Buy milk... or not'],
  [' \n ', ''],
])('names the file of %j "%s"', (text, name) => {
  expect(nameOf(text)).toBe(name);
});

it('leaves a text free that is written on elsewhere', () => {
  expect(textDocument('نادي 3 (أ)', 'free')).toContain('<p dir="rtl">نادي 3 (أ)</p>');
});

it('makes of every text a document that can be printed', () => {
  const document = textDocument('<iframe src=x> & <link >');
  // Only the opening bracket and the ampersand are escaped; a closing bracket alone cannot begin a
  // tag.
  expect(document).toContain('&lt;iframe src=x> &amp; &lt;link >');
  for (const language of INTERFACE_LANGUAGES) {
    const options = sheetOptions(language, 'Dec 31');
    expect(parseHtmlToPdfRequest(document, options)).toMatchObject({ ok: true });
  }
});
