/*
 * Tests the stored list of watched copies: writing and reading it back, refusing a damaged one as
 * a whole, and finding a listed copy in its folder by the digest of its name. An absent list reads
 * as empty, while one that cannot be accepted reads as null, and callers must keep the two apart.
 */
import { mkdir, readdir, readFile, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import {
  findListedCopyName,
  parseWatchList,
  readWatchList,
  WATCH_LIST_FILE,
  watchListText,
  writeWatchList,
} from '../../../../src/main/local/office/watch-list.ts';
import { sha256Hex } from '../../../../src/shared/sha256.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

const LETTERS = 'abcdefghijklmnopqrstuvwxyz234567';
/**
 * The last two letters of the folder write the index in base 32, so index 33 gives aaaaaabb.
 * Folders and ids stay distinct for the counts used here.
 */
const entry = (index: number) => ({
  copyId: `00000000-0000-4000-8000-${String(index).padStart(12, '0')}`,
  folder: `aaaaaa${LETTERS[index >> 5]}${LETTERS[index & 31]}`,
  nameSha256: sha256Hex(`Plan ${index}.docx`),
});
const many = (count: number) => Array.from({ length: count }, (_, index) => entry(index));

test('comes back as it was written, no more than can be watched, and names no document', async () => {
  const folder = await temporaryFolder();
  // A half-written temporary file left by an interrupted write: reading ignores its content and
  // removes it.
  await writeFile(join(folder, `.${WATCH_LIST_FILE}.0123456789abcdef.tmp`), '{"format":');
  expect(await readWatchList(folder)).toEqual([]);
  expect(await readdir(folder)).toEqual([]);
  // One entry too many is dropped from the end, and the write still succeeds. Parsing is stricter
  // and refuses a text with 101 entries.
  await writeWatchList(folder, many(101));
  expect(await readWatchList(folder)).toEqual(many(100));
  expect(await readFile(join(folder, WATCH_LIST_FILE), 'utf8')).not.toContain('Plan');
});

test('believes a list whole or not at all', async () => {
  const [first, second] = [entry(1), entry(2)];
  const list = (...copies: readonly object[]) =>
    JSON.stringify({ format: 'kelvora-local-working-copies/1', copies });
  expect(parseWatchList(list(first, second))).toEqual([first, second]);
  // Each text spoils one thing in an otherwise valid list, so the refusal can be put down to that
  // alone. The digit 1, for example, is not among the letters of a folder name.
  const refused = {
    'a further member': list(first, { ...second, name: 'Plan 2.docx' }),
    'a digest in capitals': list({ ...first, nameSha256: first.nameSha256.toUpperCase() }),
    'a folder outside the alphabet': list({ ...first, folder: 'aaaaaaa1' }),
    'one copy twice': list(first, { ...second, copyId: first.copyId }),
    'one folder twice': list(first, { ...second, folder: first.folder }),
    'too many': list(...many(101)),
    'another format': list(first).replace('/1', '/2'),
    'a torn text': list(first).slice(0, -1),
  };
  for (const [what, text] of Object.entries(refused)) expect(parseWatchList(text), what).toBeNull();

  const folder = await temporaryFolder();
  // Trailing spaces are valid in JSON, so the text would still parse. What refuses it is its
  // length, one character past 65,536.
  await writeFile(join(folder, WATCH_LIST_FILE), watchListText([first]).padEnd(65_537));
  expect(await readWatchList(folder)).toBeNull();
  const taken = await temporaryFolder();
  await mkdir(join(taken, WATCH_LIST_FILE));
  expect(await readWatchList(taken)).toBeNull();
});

test('finds a copy again by its name alone, and only a file that nobody slipped in', async () => {
  const folder = await temporaryFolder();
  const listed = { nameSha256: sha256Hex('Plan.docx') };
  // The link has exactly the listed name, so it can only be refused for being a link.
  await symlink('/etc/passwd', join(folder, 'Plan.docx'));
  expect(await findListedCopyName(folder, listed)).toBeNull();
  const other = await temporaryFolder();
  await writeFile(join(other, 'Plan.docx'), '');
  await writeFile(join(other, '~$Plan.docx'), '');
  expect(await findListedCopyName(other, listed)).toBe('Plan.docx');
  await writeFile(join(other, 'Plan.doc'), '');
  expect(await findListedCopyName(other, { nameSha256: sha256Hex('Plan.doc') })).toBeNull();
  // With the three files already there this makes 257 entries. The listed copy is still among
  // them, but it is no longer returned.
  await Promise.all(many(254).map(({ folder: name }) => writeFile(join(other, name), '')));
  expect(await findListedCopyName(other, listed), 'in an overfull folder').toBeNull();
  expect(await findListedCopyName(join(other, 'gone'), listed)).toBeNull();
});
