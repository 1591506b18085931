/*
 * Checks where a text is cut when a part may hold 20, and that no character is lost on the way.
 */
import { expect, it } from 'vitest';
import { noteParts } from '../../../programs/backend/files/note-parts.ts';

// The first part of the paragraph is 16 + 4 = 20 long and still fits. Without a good place to cut,
// the parts are 19 long.
it.each<[string, string, readonly string[]]>([
  ['a short text', 'as it is', ['as it is']],
  ['a paragraph', `${'a '.repeat(8)}b.\n\nc d`, [`${'a '.repeat(8)}b.\n\n`, 'c d']],
  ['a line', `${'a '.repeat(6)}\nb c d e f`, [`${'a '.repeat(6)}\n`, 'b c d e f']],
  ['a sentence', 'אחת שתיים שלוש. ארבע חמש', ['אחת שתיים שלוש. ', 'ארבע חמש']],
  ['a word', 'one two three four five', ['one two three four ', 'five']],
  ['a letter of several signs', `${'x'.repeat(19)}👩‍🚀y`, ['x'.repeat(19), '👩‍🚀y']],
  ['no end at all', 'x'.repeat(45), ['x'.repeat(19), 'x'.repeat(19), 'x'.repeat(7)]],
])('cuts a long text after %s', (_, text, parts) => {
  expect(noteParts(text, 20)).toEqual(parts);
});
