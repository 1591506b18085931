/*
 * Plays typing into a field and checks which steps undo and redo take. The helper reports each
 * text to typedChanges along with the one before it, then applies the changes that come back to
 * its own copy. Undo, redo, type and become all work on that one text, so the order in which a
 * test calls them matters. Pauses are steps of a manual clock.
 */
import { expect, it } from 'vitest';
import { type Change, typedChanges } from '../../../programs/pages/app/typing/typed-changes.ts';
import { manualClock } from '../../support/manual-clock.ts';

/** A field in which each text comes after the other; a number is a pause. */
async function typing(...texts: readonly (string | number)[]) {
  const clock = manualClock();
  const changes = typedChanges(clock);
  let text = '';
  for (const next of texts) {
    if (typeof next === 'number') await clock.advance(next);
    else {
      // A text that grows by more than five characters at once counts as pasted: "a" to "a pasted
      // text" goes from 1 to 13. "4471#" into an empty field adds exactly five and still counts as
      // typed.
      changes.typed(text, next, { isWhole: next.length > text.length + 5 });
      text = next;
    }
  }
  const make = (change: Change | null) => {
    if (change === null) return null;
    const { at, removed, inserted } = change;
    // Makes sure that the change fits the present text before it is applied, so a wrong place
    // fails here and not as a garbled result.
    expect(text.slice(at, at + removed.length)).toBe(removed);
    text = text.slice(0, at) + inserted + text.slice(at + removed.length);
    return text;
  };
  return {
    undo: () => make(changes.undo(text)),
    redo: () => make(changes.redo(text)),
    become(other: string) {
      // Changes the text without reporting it, as another window would.
      text = other;
    },
    type(next: string) {
      changes.typed(text, next);
      text = next;
    },
  };
}

// The last column lists the text after each undo in turn, and null means that nothing is left to
// take back. In the first row the pause parts "ab" from " c", so the undos give "ab", then the
// empty text, then null.
it.each<[string, readonly (string | number)[], readonly (string | null)[]]>([
  ['words with a pause between them', ['a', 'ab', 1000, 'ab ', 'ab c'], ['ab', '', null]],
  ['a slip that was mended at once', ['a', 'ax', 'a', 'ab'], ['']],
  ['a line at a time', ['a', 'a\n', 'a\nb'], ['a\n', '']],
  ['a paste by itself', ['a', 'a pasted text', 'a pasted text!'], ['a pasted text', 'a', '']],
  ['letters deleted backwards', ['abc', 1000, 'ab', 'a'], ['abc']],
  ['a place far from the last', ['abcd', 1000, 'abcde', 'xabcde'], ['abcde', 'abcd']],
])('takes back %s', async (_, texts, expected) => {
  const { undo } = await typing(...texts);
  expect(expected.map(undo)).toEqual(expected);
});

it('does again what was taken back, until something else is typed', async () => {
  const { undo, redo, type } = await typing('a', 1000, 'ab');
  expect([undo(), undo(), redo(), redo(), redo()]).toEqual(['a', '', 'a', 'ab', null]);
  undo();
  type('ac');
  // Typing "ac" ends the redo, but the "ab" that was taken back is not lost: the undos lead
  // through "a", "ab" and "a" to the empty text.
  expect([redo(), undo(), undo(), undo(), undo()]).toEqual([null, 'a', 'ab', 'a', '']);
});

it('brings back by one undo more what was taken back too far', async () => {
  const lines = 'a line with so many words that nobody types them anew with pleasure\n';
  const { undo, type } = await typing('a', 1000, `a${lines}`, 1000, `a${lines}b`);
  expect([undo(), undo()]).toEqual([`a${lines}`, 'a']);
  type('a,');
  // One undo restores both steps that were taken back, the pasted line and the "b" after it; the
  // next ones take them singly again.
  expect([undo(), undo(), undo(), undo()]).toEqual(['a', `a${lines}b`, `a${lines}`, 'a']);

  const short = await typing('4471#');
  short.undo();
  short.type('x');
  expect([short.undo(), short.undo()]).toEqual(['', '4471#']);
});

it('leaves alone a text that somebody else has changed since', async () => {
  const { undo, become, type } = await typing('a', 1000, 'ab');
  become('from another window');
  // The text is no longer the one that the last change left behind, so there is nothing that could
  // be taken back without harm to it.
  expect(undo()).toBeNull();
  type('from another window!');
  expect([undo(), undo()]).toEqual(['from another window', null]);
});

it('tells by the caret where a line came or went between others that begin alike', () => {
  const changes = typedChanges(manualClock());
  const [before, after] = ['a b\n', 'a c\na b\n'];
  // Comparing the texts alone would find "a " in common at the start and take "c\na " for the
  // inserted part. The caret at 4, just behind the first line, shows that "a c\n" came in at 0.
  changes.typed(before, after, { isWhole: true, caret: 4 });
  expect(changes.undo(after)).toEqual({ at: 0, removed: 'a c\n', inserted: '' });
  expect(changes.redo(before)).toEqual({ at: 0, removed: '', inserted: 'a c\n' });
  changes.typed(after, before, { isWhole: true, caret: 0 });
  expect(changes.undo(before)).toEqual({ at: 0, removed: '', inserted: 'a c\n' });
});
