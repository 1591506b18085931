import { together } from '../../../../../src/shared/queues.ts';
import { systemClock } from '../../../../../src/shared/timers.ts';
import { afterCover } from '../../desk/covers.ts';

/**
 * Calls `giveBack` when a menu or question has closed, and after a click that needs no keyboard, as
 * on a window's frame: both have taken the keyboard from the page in the view. Returns a function
 * that stops this.
 */
export function giveKeyboardBack(giveBack: () => void): () => void {
  function hearClick({ target }: MouseEvent) {
    const isUsed = target instanceof Element && target.closest(':focus') !== null;
    // Waits, because the click may open another app.
    if (!isUsed) systemClock.after(0, giveBack);
  }
  // In the capture phase, before a menu hands the keyboard on.
  addEventListener('click', hearClick, { capture: true });
  return together([
    () => removeEventListener('click', hearClick, { capture: true }),
    afterCover(giveBack),
  ]);
}

/**
 * Called when the user works in a view. Otherwise the last field of the workspace's page would get
 * the keyboard again with the next press around the view.
 */
export function forgetLastField(): void {
  const { activeElement: last } = document;
  if (last instanceof HTMLElement && !document.hasFocus()) last.blur();
}
