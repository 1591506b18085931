import type { Desktop } from '../../../platform/desktop.ts';
import type { Window } from '../../../platform/windows.ts';
import { once } from '../../../shared/queues.ts';
import { systemClock } from '../../../shared/timers.ts';
import { displayRefit } from '../../main-window/display-refit.ts';
import type { MainWindowLook } from '../../main-window/main-window-look.ts';
import { borderlessMode } from '../../utils/window-place.ts';
import type { LocalConfiguration } from '../configuration/configuration.ts';
import {
  createShellWindowFullScreen,
  installShellContextMenu,
} from '../windows/local-shell-frame.ts';
import { createShellWindowMaker } from '../windows/shell-window-maker.ts';

/** What the first card and all later ones are shown in. */
export function openCardWindows({
  desktop,
  config,
  look,
  startedHidden,
}: {
  readonly desktop: Desktop;
  readonly config: LocalConfiguration;
  readonly look: MainWindowLook;
  readonly startedHidden: boolean;
}) {
  const { menus, application: app } = desktop;
  const borderless = borderlessMode(app.platform);
  const fullScreen = createShellWindowFullScreen({
    mode: borderless,
    launchesFullscreen: look.launchesFullscreen,
  });
  const giveMenu = (window: Window) =>
    void installShellContextMenu(window, app.platform, () => {
      // The first card has none yet.
      const rows = menus.applicationMenu();
      if (rows !== null) menus.popup(rows, window);
    });
  let card: Window | null = null;
  const refit = displayRefit({
    windows: () => [card],
    displays: desktop.displays,
    platform: app.platform,
    clock: systemClock,
  });
  const maker = createShellWindowMaker({
    desktop,
    config,
    look,
    onShellWindow(window) {
      card = window;
      window.on('show', refit.shown);
      const launch = once(() => fullScreen.launch(window));
      // A Mac would bring it up.
      if (startedHidden) window.on('show', launch);
      else launch();
      giveMenu(window);
    },
  });
  return Object.freeze({ maker, borderless, fullScreen });
}
