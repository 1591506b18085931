/*
 * Fits the account screens to the running application. The application's own members are spread
 * into the options, and what needs the desktop, the lock or the windows is laid over them. An
 * export passes through a save dialog, an atomic write and a mark on the file, and comes back as
 * one of three words.
 */
import { join } from 'node:path';
import { writeFileAtomic } from '../../../shared/atomic-file.ts';
import type { LocalDesktopShell } from '../../desktop-shell/local-desktop-shell.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import { type AccountScreens, createAccountScreens } from '../account-screens/account-screens.ts';
import type { LocalApplication } from '../application/local-application.ts';
import { dayText } from '../cards/moments.ts';
import type { WindowsController } from '../windows/windows-controller.ts';
import type { ProgramGround } from './program-ground.ts';

interface Others {
  readonly application: LocalApplication;
  readonly shell: LocalDesktopShell;
  readonly pageDesktop: Pick<PageDesktop, 'markAsDownload'>;
  readonly windows: () => WindowsController;
}

/** The screens about the person's account, above the open workspace. */
export function composeAccountScreens(
  { desktop, gate, log }: ProgramGround,
  { application, shell, pageDesktop, windows }: Others,
): AccountScreens {
  const { application: app, dialogs } = desktop;

  async function saveExport(text: string, fileName: string) {
    try {
      const { canceled, filePath } = await dialogs.showSaveDialog({
        defaultPath: join(app.folder('documents'), fileName),
        filters: [{ name: 'JSON', extensions: ['json'] }],
        // A lock closes it: what it would save is not for whoever sits there then.
        signal: gate.localMessageBoxSignal(),
      });
      if (canceled) return 'cancelled';
      await writeFileAtomic(filePath, text);
      // The whole text is already on disk here, so a mark that answers false costs a log line and
      // the result is still 'saved'.
      if (!(await pageDesktop.markAsDownload(filePath))) {
        log('the account details copy: LOCAL_INTERNET_MARK_NOT_WRITTEN');
      }
      return 'saved';
    } catch {
      return 'failed';
    }
  }

  return createAccountScreens({
    ...application,
    // Stands after the spread and so replaces the application's method of the same name, which can
    // return null. The screens get a client or an exception.
    accountClient() {
      const client = application.accountClient();
      if (client === null) throw new Error('No workspace has been open.');
      return client;
    },
    // Both must hold: while the lock covers the windows, a sign-in that is wanted still reads as
    // false.
    signInWanted: () => application.signInAgainWanted() && !shell.idleLock.covered(),
    saveExport,
    formatDate: iso => dayText(iso, application.current().language),
    // The controller is looked up at each change, so it need not exist yet when these screens are
    // composed.
    onChange: () => windows().redraw(),
  });
}
