import type { PageBridge } from '../../../../../src/shared/contracts/page-bridge/page-bridge.ts';

/**
 * Notes which element has the keyboard focus now. Returns a function that tells whether the user has
 * gone to another text field of this page since.
 */
export function watchFields(): () => boolean {
  const { activeElement: before } = document;
  return () => {
    const { activeElement: focused } = document;
    return focused !== before && focused?.matches('input, textarea') === true;
  };
}

/** Time of the user's last click or key press in this page, as the window host measures it. */
let lastInput = 0;

interface FocusOptions {
  /** True if the user's last click is to be repeated in the view. */
  readonly isPressed: boolean;
  /** Returns false as soon as the user works somewhere else. */
  readonly isWanted: () => boolean;
}

/**
 * Gives a view the keyboard focus. The window host does this a moment later, and the user may have
 * clicked into a field of this page by then. What they type there would be lost in the view. So the
 * window host refuses if there was any input of which this page didn't know, and this function asks
 * again only if the view still needs the focus.
 */
export async function focusView(
  browser: Pick<PageBridge['managedBrowser'], 'focus'>,
  id: string,
  { isPressed, isWanted }: FocusOptions,
): Promise<void> {
  while (isWanted()) {
    const answer = await browser.focus(id, isPressed, lastInput);
    if (!answer.success || answer.newerInput === undefined) return;
    lastInput = answer.newerInput;
  }
}
