import {
  createMainWindowMaker,
  type MainWindowPorts,
} from '../../../src/main/main-window/main-window.ts';
import { createMainWindowLook } from '../../../src/main/main-window/main-window-look.ts';
import type { Bounds, Window } from '../../../src/platform/windows.ts';
import { testDesktop } from '../../support/desktop.ts';
import { manualClock, settled } from '../../support/manual-clock.ts';
import { testPageDesktop } from '../../support/page-desktop.ts';

/** The workspace's window over a desktop in memory, of a workspace that is open. */
export async function mainWindowRig(ports: Partial<MainWindowPorts> = {}) {
  const clock = manualClock();
  const { desktop, host } = await testDesktop({ clock });
  const { pageDesktop, log } = testPageDesktop(desktop, { clock });
  const maker = createMainWindowMaker({
    desktop: pageDesktop,
    look: createMainWindowLook(pageDesktop),
    clock,
    ...ports,
  });

  /** As the window host tells of it after something that the program did not ask for. */
  const changed = (window: Window, change: { bounds?: Partial<Bounds>; maximized?: boolean }) =>
    host.fire('window.changed', {
      window: window.id,
      state: {
        visible: window.isVisible(),
        minimized: window.isMinimized(),
        fullScreen: window.isFullScreen(),
        focused: window.isFocused(),
        maximized: change.maximized ?? window.isMaximized(),
        bounds: { ...window.bounds(), ...change.bounds },
      },
    });

  return {
    ...{ maker, clock, desktop, host, pageDesktop, log, changed },
    /** What its page was told, each as a line. */
    told: (window: Window) =>
      host.sentTo(window.page).map(({ channel, values }) => [channel, ...values]),
    async open(): Promise<Window> {
      const window = maker.create();
      await settle();
      return window;
    },
    settle,
  };
}

async function settle() {
  for (let step = 0; step < 4; step += 1) await settled();
}
