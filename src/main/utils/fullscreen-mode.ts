import type { Window } from '../../platform/windows.ts';
import { listenerList } from '../../shared/listeners.ts';
import { once } from '../../shared/queues.ts';
import { type Clock, systemClock } from '../../shared/timers.ts';

type FullScreenWindow = Pick<
  Window,
  | 'isDestroyed'
  | 'isFullScreen'
  | 'setFullScreen'
  | 'isSimpleFullScreen'
  | 'setSimpleFullScreen'
  | 'on'
>;

/** Without the event some window managers never tell, the window has left by then. */
const LEAVING_MAX_MS = 2000;

/** The desktop tells nobody when a window enters or leaves simple full screen. */
const simpleChanges = listenerList<[window: FullScreenWindow, isFullscreen: boolean]>();
export const onSimpleFullscreenChange = simpleChanges.add;
const notifySimpleFullscreen = simpleChanges.tell;

/** On macOS either kind of full screen: simple, or the system's with a desktop space of its own. */
export function isBorderlessFullscreen(
  window: FullScreenWindow,
  platform: NodeJS.Platform = process.platform,
): boolean {
  return (platform === 'darwin' && window.isSimpleFullScreen()) || window.isFullScreen();
}

/** In full screen, or maximized. */
export function fillsDisplay(
  window: FullScreenWindow & Pick<Window, 'isMaximized'>,
  platform?: NodeJS.Platform,
): boolean {
  return window.isMaximized() || isBorderlessFullscreen(window, platform);
}

export function enterBorderlessFullscreen(
  window: FullScreenWindow,
  platform: NodeJS.Platform = process.platform,
): void {
  if (platform !== 'darwin') window.setFullScreen(true);
  else if (!window.isSimpleFullScreen()) {
    window.setSimpleFullScreen(true);
    notifySimpleFullscreen(window, true);
  }
}

/**
 * Leaves full screen of either kind; what is to follow runs once the window has left, and never on
 * one that is gone by then. False: the window stayed, and nothing follows.
 */
export function exitDarwinFullscreenThen(
  window: FullScreenWindow,
  then: () => void,
  clock: Clock = systemClock,
): boolean {
  const follow = once(() => {
    if (!window.isDestroyed()) then();
  });
  if (window.isSimpleFullScreen()) {
    window.setSimpleFullScreen(false);
    notifySimpleFullscreen(window, false);
    if (window.isSimpleFullScreen()) {
      console.warn(
        '[fullscreen] simple fullscreen did not clear; skipping the follow-up bounds change',
      );
      return false;
    }
    follow();
  } else if (window.isFullScreen()) {
    const left = () => {
      stopTimer();
      stopListening();
      follow();
    };
    const stopListening = window.on('leave-full-screen', left);
    const stopTimer = clock.after(LEAVING_MAX_MS, left);
    window.setFullScreen(false);
  } else follow();
  return true;
}
