/*
 * Hands the quit road all it works with at the end of a run: the application, the stores, the
 * updates' part and the calls on the windows of both sides. Nothing is stopped while this runs,
 * since only functions and objects are passed on. Without a self-update the road gets undefined
 * for its updates.
 */
import type { LocalDesktopShell } from '../../desktop-shell/local-desktop-shell.ts';
import type { LocalApplication } from '../application/local-application.ts';
import type { WindowsController } from '../windows/windows-controller.ts';
import type { SelfUpdate } from './compose-updates.ts';
import type { ShellGround } from './shell-ground.ts';

interface Others {
  readonly application: LocalApplication;
  readonly shell: LocalDesktopShell;
  readonly windows: WindowsController;
  readonly removePageCalls: () => void;
  readonly selfUpdate: SelfUpdate | null;
}

/** From now on every quit stops all that runs, and asks the windows of both sides. */
export function composeQuit(
  { quitRoad, stores }: ShellGround,
  { application, shell, windows, removePageCalls, selfUpdate }: Others,
): void {
  quitRoad.bind({
    application,
    stores,
    updates: selfUpdate?.quitting,
    windows: {
      mainWindow: shell.mainWindowPort.native,
      releaseForQuit: windows.releaseForQuit,
      // The windows are held first, and the shell comes back after them.
      holdAfterCancelledQuit() {
        windows.holdAfterCancelledQuit();
        shell.comeBack();
      },
      leaveWorkspace: shell.leave,
      approveQuit: shell.approveQuit,
      // The page calls go first, so that none can still reach a shell that is already disposed.
      dispose() {
        removePageCalls();
        windows.dispose();
        shell.dispose();
      },
    },
  });
}
