import type { Window } from '../../platform/windows.ts';

/** Keeps a window above all others; on a Mac also in every desktop space and over full screen. */
export function setFloatingWindowPinned(
  window: Window,
  pinned: boolean,
  platform: NodeJS.Platform,
): void {
  window.setAlwaysOnTop(pinned);
  if (platform === 'darwin') window.setOnAllSpaces(pinned);
}
