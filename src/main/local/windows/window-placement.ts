import type { Window } from '../../../platform/windows.ts';
import { safely } from '../../../shared/guarded.ts';

/** Lays one window exactly where another stands, so that they change places without a jump. */
export function takePlaceOf(window: Window, other: Window): void {
  safely(() => {
    if (other.isFullScreen() || other.isMaximized()) {
      window.setFullScreen(other.isFullScreen());
      if (other.isMaximized()) window.maximize();
      return;
    }
    if (window.isFullScreen()) window.setFullScreen(false);
    if (window.isMaximized()) window.restore();
    window.setBounds(other.bounds());
  }, undefined);
}
