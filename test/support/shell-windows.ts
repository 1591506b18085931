/*
 * Builds the real windows controller and shell window maker on a test desktop, while the
 * application, main window and backups around them are played. The application and its gate come
 * first, because the page desktop and the main window need that same gate. The controller then
 * follows the application's states, so a test changes the state or uses a window and reads what
 * was asked from the returned object.
 */
import type { AccountScreens } from '../../src/main/local/account-screens/account-screens.ts';
import type { ApplicationState } from '../../src/main/local/application/application-state.ts';
import type { WindowsControllerPorts } from '../../src/main/local/windows/controller-ports.ts';
import { createShellWindowMaker } from '../../src/main/local/windows/shell-window-maker.ts';
import { createWindowsController } from '../../src/main/local/windows/windows-controller.ts';
import { createMainWindowLook } from '../../src/main/main-window/main-window-look.ts';
import { borderlessMode } from '../../src/main/utils/window-place.ts';
import type { Desktop } from '../../src/platform/desktop.ts';
import { askedApplication } from './asked-application.ts';
import { testMainWindow } from './main-window-port.ts';
import { testPageDesktop } from './page-desktop.ts';
import { SHIPPED_LAYOUT } from './shipped.ts';

/** The controller on a desktop, with an application that only notes what it is asked. */
export function openShellWindows(
  desktop: Desktop,
  first: ApplicationState,
  { arrives, ...more }: Partial<WindowsControllerPorts> & { readonly arrives?: boolean } = {},
) {
  const known = askedApplication(first);
  const { application, gate } = known;
  const { pageDesktop } = testPageDesktop(desktop, { gate });
  // `arrives` is taken out of the overrides above, so it reaches only the main window and not the
  // controller's ports; left out, it counts as true.
  const mainWindow = testMainWindow(desktop, gate, { arrives: arrives ?? true });
  const maker = createShellWindowMaker({
    desktop,
    config: { development: false, layout: SHIPPED_LAYOUT },
    look: createMainWindowLook(pageDesktop),
  });
  const controller = createWindowsController({
    application,
    unlockFromCard: application.unlock,
    mainWindow: mainWindow.port,
    maker,
    borderless: borderlessMode('linux', more.clock),
    channels: desktop.channels,
    backups: {
      // Noted in the `asked` list that comes with the application, so a test reads backups there
      // too. `void` drops the number that `push` returns.
      backUp: async () => void known.asked.push(['backUp']),
      restore: async () => void known.asked.push(['restore']),
    },
    earlyShellWindow: () => null,
    accountScreens: { view: () => null, close() {} } as unknown as AccountScreens,
    cover: {
      uncover: async () => ({ uncovered: true }),
      stopAndLock: async () => {},
    },
    closeIsThePersons: () => false,
    onPersonClosedMain() {},
    closedWindows: async () => 'hide',
    onCardWaits() {},
    startHidden: false,
    buildLabel: 'Kelvora',
    platform: 'linux',
    ...more,
  });
  // Later states come through the subscription; the present one is rendered by hand, so the
  // controller has a state before the test goes on.
  application.onState(controller.render);
  controller.render(application.current());
  return { ...known, controller, maker, mainWindow };
}
