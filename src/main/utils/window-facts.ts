import type { Window } from '../../platform/windows.ts';

/** How a window stands, for a line of the log. */
export function windowFacts(window: Window): string {
  const facts = {
    shown: window.isVisible(),
    minimized: window.isMinimized(),
    focused: window.isFocused(),
  };
  return Object.entries(facts)
    .map(([name, holds]) => `${name}=${holds ? 'yes' : 'no'}`)
    .join(' ');
}
