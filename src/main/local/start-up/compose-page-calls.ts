/*
 * Registers the answers to the workspace page's calls and returns the function that takes them
 * back. Backups, the account and quitting are passed through unchanged, while clearing data,
 * following the language and the idle lock are put together here from several owners.
 */
import { IDLE_LOCK_MINUTES_CHOICES } from '../../../shared/settings.ts';
import { TYPED_STORE } from '../../browser-views/typed-pages.ts';
import type { LocalDesktopShell } from '../../desktop-shell/local-desktop-shell.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import { clearLocalBrowsingData } from '../../web-safety/clear-browsing-data.ts';
import { registerLocalShellIpc } from '../../workspace-calls/register-local-shell-ipc.ts';
import type { LocalApplication } from '../application/local-application.ts';
import type { BackupFlows } from '../menus/backup-flows.ts';
import type { Settings } from './compose-settings.ts';
import type { ProgramGround } from './program-ground.ts';

interface Others {
  readonly application: LocalApplication;
  readonly shell: LocalDesktopShell;
  readonly pageDesktop: PageDesktop;
  readonly backups: BackupFlows;
  readonly settings: Settings;
  readonly openAccount: () => boolean;
  readonly quit: () => void;
}

/** Answers what the workspace's own page asks of the program; the removal takes all answers back. */
export function composePageCalls(
  { desktop, stores, userPartitions: partitions, offers, log }: ProgramGround,
  { application, shell, pageDesktop, backups, settings, ...others }: Others,
): () => void {
  const { sessions } = desktop;
  const { closeBrowserViews } = shell;
  return registerLocalShellIpc({
    ...backups,
    ...others,
    desktop: pageDesktop,
    application,
    // The store of typed pages is opened at each call, and the views are closed through the shell,
    // so that clearing reaches partitions, sessions and typed addresses in one go.
    clearBrowsingData() {
      const typed = stores.open(TYPED_STORE);
      return clearLocalBrowsingData({ sessions, partitions, typed, closeBrowserViews });
    },
    async recordWorkspaceLanguage(language) {
      // The application goes first because the shell's texts read their language from its state.
      // If this step fails, the shell is not told.
      await application.followPageLanguage(language);
      await shell.followLanguage();
    },
    idleLock: shell.idleLock,
    lockWhenIdle: settings.idleLock && {
      ...settings.idleLock,
      choices: IDLE_LOCK_MINUTES_CHOICES,
    },
    // Handed over as a function that returns the same offers at each call.
    offers: () => offers,
    mailAfterSignIn: {
      offer: application.mailAfterSignInOffer,
      decline: application.declineMailAfterSignIn,
    },
    log,
  });
}
