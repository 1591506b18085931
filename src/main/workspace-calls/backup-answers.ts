import type { Page } from '../../platform/pages.ts';
import { refused } from '../../shared/coded-error.ts';
import type {
  LocalBackupInspectAnswer,
  ShellAnswer,
} from '../../shared/contracts/local-shell-contract.ts';
import { KELVORA_LOCAL } from '../../shared/contracts/page-bridge/local-shell-bridge.ts';
import { guardedAsync, safely } from '../../shared/guarded.ts';
import { tellPage } from '../utils/tell-page.ts';
import type { LocalShellCallPorts } from './local-shell-ports.ts';

const BUSY = refused('LOCAL_SHELL_BUSY');
const CANCELLED = refused('LOCAL_SHELL_CANCELLED');
const NOT_AVAILABLE = refused('LOCAL_SHELL_NOT_AVAILABLE');

/** A backup or a restore that the page asks for; its steps and its end are told by the shell's cards. */
export function backupAnswers(ports: LocalShellCallPorts) {
  const { application, log } = ports;
  /** From the moment one is accepted until it has ended. */
  let backupRunning = false;

  /** All pages close for it, the calling one too, which therefore gets its answer first. */
  function begin(word: 'backup' | 'restore', run: () => Promise<void>): ShellAnswer {
    // Another one may have been accepted while the person chose.
    if (backupRunning) return BUSY;
    backupRunning = true;
    setImmediate(async () => {
      await guardedAsync(log, `local-shell ${word}`, run);
      backupRunning = false;
    });
    return Object.freeze({ ok: true });
  }

  return {
    async start(): Promise<ShellAnswer> {
      if (backupRunning) return BUSY;
      const path = await ports.chooseBackupDestination();
      return path ? begin('backup', () => application.backUp(path)) : CANCELLED;
    },
    async inspect(page: Pick<Page, 'send'>): Promise<LocalBackupInspectAnswer> {
      const path = await ports.chooseBackupToRestore();
      if (!path) return CANCELLED;
      // It may take minutes from here on.
      const begun = { operation: 'restore', step: 'checking' } as const;
      safely(() => tellPage(page, KELVORA_LOCAL.backup.onProgress, begun), undefined);
      const { restorable, code } = await application.checkBackup(path);
      return { ok: true, restorable, code };
    },
    async restore(): Promise<ShellAnswer> {
      if (ports.chooseConfirmedBackupToRestore === undefined) return NOT_AVAILABLE;
      if (backupRunning) return BUSY;
      const chosen = await ports.chooseConfirmedBackupToRestore();
      if (chosen.kind === 'cancelled') return CANCELLED;
      if (chosen.kind === 'refused' || !chosen.path) return refused('LOCAL_SHELL_FAILED');
      return begin('restore', () => application.restore(chosen.path));
    },
  };
}
