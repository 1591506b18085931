import { systemClock } from './timers.ts';

const MOVES = ['blur', 'focus', 'focusin', 'focusout'] as const;
/** By then the engine has told all that it has to tell of a page that gets the keyboard. */
const TOLD_MS = 50;

/** Mends what the engine tells screen readers of the focus, so that they say where it is. */
export function letFocusBeHeard(): void {
  let isByKeyboard = false;
  let isSaidAgain = false;
  const hear = <Kind extends keyof WindowEventMap>(
    kind: Kind,
    listen: (event: WindowEventMap[Kind]) => void,
  ) => addEventListener(kind, listen, { capture: true });

  hear('keydown', () => {
    isByKeyboard = true;
  });
  hear('mousedown', () => {
    isByKeyboard = false;
  });
  // For the page itself nothing has moved.
  for (const move of MOVES) hear(move, event => isSaidAgain && event.stopImmediatePropagation());
  hear('focus', ({ target }) => {
    // Whoever works by the mouse would see a ring where there was none.
    if (target === window && isByKeyboard) systemClock.after(TOLD_MS, sayAgain);
    if (target instanceof HTMLElement && target.matches('input, textarea')) beNew(target);
  });

  /** A page that gets the keyboard, also back at its own end, is named in place of what has it there. */
  function sayAgain() {
    const { activeElement } = document;
    if (!(activeElement instanceof HTMLElement) || activeElement === document.body) return;
    isSaidAgain = true;
    activeElement.blur();
    activeElement.focus({ preventScroll: true });
    isSaidAgain = false;
  }
}

/**
 * The place of the caret is told before its field, at which they say nothing. What changes its role is
 * new to them, with its caret.
 */
function beNew(field: HTMLElement) {
  field.setAttribute('role', 'searchbox');
  field.removeAttribute('role');
}
