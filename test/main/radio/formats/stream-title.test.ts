/*
 * Hands raw metadata bytes to parseStreamTitle and checks the title, or null where no visible text
 * is left.
 */
import { expect, test } from 'vitest';
import { parseStreamTitle } from '../../../../src/main/radio/formats/stream-title.ts';

// U+017F folds to s under Unicode case rules, so its row shows that the key ignores case for ASCII
// letters only.
test.each([
  ["StreamTitle='Sigur Rós - Hoppípolla';StreamUrl='';", 'Sigur Rós - Hoppípolla'],
  ["StreamUrl='x';sTREAMtITLE='Don't Stop';", "Don't Stop"],
  ["\ufeffStreamTitle='שיר'", 'שיר'],
  ["StreamTitle='cut off", 'cut off'],
  ["StreamTitle='ends'  ", 'ends'],
  ["StreamTitle='two\nlines';", 'two lines'],
  ["StreamTitle='';StreamUrl='x';", null],
  ["StreamTitle='\u200b\u202e ';", null],
  ["StreamUrl='x';", null],
  ["\u017ftreamTitle='x';", null],
  ["\0StreamTitle='x';", null],
  [`StreamTitle='${'a'.repeat(300)}';`, 'a'.repeat(256)],
])('%j', (text, title) => {
  // The zero bytes imitate the padding of a metadata block.
  expect(parseStreamTitle(Buffer.from(`${text}\0\0\0`))).toBe(title);
});

test('reads what older stations send', () => {
  // A lone 0xe9 is not valid UTF-8, so the bytes are read as Windows-1252, where 0x93, 0x94 and
  // 0x80 are curly quotes and the euro sign.
  const bytes = Buffer.from("StreamTitle='\x93Caf\xe9\x94 \x80 5';\0\0", 'latin1');
  expect(parseStreamTitle(bytes)).toBe('“Café” € 5');
  // Bytes behind the text do not decide how it is written.
  const utf8 = Buffer.concat([Buffer.from("StreamTitle='é';\0"), Uint8Array.of(0xff)]);
  expect(parseStreamTitle(utf8)).toBe('é');
});
