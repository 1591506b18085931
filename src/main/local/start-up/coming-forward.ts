import type { LocalDesktopShell } from '../../desktop-shell/local-desktop-shell.ts';
import type { LocalApplication } from '../application/local-application.ts';
import type { WindowsController } from '../windows/windows-controller.ts';

export type ComingForward = ReturnType<typeof comingForward>;

/** How the person gets the program before them, wherever they ask for it. */
export function comingForward({
  application,
  shell: { mainWindowPort: mainWindow, idleLock },
  windows,
}: {
  readonly application: Pick<LocalApplication, 'workspaceOpen'>;
  readonly shell: Pick<LocalDesktopShell, 'mainWindowPort' | 'idleLock'>;
  readonly windows: () => Pick<WindowsController, 'bringToFront' | 'openAccountScreens'>;
}) {
  const isInFront = () => application.workspaceOpen() && !idleLock.covered();

  function bringToFront() {
    windows().bringToFront();
    // There may be no window to bring forward yet.
    if (isInFront() && !mainWindow.windowShown()) mainWindow.show();
  }

  return Object.freeze({
    /** The workspace is open, and nothing covers it. */
    isInFront,
    bringToFront,
    /** From inside the program; false: the account cannot be shown now. */
    openAccount(): boolean {
      if (isInFront()) bringToFront();
      return windows().openAccountScreens();
    },
    /** From beside it: whatever stands before the account is shown then. */
    showAccount() {
      bringToFront();
      if (application.workspaceOpen()) windows().openAccountScreens();
    },
  });
}
