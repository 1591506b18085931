import type { Bounds, Window } from '../../platform/windows.ts';
import { type Clock, systemClock } from '../../shared/timers.ts';
import type { WindowPlacement } from '../desktop-shell/window-ports.ts';
import {
  enterBorderlessFullscreen,
  exitDarwinFullscreenThen,
  isBorderlessFullscreen,
} from './fullscreen-mode.ts';
import { intersectionArea } from './rectangles.ts';

/** How the shell window fills the screen. */
export type BorderlessMode = ReturnType<typeof borderlessMode>;

export function borderlessMode(platform: NodeJS.Platform, clock: Clock = systemClock) {
  const isOn = (window: Window) => isBorderlessFullscreen(window, platform);
  return Object.freeze({
    enter: (window: Window) => enterBorderlessFullscreen(window, platform),
    isOn,
    leave(window: Window) {
      if (platform === 'darwin') exitDarwinFullscreenThen(window, () => {}, clock);
      else window.setFullScreen(false);
    },
    /** Puts the window where another stands that fills no screen. */
    place(window: Window, bounds: Bounds) {
      const lay = () => {
        if (!window.isDestroyed()) window.setBounds({ ...bounds });
      };
      if (!isOn(window)) lay();
      else if (platform === 'darwin') exitDarwinFullscreenThen(window, lay, clock);
      else {
        window.setFullScreen(false);
        clock.after(0, lay);
      }
    },
  });
}

type Place = Omit<WindowPlacement, 'zoomFactor'>;

export function placeOf(window: Window, mode: BorderlessMode): Place {
  const fullScreen = mode.isOn(window);
  return {
    bounds: window.bounds(),
    fullScreen,
    ...(window.isMaximized() && { maximized: true }),
  };
}

/** One that takes the place of a maximized window fills the screen as that did. */
export function takePlace(
  window: Window,
  mode: BorderlessMode,
  { bounds, fullScreen, maximized }: Place,
): void {
  // A lock of what was never open has no place to give.
  if (bounds === null) return;
  if (fullScreen || maximized) {
    // It fills the display that has most of it, and may have to go to another first. The smaller place
    // beneath stays its own.
    const here = window.bounds();
    if (intersectionArea(bounds, here) < (here.width * here.height) / 2) {
      if (window.isMaximized()) window.restore();
      window.setBounds({ x: bounds.x, y: bounds.y });
    }
    if (fullScreen) mode.enter(window);
    else window.maximize();
    return;
  }
  if (window.isMaximized()) window.restore();
  mode.place(window, bounds);
}
