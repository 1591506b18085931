/*
 * Leads the person through saving and restoring a backup with the desktop's dialogs, and hands the
 * chosen path to the application. Both flows first see that the workspace is open, and end quietly
 * when a dialog is cancelled. A restore has the chosen file inspected before it asks for
 * confirmation, so the person confirms only a file that was found restorable.
 */
import { join } from 'node:path';
import type { Desktop } from '../../../platform/desktop.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import type { LocalApplication } from '../application/local-application.ts';
import { UI } from '../texts/window-texts.ts';

const BACKUP_EXTENSION = 'kelvora-backup';

export interface BackupFlowPorts {
  readonly application: Pick<
    LocalApplication,
    'current' | 'workspaceOpen' | 'backUp' | 'inspectBackup' | 'restore' | 'showResult'
  >;
  readonly desktop: Pick<Desktop, 'application' | 'dialogs'>;
  readonly now?: (() => Date) | undefined;
}

/** Asks where to, or from which file; the cards show how it goes. */
export interface BackupFlows {
  backUp(): Promise<void>;
  restore(): Promise<void>;
}

export function backupFlows(ports: BackupFlowPorts): BackupFlows {
  const { application, desktop, now = () => new Date() } = ports;
  const { dialogs } = desktop;
  const filters = (language: InterfaceLanguage) => [
    { name: UI.backupFileKind[language], extensions: [BACKUP_EXTENSION] },
  ];

  // When the workspace is not open, the answer comes only after the person has dismissed the
  // message, and the flow ends there.
  async function isOpen(language: InterfaceLanguage): Promise<boolean> {
    if (application.workspaceOpen()) return true;
    await dialogs.showMessageBox({
      type: 'info',
      title: UI.productName[language],
      message: UI.unlockFirst[language],
      buttons: [UI.ok[language]],
      cancelId: 0,
    });
    return false;
  }

  return Object.freeze({
    async backUp() {
      // Read once, so that every dialog of this flow speaks the same language.
      const { language } = application.current();
      if (!(await isOpen(language))) return;
      const { filePath } = await dialogs.showSaveDialog({
        title: UI.saveBackupTitle[language],
        defaultPath: join(desktop.application.folder('documents'), backupFileName(now())),
        filters: filters(language),
      });
      if (filePath) await application.backUp(filePath);
    },

    async restore() {
      const { language } = application.current();
      if (!(await isOpen(language))) return;
      const { filePaths } = await dialogs.showOpenDialog({
        title: UI.chooseBackupTitle[language],
        filters: filters(language),
      });
      // Cancelling gives an empty list, and so no path.
      const [path] = filePaths;
      if (!path) return;
      const { restorable, code } = await application.inspectBackup(path);
      if (!restorable) {
        application.showResult('restore', code ?? 'LOCAL_RESTORE_FAILED');
        return;
      }
      // The response is the button's index: 0 restores, 1 cancels. Cancel is also the default and
      // what closing the box gives, so only a deliberate choice of the first button restores.
      const { response } = await dialogs.showMessageBox({
        type: 'warning',
        title: UI.restoreConfirmTitle[language],
        message: UI.restoreConfirmTitle[language],
        detail: UI.restoreConfirmBody[language],
        buttons: [UI.restoreButton[language], UI.cancel[language]],
        defaultId: 1,
        cancelId: 1,
      });
      if (response === 0) await application.restore(path);
    },
  });
}

/** Named by the local date and time, so that backups stand in their order. */
export function backupFileName(at: Date): string {
  // Months count from 0, hence the added 1, and padding keeps names sorting by time: 5 March, 9:07
  // ends in 03-05-0907. Two backups within one minute are offered the same name.
  const two = (value: number) => String(value).padStart(2, '0');
  const day = [at.getFullYear(), two(at.getMonth() + 1), two(at.getDate())].join('-');
  return `Kelvora-backup-${day}-${two(at.getHours())}${two(at.getMinutes())}.${BACKUP_EXTENSION}`;
}
