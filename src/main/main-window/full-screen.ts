import type { Bounds, Window } from '../../platform/windows.ts';
import { type Clock, wait } from '../../shared/timers.ts';
import {
  enterBorderlessFullscreen,
  exitDarwinFullscreenThen,
  isBorderlessFullscreen,
} from '../utils/fullscreen-mode.ts';
import type { WindowPlaces } from './window-places.ts';

const PLACE_AGAIN_MS = 100;
const PLACED_MS = 50;

interface FullScreenPorts {
  readonly places: Pick<WindowPlaces, 'reasonableWindowedBounds'>;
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
    await placeForGood(window, places.reasonableWindowedBounds(), clock);
    window.maximize();
  }
}

/**
 * Window managers lay a window anew as it leaves full screen, and while displays change, and may
 * undo the first order. Rejects when the window goes meanwhile.
 */
export async function placeForGood(window: Window, bounds: Bounds, clock: Clock): Promise<void> {
  window.setBounds(bounds);
  await wait(clock, PLACE_AGAIN_MS);
  window.setBounds(bounds);
  await wait(clock, PLACED_MS);
}

/** False: it stays there, or is gone. */
export function hasLeftFullScreen(window: Window, clock: Clock): Promise<boolean> {
  return new Promise(resolve => {
    window.on('closed', () => resolve(false));
    if (!exitDarwinFullscreenThen(window, () => resolve(true), clock)) resolve(false);
  });
}
