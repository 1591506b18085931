import type { Displays } from '../../../platform/displays.ts';
import type { Bounds, WindowOptions } from '../../../platform/windows.ts';
import { safely } from '../../../shared/guarded.ts';
import { isFiniteNumber, readMembers } from '../../../shared/strict-read.ts';
import { localBuildTimeValue } from './build-names.ts';
import { type SettingsStores, SHELL_STORE } from './settings-stores.ts';

const MAIN_WINDOW_BOUNDS_KEY = 'main-window-bounds';
const MAIN_WINDOW_DEFAULT_SIZE = Object.freeze({ width: 1400, height: 900 });
const MINIMUM = Object.freeze({ minWidth: 560, minHeight: 400 });

export interface MainWindowLookPorts {
  readonly displays: Displays;
  readonly stores: SettingsStores;
}

export type MainWindowLook = ReturnType<typeof createMainWindowLook>;

/** How a window of the program looks and where it stands: the same for the cards and the workspace. */
export function createMainWindowLook({ displays, stores }: MainWindowLookPorts) {
  function allDisplaysWorkAreaUnion(): Bounds {
    const areas = displays.all().map(({ workArea }) => workArea);
    if (areas.length === 0) return displays.primary().workArea;
    const x = Math.min(...areas.map(area => area.x));
    const y = Math.min(...areas.map(area => area.y));
    const right = Math.max(...areas.map(area => area.x + area.width));
    const bottom = Math.max(...areas.map(area => area.y + area.height));
    return { x, y, width: right - x, height: bottom - y };
  }

  /** Null when nothing was saved, or where no display stands any more. */
  function clampedSavedBounds(): Bounds | null {
    // A window opens also when the disk does not give its place.
    const kept = safely(() => stores.open().get(MAIN_WINDOW_BOUNDS_KEY), null);
    const saved = readMembers(kept, POINT, SIZE);
    if (saved === null) return null;
    const rectangle = { width: 0, height: 0, ...saved };
    if (!displays.all().some(({ bounds }) => standsOn(bounds, rectangle))) return null;
    const union = allDisplaysWorkAreaUnion();
    const across = fitted(saved.x, saved.width, union.x, union.width);
    const down = fitted(saved.y, saved.height, union.y, union.height);
    return { x: across.from, y: down.from, width: across.length, height: down.length };
  }

  /** Where the workspace stood last; else a size alone, no larger than the displays. */
  function savedMainWindowBounds(): Pick<WindowOptions, 'x' | 'y' | 'width' | 'height'> {
    const { width, height } = allDisplaysWorkAreaUnion();
    return (
      clampedSavedBounds() ?? {
        width: Math.min(MAIN_WINDOW_DEFAULT_SIZE.width, Math.max(MINIMUM.minWidth, width)),
        height: Math.min(MAIN_WINDOW_DEFAULT_SIZE.height, Math.max(MINIMUM.minHeight, height)),
      }
    );
  }

  return Object.freeze({
    /** For a window that is still to be shown, framed by the system: no page draws its own buttons. */
    mainWindowLookOptions: () => ({
      ...MINIMUM,
      ...savedMainWindowBounds(),
      title: localBuildTimeValue('DESKTOP_APP_NAME'),
      show: false,
    }),
    launchesFullscreen: () =>
      safely(() => stores.open(SHELL_STORE).get('launchFullscreen') !== false, true),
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

function fitted(from: number, length: number | undefined, least: number, room: number) {
  const fits = Math.max(1, Math.min(length ?? room, room));
  return { from: Math.max(least, Math.min(from, least + room - fits)), length: fits };
}
