/*
 * Checks the text tables as a whole, so that a new or changed text is covered without a test of
 * its own. The languages of a row must agree in placeholders and names, keys must be unique and in
 * use, and every error sentence must come from a table. Some tests read the source folders
 * directly, so moving those folders means changing the paths here.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import {
  CODE_SENTENCES,
  SIGN_IN_LIMIT_SENTENCES,
} from '../../../src/shared/texts/code-sentences.ts';
import { PAGE_TEXTS } from '../../../src/shared/texts/page-texts.ts';
import { S } from '../../../src/shared/texts/sentences.ts';
import { START_STEP_TEXT, STEP_TEXT } from '../../../src/shared/texts/step-texts.ts';
import type { TextRecord } from '../../../src/shared/texts/text-record.ts';
import { UI } from '../../../src/shared/texts/window-texts.ts';

const TABLES: Readonly<Record<string, Readonly<Record<string, TextRecord>>>> = {
  UI,
  PAGE_TEXTS,
  S,
  STEP_TEXT,
  START_STEP_TEXT,
};

/** What every language has in common: placeholders, names, and the sign that something follows. */
const common = (text: string) =>
  [...new Set(text.match(/\{\w+\}|Kelvora|Vimra|Sagemoor|Brellwick|…$/g))].sort().join();
/** What could change how the text is read: line ends, marks of direction, and white space around it. */
const NOT_PLAIN = /[\n\t\u200e\u200f\u202a-\u202e\u2066-\u2069<>]|^\s|\s$/;

/** They name Vimra in one language only, or in its own letters. */
const NAMED_OTHERWISE = ['wordCloseDetail', 'wordOpenTitle', 'wordOpenMessage'];

it.each(Object.entries(TABLES))('says the same in every language in %s', (_, table) => {
  // Collects the keys instead of stopping at the first, so a failure names every faulty row.
  // `common` sorts and removes repeats: a translation may change the order of placeholders, but
  // one that lacks a `{size}` found in the English text is reported.
  const faulty = Object.entries(table).filter(([key, texts]) =>
    Object.values(texts).some(
      text =>
        text === '' ||
        NOT_PLAIN.test(text) ||
        (common(text) !== common(texts.en) && !NAMED_OTHERWISE.includes(key)),
    ),
  );
  expect(faulty).toEqual([]);
});

// Tables merged by spreading keep only the later of two equal keys, and the earlier text would
// vanish without an error.
it.each(['page', 'window'])('gives no name to two texts of the %s', async part => {
  const folder = new URL(`../../../src/shared/texts/${part}/`, import.meta.url);
  const files = await Promise.all(readdirSync(folder).map(name => import(`${folder}${name}`)));
  // Goes from each module to its exported objects and from those to their keys.
  const names = files.flatMap(file => Object.values<object>(file).flatMap(Object.keys));
  // `indexOf` finds the first place of a name, so any later occurrence differs from it and is
  // kept.
  expect(names.filter((name, place) => names.indexOf(name) !== place)).toEqual([]);
});

it('keeps no text of the page that nothing there shows', () => {
  const folder = new URL('../../../programs/pages/', import.meta.url);
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' });
  // The settings lie outside the folder of the pages but count as a user of the texts as well.
  const code = [...files, '../../src/shared/settings.ts']
    .filter(name => /\.tsx?$/.test(name))
    .map(name => readFileSync(new URL(name, folder), 'utf8'))
    .join('\n');
  // Any whole word in the code counts as a use. A key must therefore be written out somewhere; one
  // put together at run time would be reported as unused.
  const shown = new Set(code.match(/\w+/g));
  expect(Object.keys(PAGE_TEXTS).filter(name => !shown.has(name))).toEqual([]);
});

it('names every sentence by a row of the tables', () => {
  // The set compares by identity: a sentence has to be the very object from a table, and a copy
  // with equal wording fails. This keeps the wording in one place, where the checks above reach
  // it.
  const rows = new Set<TextRecord>([...Object.values(S), ...Object.values(UI)]);
  const sentences = { ...CODE_SENTENCES, ...SIGN_IN_LIMIT_SENTENCES };
  for (const [code, sentence] of Object.entries(sentences)) {
    expect(rows.has(sentence), code).toBe(true);
  }
});

it('writes Hebrew in Hebrew letters and Arabic in Arabic ones', () => {
  // One letter of the right script is enough, so a sentence may still contain Latin names or
  // units.
  const latinOnly = Object.entries({ ...UI, ...PAGE_TEXTS, ...S }).filter(
    ([, { he, ar }]) => !/[א-ת]/.test(he) || !/[ء-ي]/.test(ar),
  );
  // The only keys that may do without Hebrew or Arabic letters. A new text of that kind has to be
  // added here, in sorted order.
  expect(latinOnly.map(([key]) => key).sort()).toEqual([
    'editionName',
    'platformMac',
    'platformWindows',
    'productName',
    'sizeGigabytes',
    'sizeMegabytes',
    'wayApple',
    'wayGoogle',
    'wayMicrosoft',
  ]);
});
