import type { Displays } from '../../platform/displays.ts';
import type { Bounds, Size, Window } from '../../platform/windows.ts';
import { safely } from '../../shared/guarded.ts';
import { isFiniteNumber, readMembers } from '../../shared/strict-read.ts';
import type { SettingsStores } from '../page-gate/settings-stores.ts';
import { fillsDisplay } from '../utils/fullscreen-mode.ts';
import { around, inMiddleOf, inside, shiftedInto } from '../utils/rectangles.ts';

const MAIN_WINDOW_BOUNDS_KEY = 'main-window-bounds';
export const MAIN_WINDOW_DEFAULT_SIZE = Object.freeze({ width: 1400, height: 900 });
export const MAIN_WINDOW_MIN_WIDTH = 560;
export const MAIN_WINDOW_MIN_HEIGHT = 400;

export interface WindowPlacesPorts {
  readonly displays: Displays;
  readonly stores: SettingsStores;
}

export type WindowPlaces = ReturnType<typeof windowPlaces>;

/** Where the workspace's window stood last, as far as the displays of today have room for it. */
export function windowPlaces({ displays, stores }: WindowPlacesPorts) {
  function getAllDisplaysWorkAreaUnion(): Bounds {
    const areas = displays.all().map(({ workArea }) => workArea);
    return areas.length === 0 ? displays.primary().workArea : around(areas);
  }

  /** Null when nothing was saved, or where no display stands any more. */
  function savedBounds(): Bounds | null {
    // A window opens also when the disk does not give its place.
    const kept = safely(() => stores.open().get(MAIN_WINDOW_BOUNDS_KEY), null);
    const saved = readMembers(kept, POINT, SIZE);
    if (saved === null) return null;
    const rectangle = { width: 0, height: 0, ...saved };
    if (!displays.all().some(({ bounds }) => standsOn(bounds, rectangle))) return null;
    const union = getAllDisplaysWorkAreaUnion();
    return inside(union, { ...union, ...saved });
  }

  /** Always smaller than the display: else nobody would see that the window does not fill it any more. */
  function firstSize(): Size {
    const { width, height } = displays.primary().workArea;
    const along = (room: number, usual: number, least: number) =>
      room > usual ? usual : Math.max(least, Math.round(0.8 * room));
    return {
      width: along(width, MAIN_WINDOW_DEFAULT_SIZE.width, MAIN_WINDOW_MIN_WIDTH),
      height: along(height, MAIN_WINDOW_DEFAULT_SIZE.height, MAIN_WINDOW_MIN_HEIGHT),
    };
  }

  /** Beneath a window that fills the screen, so that it has somewhere to come back to. */
  function reasonableWindowedBounds(): Bounds {
    const saved = savedBounds();
    const usual = saved ?? firstSize();
    const size = {
      width: Math.max(MAIN_WINDOW_MIN_WIDTH, usual.width),
      height: Math.max(MAIN_WINDOW_MIN_HEIGHT, usual.height),
    };
    const { x, y } = saved ?? inMiddleOf(displays.primary().workArea, size);
    return shiftedInto(getAllDisplaysWorkAreaUnion(), { x, y, ...size });
  }

  return Object.freeze({
    savedBounds,
    firstSize,
    reasonableWindowedBounds,
    /** Of one that fills its display only that is worth keeping, with the smaller place beneath. */
    saveBounds(window: Window) {
      if (window.isMinimized()) return;
      const now = window.bounds();
      const { workArea } = displays.matching(now);
      const bounds = fillsDisplay(window) ? inside(workArea, reasonableWindowedBounds()) : now;
      safely(() => stores.open().set(MAIN_WINDOW_BOUNDS_KEY, bounds), undefined);
    },
    applyReasonableWindowedBounds(window: Window) {
      if (!window.isDestroyed()) window.setBounds(reasonableWindowedBounds());
    },
  });
}

const POINT = { x: isFiniteNumber, y: isFiniteNumber };
const SIZE = { width: isFiniteNumber, height: isFiniteNumber };

/** Edges that only touch do not count. */
function standsOn(display: Bounds, { x, y, width, height }: Bounds): boolean {
  return (
    x + width > display.x &&
    x < display.x + display.width &&
    y + height > display.y &&
    y < display.y + display.height
  );
}
