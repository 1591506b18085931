import type { WindowOptions } from '../../platform/windows.ts';
import { safely } from '../../shared/guarded.ts';
import { SHELL_STORE } from '../page-gate/settings-stores.ts';
import { localBuildTimeValue } from '../utils/build-names.ts';
import {
  MAIN_WINDOW_MIN_HEIGHT,
  MAIN_WINDOW_MIN_WIDTH,
  type WindowPlacesPorts,
  windowPlaces,
} from './window-places.ts';

/** What a window shows until its page paints. */
export const SHELL_WINDOW_PRE_PAINT_COLOUR = '#F5F2EC';

export type MainWindowLook = ReturnType<typeof createMainWindowLook>;

/** How a window of the program looks and where it stands: the same for the cards and the workspace. */
export function createMainWindowLook(ports: WindowPlacesPorts) {
  const { savedBounds, firstSize } = windowPlaces(ports);

  /** Where the workspace stood last; else a size alone. */
  const place = (): Pick<WindowOptions, 'x' | 'y' | 'width' | 'height'> =>
    savedBounds() ?? firstSize();

  return Object.freeze({
    /** For a window that is still to be shown. */
    mainWindowLookOptions: () => ({
      minWidth: MAIN_WINDOW_MIN_WIDTH,
      minHeight: MAIN_WINDOW_MIN_HEIGHT,
      ...place(),
      title: localBuildTimeValue('DESKTOP_APP_NAME'),
      show: false,
    }),
    launchesFullscreen: () =>
      safely(() => ports.stores.open(SHELL_STORE).get('launchFullscreen') !== false, true),
  });
}
