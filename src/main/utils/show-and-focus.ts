import type { Window } from '../../platform/windows.ts';

/** The program comes forward with its window. */
export function showAndFocus(window: Window): void {
  if (!window.isVisible() || window.isMinimized()) window.show();
  window.focus();
}
