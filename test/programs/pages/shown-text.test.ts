/*
 * Checks how the bytes of a file become text that can be shown: which encoding is recognised, when
 * the answer is null because there is no plain text to show, and how overlong lines are broken.
 */
import { expect, test } from 'vitest';
import { shownText } from '../../../programs/pages/app/files/shown-text.ts';

const utf8 = (text: string) => new TextEncoder().encode(text);

// Each of the four Hebrew letters takes two bytes in UTF-8, so 7 of the 8 bytes leave half a
// letter, which is dropped without a replacement sign.
test.each([
  ['UTF-8', utf8('שלום, a letter'), 'שלום, a letter'],
  ['UTF-8 whose last letter is cut off', utf8('שלום').subarray(0, 7), 'שלו'],
  ['UTF-8 with a mark before it', utf8('\ufeffשלום'), 'שלום'],
  ['UTF-16', Uint8Array.of(0xff, 0xfe, 0xe9, 0x05, 0x41, 0x00), 'שA'],
  ['letters of one byte', Uint8Array.of(0xf9, 0xec, 0xe5, 0xed), 'שלום'],
  ['nothing', new Uint8Array(), ''],
  ['an old letter', utf8("{\\rtf1\\ansi \\'f9}"), null],
  ['no text', Uint8Array.of(0x50, 0x4b, 0x03, 0x04, 0x00, 0x00), null],
])('%s is read', (_, bytes, text) => {
  expect(shownText(bytes, 'he')).toBe(text);
});

// The language is that of the reader, not of the file: Hebrew bytes must come out Hebrew for a
// reader of Arabic, and the other way round.
test.each([
  ['ar', 'שלום', [249, 236, 229, 237]],
  ['he', 'ميزانية العامة', [227, 237, 210, 199, 228, 237, 201, 32, 199, 225, 218, 199, 227, 201]],
  ['en', 'Größe, créée', [71, 114, 246, 223, 101, 44, 32, 99, 114, 233, 233, 101]],
] as const)(
  'whoever reads %s finds %s in an old file as it was written',
  (language, text, bytes) => {
    expect(shownText(Uint8Array.from(bytes), language)).toBe(text);
  },
);

test('a line that the engine would lay out for a minute becomes several', () => {
  const text = `${'😀'.repeat(12_000)}\nshort`;
  const shown = shownText(utf8(text), 'he') ?? '';
  expect(shown.replaceAll('\n', '')).toBe(text.replaceAll('\n', ''));
  // Spreading counts whole characters, where length would count each picture as two. 12,000
  // pictures make lines of 5,000, 5,000 and 2,000.
  expect(shown.split('\n').map(line => [...line].length)).toEqual([5_000, 5_000, 2_000, 5]);
});

// This takes a minute if the search for long lines starts again at each character.
test('reads a text of 8 MB within 10 seconds if its lines are almost too long', {
  timeout: 10_000,
}, () => {
  const text = `${'x'.repeat(4_999)}\n`.repeat(1_600);
  // Compared outside of expect, so that a failure does not print two texts of 8 MB.
  expect(shownText(utf8(text), 'en') === text).toBe(true);
});
