/*
 * Checks how text is made fit for display: white space shrinks to single spaces, and marks that
 * turn or hide text go, while joiners and whole flags stay.
 */
import { expect, test } from 'vitest';
import { sanitizeDisplayText } from '../../../../src/main/radio/formats/display-text.ts';

/**
 * A tag character is the ASCII code plus 0xe0000. Such a flag is a black flag, its tags and the
 * closing U+E007F.
 */
const tags = (text: string) =>
  [...text].map(letter => String.fromCodePoint(0xe0000 + letter.charCodeAt(0))).join('');
const SCOTLAND = `🏴${tags('gbsct')}\u{e007f}`;

test.each([
  ['one line', ' a\t\r\nb\u00a0\u2003c\u0085 ', 'a b c'],
  ['no turned text', '\u202efdp.exe\u202c \u2066a\u2069\u200f', 'fdp.exe a'],
  ['invisible marks', 'a\u00adb\u200bc\u2060d\ufeffe', 'abcde'],
  ['joiners', 'می\u200cخواهم 👩\u200d🚀', 'می\u200cخواهم 👩\u200d🚀'],
  ['halves of characters', 'a\ud83db\udc00c😀', 'abc😀'],
  ['a whole flag', `${SCOTLAND}!`, `${SCOTLAND}!`],
  ['loose tags', `a${tags('hidden')} 🏴${tags('gbsct')}`, 'a 🏴'],
  ['a name too long for a flag', `🏴${tags('gbabcde')}\u{e007f}`, '🏴'],
])('%s', (_, raw, shown) => {
  expect(sanitizeDisplayText(raw, 100)).toBe(shown);
});

test('cuts between characters, and leaves nothing of a flag that it cuts', () => {
  expect(sanitizeDisplayText('😀'.repeat(5), 4)).toBe('😀'.repeat(4));
  expect(sanitizeDisplayText('abc def', 4)).toBe('abc');
  // The limit counts code points. The flag takes seven, the 5th to the 11th, so 8 cuts it and its
  // loose tags go.
  expect(sanitizeDisplayText(`abcd${SCOTLAND}`, 8)).toBe('abcd🏴');
  expect(sanitizeDisplayText(`${' '.repeat(400)}a`, 100)).toBe('');
});
