/*
 * Checks that a picture among right-to-left letters stays in their run, while the number after it
 * becomes a nested left-to-right part.
 */
import { expect, test } from 'vitest';
import { runOf } from '../../../programs/pages/app/paper/runs.ts';

test('a picture among Hebrew words runs with them, and takes no number along', () => {
  const number = { dir: 'ltr', parts: ['10'] };
  const run = { dir: 'rtl', parts: ['כדור 💊 ', number, ' פעם'] };
  expect(runOf('כדור 💊 10 פעם', {})).toEqual(run);
});
