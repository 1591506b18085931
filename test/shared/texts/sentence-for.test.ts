/*
 * Tests how error codes become sentences for people, and how sizes and placeholders are written
 * into them. `sentenceFor` always finds some sentence, falling back from the exact code to its
 * family and then to a general one, while `hasSentence` knows exact codes only.
 */
import { expect, it } from 'vitest';
import { hasSentence, sentenceFor } from '../../../src/shared/texts/sentence-for.ts';
import { S } from '../../../src/shared/texts/sentences.ts';
import { formatSize } from '../../../src/shared/texts/sizes.ts';
import { fill } from '../../../src/shared/texts/text-record.ts';

// The `fatal:` prefix changes the choice: a full disk has its own sentence, but with the prefix
// the part is reported as failed. Case matters, and `constructor` checks that members inherited by
// every object aren't taken for codes.
it.each([
  ['LOCAL_PIN_WRONG', S.pinWrong],
  ['fatal:LOCAL_ENGINE_SCHEMA_NEWER', S.engineNewer],
  ['fatal:LOCAL_ENGINE_NO_SPACE', S.partFatal],
  ['fatal:EACCES', S.folderRefused],
  ['fatal:anything', S.partFatal],
  ['LOCAL_ENGINE_SOMETHING_NEW', S.engineOther],
  ['ENOSPC', S.diskFull],
  ['EROFS', S.folderRefused],
  ['SQLITE_IOERR_LOCK', S.folderRefused],
  ['EMFILE', S.unknown],
  ['SQLITE_CORRUPT', S.unknown],
  ['ERR_INVALID_STATE', S.unknown],
  ['LOCAL_SOMETHING_NEW', S.unknown],
  ['local_pin_wrong', S.unknown],
  ['constructor', S.unknown],
  ['', S.unknown],
])('puts %j into words', (code, sentence) => {
  expect(sentenceFor(code, 'he')).toBe(sentence.he);
});

it('knows only whole codes', () => {
  expect(['offline', 'fatal:X', 'toString', 7].map(hasSentence)).toEqual([
    true,
    false,
    false,
    false,
  ]);
});

it('names the sizes of the volume that is short, and none it does not know', () => {
  // In units of 1024, 5,500,000,000 bytes are 5.12 GB, rounded up to 5.2; 1,234,567,890 are 1.149,
  // rounded down to 1.1; the difference is 3.97, rounded up to 4. Rounding this way never asks for
  // too little room.
  const full = { neededBytes: 5_500_000_000, availableBytes: 1_234_567_890 };
  const roomy = { neededBytes: 1, availableBytes: 2 };
  const say = (volumes: readonly (typeof full)[], unitBytes: number) =>
    sentenceFor('LOCAL_ENGINE_NO_SPACE', 'en', { space: { volumes, unitBytes } });
  expect(say([roomy, full], 1024)).toMatch(/needs 5\.2 GB .* 1\.1 GB is free .* least 4 GB /);
  // Without a volume that is short, or with a unit other than those it knows, the sentence does
  // without numbers.
  for (const plain of [say([roomy], 1024), say([full], 4096)]) {
    expect(plain).toBe(S.upgradeNoSpace.en);
  }
});

// The unit is chosen before rounding: one byte under a gigabyte is still counted in MB, so
// rounding up gives 1024 MB rather than 1 GB. Negative amounts and NaN become 0.
it.each([
  [1_073_741_824, 1024, '1 GB', '1 GB'],
  [1_073_741_825, 1024, '1.1 GB', '1 GB'],
  [1_073_741_823, 1024, '1024 MB', '1023 MB'],
  [10_950_000_000, 1000, '11 GB', '10.9 GB'],
  [1, 1000, '1 MB', '0 MB'],
  [-5, 1000, '0 MB', '0 MB'],
  [Number.NaN, 1000, '0 MB', '0 MB'],
])('rounds %d bytes of unit %d to %s and %s', (bytes, unit, up, down) => {
  expect(formatSize(bytes, 'up', unit, 'he')).toBe(up);
  expect(formatSize(bytes, 'down', unit, 'he')).toBe(down);
});

it('fills placeholders once and leaves what it has no value for', () => {
  // The inserted `{b}` is not filled again, so a value can't bring in placeholders of its own.
  // Names are case-sensitive.
  expect(fill('{a} and {a}, {b}, {A}, {}', { a: '{b}' })).toBe('{b} and {b}, {b}, {A}, {}');
});
