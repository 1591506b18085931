import { expect, test } from 'vitest';
import { focusView } from '../../../../programs/pages/app/browser/page/focus-view.ts';

test.each([
  ['gets the keyboard after a click that changes nothing', 7, true, true],
  ['leaves the keyboard to a field that the user has clicked meanwhile', 8, false, false],
])('a view %s', async (_, newerInput, isStillWanted, expected) => {
  let isAsked = false;
  let hasKeyboard = false;
  /** Refuses at first, as the window host does after a click of which the page doesn't know yet. */
  const focus = async (_id: string, _isPressed?: boolean, lastInput?: number) => {
    isAsked = true;
    hasKeyboard = lastInput === newerInput;
    return { success: true, ...(!hasKeyboard && { newerInput }) } as const;
  };
  const isWanted = () => !isAsked || isStillWanted;
  await focusView({ focus }, 'a', { isPressed: false, isWanted });
  expect([isAsked, hasKeyboard]).toEqual([true, expected]);
});
