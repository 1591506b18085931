/*
 * Checks that `nameToKeep` turns a given name into one that computers accept and that isn't taken
 * yet. Its results must also pass `sanitizeIpcFilename` unchanged, so that both sides agree on the
 * name.
 */
import { expect, it } from 'vitest';
import { nameToKeep } from '../../../programs/pages/app/files/name-to-keep.ts';
import { sanitizeIpcFilename } from '../../../src/shared/safe-file-name.ts';

const nameless = 'Unnamed file';

it.each([
  ['דו״ח "סופי" – 50% (ב׳) \u200f#1?.docx', 'דו״ח "סופי" – 50% (ב׳) #1?.docx'],
  [`${'ש'.repeat(300)}.docx`, `${'ש'.repeat(125)}.docx`],
  ['CON.txt', '_CON.txt'],
  ['.nul', '_nul'],
  ['.hidden', 'hidden'],
  ['a:b', 'a-b'],
  ['12：30 \\ 13:00.txt', '12-30 - 13-00.txt'],
  ['..', 'Unnamed file'],
  ['   ', 'Unnamed file'],
])('keeps %j under a name that stands on every computer', (given, name) => {
  expect(nameToKeep(given, { isTaken: () => false, nameless })).toBe(name);
  expect(sanitizeIpcFilename(name)).toEqual({ ok: true, filename: name });
});

it('tells files apart that become the same name, however long it is', () => {
  const names = new Set<string>();
  // The letter takes two bytes in UTF-8. 125 of them and `.txt` make 254 bytes, and a further one
  // would pass 255; ` (2)` takes four bytes more, so 123 letters remain.
  const long = 'ש'.repeat(300);
  for (const given of ['a:b.txt', 'a-b.txt', 'a/b.txt', `${long}1.txt`, `${long}2.txt`]) {
    // Names are taken in turn, so the order of the list decides which one gets a number.
    names.add(nameToKeep(given, { isTaken: name => names.has(name), nameless }));
  }
  const cut = (letters: number) => 'ש'.repeat(letters);
  expect([...names]).toEqual([
    ...['a-b.txt', 'a-b (2).txt', 'a-b (3).txt'],
    ...[`${cut(125)}.txt`, `${cut(123)} (2).txt`],
  ]);
  for (const name of names) expect(sanitizeIpcFilename(name).ok).toBe(true);
});
