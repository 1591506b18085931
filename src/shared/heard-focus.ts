import { systemClock } from './timers.ts';

const MOVES = ['blur', 'focus', 'focusin', 'focusout'] as const;
/** By then the engine has told all of a move, and they have heard it. */
const TOLD_MS = 250;

/** Mends what the engine tells screen readers of the focus, so that they say where it is. */
export function letFocusBeHeard(): void {
  /** What had the keyboard at the last key. Whoever works by the mouse would see a ring where none was. */
  let typedIn: Element | null = null;
  let isSaidAgain = false;
  const hear = <Kind extends keyof WindowEventMap>(
    kind: Kind,
    listen: (event: WindowEventMap[Kind]) => void,
  ) => addEventListener(kind, listen, { capture: true });

  hear('keydown', () => {
    typedIn = document.activeElement;
  });
  hear('mousedown', () => {
    typedIn = null;
  });
  // For the page itself nothing has moved.
  for (const move of MOVES) hear(move, event => isSaidAgain && event.stopImmediatePropagation());
  hear('focus', ({ target }) => {
    // A page that gets the keyboard, also back at its own end, is named in place of what has it there.
    // From a list that is gone they find no way to what comes next.
    const isMissed = target === window || (!typedIn?.isConnected && typedIn?.closest('li'));
    if (typedIn && isMissed) systemClock.after(TOLD_MS, sayAgain);
    // The place of the caret is told before its field, at which they say nothing.
    if (target instanceof HTMLElement && target.matches('input, textarea')) beNew(target);
  });

  function sayAgain() {
    const { activeElement } = document;
    if (!(activeElement instanceof HTMLElement) || activeElement === document.body) return;
    // What is pressed would not hear how its key is let go.
    if (activeElement.matches(':active')) {
      systemClock.after(TOLD_MS, sayAgain);
      return;
    }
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
