/*
 * Checks the stored record of which legal documents a user accepted, and the documents that ship
 * with the program. Each test has a folder of its own, so nothing read was left by another test.
 * Most record cases start from one valid acceptance and change a single thing in it. The shipped
 * documents are compared across their languages, with English as the measure.
 */
import { createHash } from 'node:crypto';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import {
  linkAddress,
  readingOf,
  textOf,
} from '../../../../src/main/local/documents/document-reading.ts';
import {
  acceptanceOf,
  changedDocuments,
  documentsNeeded,
  documentsStore,
} from '../../../../src/main/local/documents/documents-record.ts';
import { LOCAL_LEGAL_DOCUMENTS } from '../../../../src/main/local/documents/legal-documents.ts';
import { DOCUMENT_KINDS } from '../../../../src/shared/contracts/documents-view.ts';

let folder: string;
let file: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'documents-'));
  file = join(folder, 'documents.json');
});
afterEach(() => rm(folder, { recursive: true }));

const accepted = acceptanceOf('he', new Date(0));
/**
 * `accepted` may be null by its type, as a later test makes it; the empty object only serves the
 * destructuring.
 */
const { terms, privacy } = accepted.accepted ?? {};
const withTerms = (change: object) => ({
  ...accepted,
  accepted: { terms: { ...terms, ...change }, privacy },
});

/**
 * Writes past the store's own `write`, so that records it might not produce can be read too.
 */
async function reread(record: unknown) {
  await writeFile(file, JSON.stringify(record));
  return documentsStore.read(file);
}

describe('the documents record', () => {
  test('is read back as it was written', async () => {
    const record = { ...accepted, toSend: false, sentAt: new Date(1).toISOString() };
    await documentsStore.write(file, record);
    // The exact text counts here: one blank of indentation and a line end after the last brace.
    expect(await readFile(file, 'utf8')).toBe(`${JSON.stringify(record, null, 1)}\n`);
    expect(await documentsStore.read(file)).toEqual(record);
  });

  // One bad member voids the whole record, so no doubtful acceptance counts as given. `accepted:
  // undefined` is left out by `JSON.stringify` and tests a missing member, which differs from the
  // valid `null`.
  test.each([
    ['another format', { ...accepted, format: 'vimra-local-documents/2' }],
    ['no answer on sending', { ...accepted, toSend: 'true' }],
    ['no acceptance member', { ...accepted, accepted: undefined }],
    ['half an acceptance', { ...accepted, accepted: { terms } }],
    ['no adult', withTerms({ adult: false })],
    ['no time', withTerms({ at: 'yesterday' })],
    ['a digest in upper case', withTerms({ sha256: 'A'.repeat(64) })],
    ['an unknown language', withTerms({ language: 'fr' })],
  ])('with %s counts as none', async (_, record) => {
    expect(await reread(record)).toBeNull();
  });

  // Members beside the acceptance are treated more mildly: a half `declined` or a numeric `sentAt`
  // is dropped and the rest stays. A missing file reads as no record, not as an error.
  test('keeps only what it knows in full', async () => {
    const declined = { terms: 'local-2-0', privacy: 'local-2-0' };
    expect(await reread({ ...accepted, declined, extra: 1 })).toEqual({ ...accepted, declined });
    expect(await reread({ ...accepted, declined: { terms: 'x' }, sentAt: 3 })).toEqual(accepted);
    expect(await documentsStore.read(join(folder, 'missing'))).toBeNull();
  });
});

// A new digest under the same version asks nothing. With `true` as second argument a changed
// version is passed over, but a first acceptance is still needed.
test('only versions decide what is asked again', () => {
  const older = { ...accepted, ...withTerms({ version: 'local-0-9' }) } as typeof accepted;
  const otherText = withTerms({ sha256: '0'.repeat(64) }) as typeof accepted;
  expect(documentsNeeded(null)).toBe('first');
  expect(documentsNeeded({ ...accepted, accepted: null }, true)).toBe('first');
  expect(documentsNeeded(otherText)).toBeNull();
  expect([documentsNeeded(older), documentsNeeded(older, true)]).toEqual(['changed', null]);
  expect(changedDocuments(older)).toEqual(['terms']);
});

describe('the shipped documents', () => {
  test.each(DOCUMENT_KINDS)('%s read whole in every language, with true digests', kind => {
    const { texts, version } = LOCAL_LEGAL_DOCUMENTS.documents[kind];
    const shapes = (['en', 'he', 'ar'] as const).map(language => {
      const { text } = textOf(kind, language);
      expect(text.sha256).toBe(createHash('sha256').update(text.text).digest('hex'));
      // `trimEnd` removes the final line end; otherwise the last piece would be empty and hold no
      // version.
      expect(text.text.trimEnd().split('\n').at(-1)).toContain(version);
      return readingOf(kind, language).blocks.map(block => block.kind);
    });
    expect(Object.keys(texts)).toHaveLength(3);
    // The same kinds of blocks in the same order show that no translation lost a heading, list or
    // paragraph.
    expect(shapes[1]).toEqual(shapes[0]);
    expect(shapes[2]).toEqual(shapes[0]);
  });

  test.each(['he', 'ar'] as const)('keep the day of the last line in one piece in %s', language => {
    // Without an end to the Latin letters' direction the day's number would stand beside them.
    for (const kind of DOCUMENT_KINDS) {
      // Matches a Latin word, a comma and a digit right after the blank, as in 'local-2-0, 5'. A
      // direction mark in between prevents the match.
      expect(textOf(kind, language).text.text).not.toMatch(/[a-z][\w-]*[,،] \d/);
    }
  });

  test('open no address that they do not hold', () => {
    // Even 0 finds nothing, as the English terms hold no address. Fractions and `NaN` must give
    // `null` too, not `undefined`.
    expect([0, -1, 1.5, Number.NaN].map(at => linkAddress('terms', 'en', at))).toEqual(
      Array(4).fill(null),
    );
  });
});
