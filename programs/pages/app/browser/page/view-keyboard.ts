import { together } from '../../../../../src/shared/queues.ts';
import { systemClock } from '../../../../../src/shared/timers.ts';
import { afterCover } from '../../desk/covers.ts';

/**
 * Calls `giveBack` whenever the workspace's page no longer needs the keyboard focus that it has
 * taken from a view: after a menu or question has closed, and after a click on something that can't
 * have the focus, such as a window's frame. Returns a function that stops this.
 */
export function giveKeyboardBack(giveBack: () => void): () => void {
  function hearClick({ target }: MouseEvent) {
    const isUsed = target instanceof Element && target.closest(':focus') !== null;
    // Waits until the click has been handled, because it may open another app.
    if (!isUsed) systemClock.after(0, giveBack);
  }
  // Listens in the capture phase, because a menu moves the focus when it handles the click.
  addEventListener('click', hearClick, { capture: true });
  return together([
    () => removeEventListener('click', hearClick, { capture: true }),
    afterCover(giveBack),
  ]);
}

/**
 * Takes the focus from the last field of the workspace's page. Called when the user starts to work
 * in a view. Otherwise the field would get the keyboard again as soon as the user clicks next to
 * the view.
 */
export function forgetLastField(): void {
  const { activeElement: last } = document;
  if (last instanceof HTMLElement && !document.hasFocus()) last.blur();
}
