import type { Display } from '../../platform/displays.ts';
import type { Bounds, Size } from '../../platform/windows.ts';
import { between, type Guarded, type record } from '../../shared/strict-read.ts';
import {
  MAIN_WINDOW_DEFAULT_SIZE,
  MAIN_WINDOW_MIN_HEIGHT,
  MAIN_WINDOW_MIN_WIDTH,
} from '../main-window/window-places.ts';
import { around, inMiddleOf } from '../utils/rectangles.ts';
import { type DisplayRow, groupDisplaysByRow } from './display-rows.ts';

const isPercentage = between(0, 100);
export const SHARE = {
  x: isPercentage,
  y: isPercentage,
  width: isPercentage,
  height: isPercentage,
};
/** A part of a display, in hundredths of its work area. */
export type DisplayShare = Guarded<ReturnType<typeof record<typeof SHARE>>>;

/** Never smaller than the window may be, and inside the work area where that has the room. */
export function snapRectInWorkArea(share: DisplayShare, area: Bounds, least: Size): Bounds {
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
export function restoreRectangle(target: Bounds): Bounds {
  const { width: usualWidth, height: usualHeight } = MAIN_WINDOW_DEFAULT_SIZE;
  const part = (length: number) => Math.round(0.6 * length);
  const width = Math.max(MAIN_WINDOW_MIN_WIDTH, Math.min(usualWidth, part(target.width)));
  const height = Math.max(MAIN_WINDOW_MIN_HEIGHT, Math.min(usualHeight, part(target.height)));
  return inMiddleOf(target, { width, height });
}

/** Of a row of displays or of one: without the taskbars, or with them. */
export type Extent = 'work-area' | 'whole';

/** The row of most displays, else all of them; null where there is none. */
export function widestSpan(displays: readonly Display[], extent: Extent): Bounds | null {
  const [biggest] = groupDisplaysByRow(displays).toSorted(
    (a, b) =>
      b.displays.length - a.displays.length ||
      rowExtent(b, extent).width - rowExtent(a, extent).width,
  );
  if (biggest) return rowExtent(biggest, extent);
  const all = displays.map(({ workArea, bounds }) => (extent === 'whole' ? bounds : workArea));
  return all.length === 0 ? null : around(all);
}

export function rowExtent({ workAreaRect, fullRect }: DisplayRow, extent: Extent): Bounds {
  return extent === 'whole' ? fullRect : workAreaRect;
}
