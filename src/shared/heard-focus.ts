import { systemClock } from './timers.ts';

const MOVES = ['blur', 'focus', 'focusin', 'focusout'] as const;
/** By then the engine has told all that it has to tell of a move. */
const TOLD_MS = 50;

/** Mends what the engine tells screen readers of the focus, so that they say where it is. */
export function letFocusBeHeard(): void {
  let isByKeyboard = false;
  let isSaidAgain = false;
  let last: Element | null = null;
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
    // A page that gets the keyboard, also back at its own end, is named in place of what has it there.
    // From a list that is gone they find no way to what comes next.
    const isMissed = target === window || (!last?.isConnected && last?.closest('li'));
    // Whoever works by the mouse would see a ring where there was none.
    if (isMissed && isByKeyboard) systemClock.after(TOLD_MS, sayAgain);
    if (!(target instanceof HTMLElement)) return;
    last = target;
    // The place of the caret is told before its field, at which they say nothing.
    if (target.matches('input, textarea')) beNew(target);
  });

  function sayAgain() {
    const { activeElement } = document;
    if (!(activeElement instanceof HTMLElement) || activeElement === document.body) return;
    isSaidAgain = true;
    activeElement.blur();
    beNew(activeElement);
    activeElement.focus({ preventScroll: true });
    isSaidAgain = false;
  }
}

/** What changes its role is new to them, with all that belongs to it. */
function beNew(element: HTMLElement) {
  const role = element.getAttribute('role');
  element.setAttribute('role', role === 'none' ? 'group' : 'none');
  if (role === null) element.removeAttribute('role');
  else element.setAttribute('role', role);
}
