import type { ApplicationState } from '../application/application-state.ts';
import type { LocalApplication } from '../application/local-application.ts';
import { backupFlows } from '../menus/backup-flows.ts';
import type { QuittingWindows } from '../quit/quit-road.ts';
import { createMainWindowLook } from '../shell-profile/main-window-look.ts';
import { borderlessMode } from '../windows/local-shell-frame.ts';
import { createMainWindow, type MainWindow } from '../windows/main-window.ts';
import { createShellWindowMaker } from '../windows/shell-window-maker.ts';
import { createWindowsController } from '../windows/windows-controller.ts';
import type { ShellGround } from './shell-ground.ts';

export interface ShellWindows {
  readonly mainWindow: MainWindow;
  readonly quitting: QuittingWindows;
}

/** The windows that show the shell's cards and the open workspace. */
export function composeWindows(
  { desktop, pageDesktop, config, gate, pageSession, preferences, log }: ShellGround,
  { application }: { readonly application: LocalApplication },
): ShellWindows {
  const { platform, setLanguage } = desktop.application;
  const look = createMainWindowLook(pageDesktop);
  const borderless = borderlessMode(platform);
  let isQuitting = false;
  const mainWindow = createMainWindow({
    application,
    desktop: pageDesktop,
    gate,
    look,
    borderless,
    session: pageSession,
    language: preferences.pageLanguage,
    log,
  });
  const controller = createWindowsController({
    application,
    mainWindow: mainWindow.port,
    maker: createShellWindowMaker({ desktop, config, look }),
    borderless,
    channels: desktop.channels,
    backups: backupFlows({ application, desktop }),
    platform,
    // Nothing could bring a hidden window back yet, so closing it closes the workspace.
    closeIsThePersons: () => !isQuitting && gate.pageGateEpoch() !== null,
    onPersonClosedMain: () => void application.lockNow(),
  });
  mainWindow.attachShellWindow(controller);
  const draw = (state: ApplicationState) => {
    setLanguage(state.language);
    controller.render(state);
  };
  application.onState(draw);
  draw(application.current());
  return Object.freeze({
    mainWindow,
    quitting: Object.freeze({
      ...controller,
      mainWindow: mainWindow.port.native,
      leaveWorkspace: mainWindow.leave,
      releaseForQuit() {
        isQuitting = true;
        controller.releaseForQuit();
        mainWindow.port.hide();
      },
      holdAfterCancelledQuit() {
        isQuitting = false;
        controller.holdAfterCancelledQuit();
      },
    }),
  });
}
