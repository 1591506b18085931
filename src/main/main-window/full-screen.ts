import type { Window } from '../../platform/windows.ts';
import type { Clock } from '../../shared/timers.ts';
import {
  enterBorderlessFullscreen,
  exitDarwinFullscreenThen,
  isBorderlessFullscreen,
} from '../fullscreen-mode.ts';
import type { WindowPlaces } from './window-places.ts';

export interface FullScreenPorts {
  readonly places: Pick<WindowPlaces, 'applyReasonableWindowedBounds'>;
  readonly platform: NodeJS.Platform;
  readonly clock: Clock;
}

/** Out of full screen the window fills its display, with a smaller place beneath to come back to. */
export async function toggleFullscreen(
  window: Window,
  { places, platform, clock }: FullScreenPorts,
): Promise<void> {
  if (!isBorderlessFullscreen(window, platform)) enterBorderlessFullscreen(window, platform);
  else if (await hasLeftFullScreen(window, clock)) {
    places.applyReasonableWindowedBounds(window);
    window.maximize();
  }
}

/** False: it stays there, or is gone. */
export function hasLeftFullScreen(window: Window, clock: Clock): Promise<boolean> {
  return new Promise(resolve => {
    window.on('closed', () => resolve(false));
    if (!exitDarwinFullscreenThen(window, () => resolve(true), clock)) resolve(false);
  });
}
