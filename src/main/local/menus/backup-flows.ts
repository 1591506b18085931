import { basename, dirname, join } from 'node:path';
import type { Desktop } from '../../../platform/desktop.ts';
import type { Window } from '../../../platform/windows.ts';
import { withoutDirectionMarks } from '../../../shared/direction-marks.ts';
import { dayAndHour, type InterfaceLanguage } from '../../../shared/interface-language.ts';
import { fill, isolated } from '../../../shared/texts/text-record.ts';
import { UI } from '../../../shared/texts/window-texts.ts';
import type { LocalApplication } from '../application/local-application.ts';

const BACKUP_EXTENSION = 'kelvora-backup';

interface BackupFlowPorts {
  readonly application: Pick<
    LocalApplication,
    | 'current'
    | 'workspaceOpen'
    | 'firstRestoreOffered'
    | 'firstRestoreRefusal'
    | 'backupRefusal'
    | 'backUp'
    | 'inspectBackup'
    | 'restore'
    | 'showResult'
  >;
  readonly desktop: Pick<Desktop, 'application' | 'dialogs'>;
  /** Aborts at a lock: no question about the workspace stays beside its lock screen. */
  readonly lockSignal: () => AbortSignal;
  /** Else a click into it would lay it over what is asked. */
  readonly windowInSight: () => Window | undefined;
  readonly now?: (() => Date) | undefined;
}

/** The way to a restore: what the person chose was looked at and then confirmed. */
export type BackupRestoreChoice =
  | { readonly kind: 'cancelled' }
  /** It cannot be restored here, and a card says why. */
  | { readonly kind: 'refused' }
  | { readonly kind: 'confirmed'; readonly path: string };

export type BackupFlows = ReturnType<typeof backupFlows>;

const CANCELLED: BackupRestoreChoice = Object.freeze({ kind: 'cancelled' });

/** Asks where to, or from which file; the cards show how it goes. */
export function backupFlows(ports: BackupFlowPorts) {
  const { application, desktop, lockSignal, windowInSight, now = () => new Date() } = ports;
  const { dialogs } = desktop;
  /** Where backups are looked for and saved: never where other files went last. */
  let folder = desktop.application.folder('documents');
  const spoken = () => application.current().language;
  const filters = (language: InterfaceLanguage) => [
    { name: UI.backupFileKind[language], extensions: [BACKUP_EXTENSION] },
  ];

  async function isOpen(language: InterfaceLanguage): Promise<boolean> {
    if (application.workspaceOpen()) return true;
    await dialogs.showMessageBox(
      {
        type: 'info',
        title: UI.productName[language],
        message: UI.unlockFirst[language],
        buttons: [UI.ok[language]],
        cancelId: 0,
      },
      windowInSight(),
    );
    return false;
  }

  async function chooseDestination(language: InterfaceLanguage) {
    const { filePath } = await dialogs.showSaveDialog(
      {
        title: UI.saveBackupTitle[language],
        defaultPath: join(folder, backupFileName(now())),
        filters: filters(language),
        replaces: false,
        signal: lockSignal(),
      },
      windowInSight(),
    );
    if (!filePath) return null;
    // Before anything closes for it: a recording would be stopped for nothing.
    const refusal = await application.backupRefusal(filePath);
    if (refusal === null) {
      folder = dirname(filePath);
      return filePath;
    }
    application.showResult('backup', refusal);
    return null;
  }

  async function chooseBackup(language: InterfaceLanguage) {
    const { filePaths } = await dialogs.showOpenDialog(
      {
        title: UI.chooseBackupTitle[language],
        defaultPath: folder,
        // One that lost its ending on the way is a backup all the same.
        filters: [...filters(language), { name: UI.everyFileKind[language], extensions: ['*'] }],
        signal: lockSignal(),
      },
      windowInSight(),
    );
    return filePaths[0] || null;
  }

  function refuse(code: string): BackupRestoreChoice {
    application.showResult('restore', code);
    return { kind: 'refused' };
  }

  async function chooseConfirmedBackupToRestore(): Promise<BackupRestoreChoice> {
    // One language for all its boxes, whatever is chosen meanwhile.
    const language = spoken();
    const isFirst = application.firstRestoreOffered();
    const refusal = isFirst ? application.firstRestoreRefusal() : null;
    if (refusal !== null) return refuse(refusal);
    const path = isFirst || (await isOpen(language)) ? await chooseBackup(language) : null;
    if (path === null) return CANCELLED;
    const { restorable, code, madeAt } = await application.inspectBackup(path);
    if (!restorable) return refuse(code ?? 'LOCAL_RESTORE_FAILED');
    const made =
      madeAt === null
        ? ''
        : `${fill(UI.backupMade[language], { time: dayAndHour(madeAt, language) })}\n`;
    const name = withoutDirectionMarks(basename(path));
    const body = UI[isFirst ? 'firstRestoreConfirmBody' : 'restoreConfirmBody'][language];
    const { response } = await dialogs.showMessageBox(
      {
        type: 'warning',
        title: UI.restoreConfirmTitle[language],
        message: UI.restoreConfirmTitle[language],
        // A row beside it may have been clicked, and its name needn't tell the day.
        detail: fill(`{name}\n${made}\n${body}`, isolated({ name })),
        buttons: [UI.restoreButton[language], UI.cancel[language]],
        defaultId: 1,
        cancelId: 1,
        signal: lockSignal(),
      },
      windowInSight(),
    );
    return response === 0 ? { kind: 'confirmed', path } : CANCELLED;
  }

  return Object.freeze({
    /** Null, here and in the next: the person cancelled, or a card says why nothing can be saved there. */
    chooseBackupDestination: () => chooseDestination(spoken()),
    chooseBackupToRestore: () => chooseBackup(spoken()),
    chooseConfirmedBackupToRestore,
    async backUp() {
      const language = spoken();
      const path = (await isOpen(language)) ? await chooseDestination(language) : null;
      if (path !== null) await application.backUp(path);
    },
    async restore() {
      const choice = await chooseConfirmedBackupToRestore();
      if (choice.kind === 'confirmed') await application.restore(choice.path);
    },
  });
}

/** Named by the local date and time, so that backups stand in their order. */
export function backupFileName(at: Date): string {
  const two = (value: number) => String(value).padStart(2, '0');
  const day = [at.getFullYear(), two(at.getMonth() + 1), two(at.getDate())].join('-');
  return `Kelvora-backup-${day}-${two(at.getHours())}${two(at.getMinutes())}.${BACKUP_EXTENSION}`;
}
