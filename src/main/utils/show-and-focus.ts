import type { Window } from '../../platform/windows.ts';

/** The program comes forward with its window. */
export function showAndFocus(window: Window): void {
  if (!window.isVisible() || window.isMinimized()) window.show();
  window.focus();
}

/** The person works elsewhere: it is there when they come back, and lies over nothing meanwhile. */
export function showMinimized(window: Window): void {
  window.minimize();
  window.showInactive();
}
