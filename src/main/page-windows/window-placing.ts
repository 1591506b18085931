import type { Displays } from '../../platform/displays.ts';
import type { Bounds, Window } from '../../platform/windows.ts';
import type { Clock } from '../../shared/timers.ts';
import { placeForGood } from '../main-window/full-screen.ts';
import type { WindowPlaces } from '../main-window/window-places.ts';
import {
  enterBorderlessFullscreen,
  exitDarwinFullscreenThen,
  isBorderlessFullscreen,
} from '../utils/fullscreen-mode.ts';
import { isSamePlace } from '../utils/rectangles.ts';
import { groupDisplaysByRow } from './display-rows.ts';
import {
  type DisplayShare,
  type Extent,
  restoreRectangle,
  rowExtent,
  snapRectInWorkArea,
  widestSpan,
} from './display-shares.ts';

interface WindowPlacingPorts {
  readonly displays: Displays;
  readonly places: Pick<WindowPlaces, 'applyReasonableWindowedBounds'>;
  readonly platform: NodeJS.Platform;
  readonly clock: Clock;
}

/** Puts a window where its page wants it: on a part of a display, on all of it, or across several. */
export function windowPlacing({ displays, places, platform, clock }: WindowPlacingPorts) {
  /** Windows that lie across several displays, each with the place that it came from. */
  const spread = new WeakMap<Window, { readonly from: Bounds; readonly over: Bounds }>();
  const workAreaOf = (window: Window) => displays.matching(window.bounds()).workArea;

  /** The window system takes a moment to take back what fills the screen, and undoes what comes sooner. */
  function unfilled(window: Window, step: () => void) {
    const then = () => {
      leaveMaximized(window);
      soon(window, step);
    };
    exitDarwinFullscreenThen(window, then, clock);
  }

  function soon(window: Window, step: () => void) {
    clock.after(0, () => {
      if (window.isDestroyed()) return;
      step();
      window.focus();
    });
  }

  function leaveMaximized(window: Window) {
    if (window.isMaximized()) window.restore();
  }

  /** Windows remembers for a window that fills a display where it stood just before. */
  function setBoundsWithSnapReset(window: Window, target: Bounds) {
    const fillsDisplay = displays
      .all()
      .some(({ workArea, bounds }) => isSamePlace(workArea, target) || isSamePlace(bounds, target));
    if (platform === 'win32' && fillsDisplay) window.setBounds(restoreRectangle(target));
    place(window, target);
  }

  /** It may go meanwhile. */
  function place(window: Window, target: Bounds) {
    placeForGood(window, target, clock).catch(() => {});
  }

  function spanOver(window: Window, target: Bounds | null) {
    const from = homeOf(window) ?? window.bounds();
    unfilled(window, () => {
      if (!target) return;
      spread.set(window, { from, over: target });
      setBoundsWithSnapReset(window, target);
    });
  }

  /** Null: it does not lie where it was spread any more. */
  function homeOf(window: Window): Bounds | null {
    const { from, over } = spread.get(window) ?? {};
    return from && over && isSamePlace(over, window.bounds()) ? from : null;
  }

  return Object.freeze({
    snap(window: Window, share: DisplayShare) {
      const workArea = workAreaOf(window);
      unfilled(window, () =>
        place(window, snapRectInWorkArea(share, workArea, window.minimumSize())),
      );
    },

    fillDisplay(window: Window) {
      const workArea = workAreaOf(window);
      const fill = () => soon(window, () => setBoundsWithSnapReset(window, workArea));
      exitDarwinFullscreenThen(window, fill, clock);
    },

    /** One that lies across several goes back to the display that it came from. */
    coverDisplay(window: Window) {
      const home = homeOf(window);
      leaveMaximized(window);
      soon(window, () => {
        if (home) window.setBounds(home);
        enterBorderlessFullscreen(window, platform);
      });
    },

    spanAll(window: Window, extent: Extent) {
      spanOver(window, widestSpan(displays.all(), extent));
    },

    spanRow(window: Window, index: number, extent: Extent) {
      const row = groupDisplaysByRow(displays.all())[index];
      if (row) spanOver(window, rowExtent(row, extent));
    },

    setFullScreen(window: Window, isWanted: boolean) {
      if (isWanted) enterBorderlessFullscreen(window, platform);
      else if (isBorderlessFullscreen(window, platform)) {
        const then = () => places.applyReasonableWindowedBounds(window);
        exitDarwinFullscreenThen(window, then, clock);
      }
    },
  });
}
