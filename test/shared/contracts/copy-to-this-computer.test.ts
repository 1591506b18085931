/*
 * Tests the reading of a request to copy files to this computer. The small builders make a valid
 * request in which a row changes one thing; `readCopyToThisComputerInput` then either returns it
 * unchanged or refuses all of it with null, never a part.
 */
import { expect, test } from 'vitest';
import { readCopyToThisComputerInput } from '../../../src/shared/contracts/copy-to-this-computer.ts';

/**
 * Pads to 43 characters, so each number gives a different ticket of valid length: 7 becomes 42
 * hyphens and a 7.
 */
const ticket = (number: number) => String(number).padStart(43, '-');
/**
 * `changed` comes last, so it can replace a member or add one that isn't allowed.
 */
const item = (changed: object = {}) => ({
  ticket: ticket(0),
  name: 'report.pdf',
  size: 10,
  folderPath: null,
  ...changed,
});
const request = (items: unknown, changed: object = {}) => ({
  items,
  suggestedName: 'Files',
  ...changed,
});
const many = (count: number) =>
  Array.from({ length: count }, (_, number) => item({ ticket: ticket(number) }));
/**
 * Takes the member out altogether. A `folderPath` of null is valid, a missing one is not.
 */
const { folderPath: _, ...withoutFolder } = item();

// These rows stand on the upper limits: 500 files, a name of 255 characters, a size of
// 17,179,869,184 bytes (16 GiB) and a folder 32 levels deep. The refusals below go one step past
// them.
test.each<[string, unknown]>([
  ['as many files as there may be', request(many(500))],
  ['the longest name', request([item({ name: 'א'.repeat(255) })])],
  [
    'a name with half a character, which the copy itself makes safe',
    request([item({ name: 'a\ud800' })]),
  ],
  ['an empty file', request([item({ size: 0 })])],
  ['the largest file', request([item({ size: 17_179_869_184 })])],
  ['the deepest folder', request([item({ folderPath: Array(32).fill('a').join('/') })])],
])('%s is taken as it is', (_, raw) => {
  expect(readCopyToThisComputerInput(raw)).toEqual(raw);
});

// `new Array(2)` has an acceptable length but no elements, so a check that skips holes would let
// it pass. The ticket rows try 42 and 44 characters, then 43 with a `+` or `=`. A folder that is
// empty text is refused although null is taken.
test.each<[string, unknown]>([
  ['nothing', null],
  ['no files', request([])],
  ['a file too many', request(many(501))],
  ['a list with holes', request(new Array(2))],
  ['a further member', request(many(1), { folder: '/' })],
  ['a file with a further member', request([item({ path: '/' })])],
  ['a file without its folder', request([withoutFolder])],
  ['one ticket twice', request([item(), item({ name: 'other' })])],
  ['a title that is a path', request(many(1), { suggestedName: 'a/b' })],
  ...[ticket(0).slice(1), `${ticket(0)}-`, `${ticket(0).slice(1)}+`, `${ticket(0).slice(1)}=`].map(
    (ticket): [string, unknown] => [`the ticket ${ticket}`, request([item({ ticket })])],
  ),
  ...['', ' a', 'a ', '\u00a0a', '.', '..', 'a/b', 'a\\b', 'a\u200fb', 'a\nb', 'a'.repeat(256)].map(
    (name): [string, unknown] => [`the name ${JSON.stringify(name)}`, request([item({ name })])],
  ),
  ...[
    '',
    'a//b',
    '/a',
    'a/',
    'a/../b',
    Array(33).fill('a').join('/'),
    `${'a'.repeat(200)}/`.repeat(6),
  ].map((folderPath): [string, unknown] => [
    `the folder ${folderPath}`,
    request([item({ folderPath })]),
  ]),
  ...[17_179_869_185, -1, 1.5, '1'].map((size): [string, unknown] => [
    `the size ${JSON.stringify(size)}`,
    request([item({ size })]),
  ]),
])('%s refuses the whole request', (_, raw) => {
  expect(readCopyToThisComputerInput(raw)).toBeNull();
});
