/*
 * Checks which browser action a key press stands for, and which actions a page may answer itself.
 * Each row names only what differs from a plain key press; the test spreads it over `NONE` before
 * asking `browserActOf`.
 */
import { expect, test } from 'vitest';
import { browserActOf, isAlwaysBrowsers } from '../../src/shared/browser-keys.ts';

const NONE = { control: false, alt: false, shift: false, meta: false, composing: false };
const CTRL = { control: true };
const SHIFT = { shift: true };
const ALT = { alt: true };

// Letters go by the place of the key, not by the character it types: an apostrophe on KeyW closes
// the tab, while the same character on Quote gives null. Modifiers must match as a whole, so
// Ctrl+F finds but Ctrl+Alt+F and Ctrl+Shift+F do nothing.
test.each([
  [{ key: 'f', code: 'KeyF', ...CTRL }, 'find'],
  [{ key: 'כ', code: 'KeyF', ...CTRL }, 'find'],
  [{ key: "'", code: 'KeyW', ...CTRL }, 'close-tab'],
  [{ key: "'", code: 'Quote', ...CTRL }, null],
  [{ key: 'f', code: 'KeyF', meta: true }, 'find'],
  [{ key: 'f', code: 'KeyF' }, null],
  [{ key: 'f', code: 'KeyF', ...CTRL, ...ALT }, null],
  [{ key: 'F', code: 'KeyF', ...CTRL, ...SHIFT }, null],
  [{ key: 'R', code: 'KeyR', ...CTRL, ...SHIFT }, 'reload-fresh'],
  [{ key: 'F5', code: 'F5' }, 'reload'],
  [{ key: 'ג', code: 'KeyD', ...ALT }, 'address'],
  [{ key: 'ArrowLeft', code: 'ArrowLeft', ...ALT }, 'back'],
  [{ key: 'ArrowLeft', code: 'ArrowLeft', ...CTRL }, null],
  [{ key: '+', code: 'Equal', ...CTRL, ...SHIFT }, 'larger'],
  [{ key: 'Tab', code: 'Tab', ...CTRL, ...SHIFT }, 'previous-tab'],
  [{ key: 'c', code: 'KeyC', ...CTRL }, null],
])('%o', (press, act) => {
  // `press` is spread last so that its modifiers replace the false ones of `NONE`.
  expect(browserActOf({ ...NONE, ...press })).toBe(act);
});

test('a page may answer a search, but not the way to another tab', () => {
  expect([isAlwaysBrowsers('find'), isAlwaysBrowsers('close-tab')]).toEqual([false, true]);
});
