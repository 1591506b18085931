import type { Display, Displays } from '../../platform/displays.ts';
import type { Bounds, Size, Window } from '../../platform/windows.ts';
import { between, type Read } from '../../shared/strict-read.ts';
import type { Clock } from '../../shared/timers.ts';
import { placeForGood } from '../main-window/full-screen.ts';
import {
  MAIN_WINDOW_DEFAULT_SIZE,
  MAIN_WINDOW_MIN_HEIGHT,
  MAIN_WINDOW_MIN_WIDTH,
  type WindowPlaces,
} from '../main-window/window-places.ts';
import {
  enterBorderlessFullscreen,
  exitDarwinFullscreenThen,
  isBorderlessFullscreen,
} from '../utils/fullscreen-mode.ts';
import { inMiddleOf, isSamePlace } from '../utils/rectangles.ts';
import { type DisplayRow, groupDisplaysByRow } from './display-rows.ts';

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
      spanOver(window, pickBiggestRow(displays.all(), extent));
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

const isPercentage = between(0, 100);
export const SHARE = {
  x: isPercentage,
  y: isPercentage,
  width: isPercentage,
  height: isPercentage,
};
/** A part of a display, in hundredths of its work area. */
type DisplayShare = Read<typeof SHARE>;

/** Never smaller than the window may be, and inside the work area where that has the room. */
function snapRectInWorkArea(share: DisplayShare, area: Bounds, least: Size): Bounds {
  const width = Math.max(least.width, Math.round((share.width / 100) * area.width));
  const height = Math.max(least.height, Math.round((share.height / 100) * area.height));
  const x = Math.max(area.x, Math.round(area.x + (share.x / 100) * area.width));
  const y = Math.max(area.y, Math.round(area.y + (share.y / 100) * area.height));
  return {
    x: Math.min(x, area.x + area.width - width),
    y: Math.min(y, area.y + area.height - height),
    width: Math.min(width, area.width),
    height: Math.min(height, area.height),
  };
}

/** Beneath a window that fills the target, for the person to come back to. */
function restoreRectangle(target: Bounds): Bounds {
  const { width: usualWidth, height: usualHeight } = MAIN_WINDOW_DEFAULT_SIZE;
  const part = (length: number) => Math.round(0.6 * length);
  const width = Math.max(MAIN_WINDOW_MIN_WIDTH, Math.min(usualWidth, part(target.width)));
  const height = Math.max(MAIN_WINDOW_MIN_HEIGHT, Math.min(usualHeight, part(target.height)));
  return inMiddleOf(target, { width, height });
}

/** Of a row of displays or of one: without the taskbars, or with them. */
export type Extent = 'work-area' | 'whole';

/** The row of most displays; null where there is none. */
function pickBiggestRow(displays: readonly Display[], extent: Extent): Bounds | null {
  const [biggest] = groupDisplaysByRow(displays).toSorted(
    (a, b) =>
      b.displays.length - a.displays.length ||
      rowExtent(b, extent).width - rowExtent(a, extent).width,
  );
  return biggest ? rowExtent(biggest, extent) : null;
}

function rowExtent({ workAreaRect, fullRect }: DisplayRow, extent: Extent): Bounds {
  return extent === 'whole' ? fullRect : workAreaRect;
}
