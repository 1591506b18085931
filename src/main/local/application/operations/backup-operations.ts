import type { OperationResult } from '../../../../shared/contracts/local-window-contract.ts';
import { guardedAsync } from '../../../../shared/guarded.ts';
import { pauseText } from '../../engine/window-pauses.ts';
import { type ApplicationCore, closePageWindows, workspaceOpen } from '../application-core.ts';
import type { Operation } from '../application-state.ts';

type Kind = Operation['kind'];

const WORDS = {
  backup: {
    done: 'a backup was saved',
    refused: 'a backup was refused',
    failed: 'LOCAL_BACKUP_FAILED',
  },
  restore: {
    done: 'a backup was restored',
    refused: 'a restore was refused',
    failed: 'LOCAL_RESTORE_FAILED',
  },
} as const;

/** A backup or a restore as the windows see it: one at a time, over closed pages. */
export function backupOperations(core: ApplicationCore, lockNow: () => Promise<void>) {
  const { store, made, factories, log } = core;

  async function run(kind: Kind, archivePath: string): Promise<void> {
    const backups = made.workspace?.backups;
    if (!backups || !workspaceOpen(core)) return;
    store.set({ operation: Object.freeze({ kind, step: 'checking' }), result: null });
    const pauses = factories.watchPauses();
    await closePageWindows(core);
    const onEvent = ({ step, done, total }: Omit<Operation, 'kind'>) =>
      store.set({
        operation: Object.freeze({
          kind,
          step,
          ...(done !== undefined && { done }),
          ...(total !== undefined && { total }),
        }),
      });
    const operate = kind === 'backup' ? backups.backUp : backups.restore;
    const code = await operate({ archivePath, onEvent }).then(
      outcome => (outcome.ok ? null : outcome.code),
      () => WORDS[kind].failed,
    );
    const said = code === null ? WORDS[kind].done : `${WORDS[kind].refused}: ${code}`;
    void pauses.stop().then(longest => log(`${said} (${pauseText(longest)})`));
    // The restored workspace has its own PIN attempts and sessions: it opens only anew.
    if (kind === 'restore' && code === null) await lockNow();
    // Then the programs stay stopped until the next start: the workspace's window would be blank.
    const closed = code === 'LOCAL_RESTORE_UNFINISHED' && !core.stopping();
    store.set({
      operation: null,
      result: resultOf(kind, code),
      ...(closed && {
        phase: 'unavailable',
        unavailable: Object.freeze({ code, part: null, retryable: false }),
      }),
    });
  }

  return Object.freeze({
    backUp: (archivePath: string) => run('backup', archivePath),
    restore: (archivePath: string) => run('restore', archivePath),

    /** Whether the backup can be restored here; nothing stops for the question. */
    async inspectBackup(
      archivePath: string,
    ): Promise<{ readonly restorable: boolean; readonly code: string | null }> {
      const backups = made.workspace?.backups;
      if (!backups) return { restorable: false, code: 'LOCAL_ACCESS_NOT_NOW' };
      const found = await guardedAsync(log, 'the inspection of a backup', () =>
        backups.inspectBackup(archivePath),
      );
      if (!found) return { restorable: false, code: WORDS.restore.failed };
      return { restorable: found.restorable, code: found.code };
    },

    /** Shows a refusal that was decided before anything ran. */
    showResult: (kind: Kind, code: string) => store.set({ result: resultOf(kind, code) }),
    dismissResult: () => store.set({ result: null }),
  });
}

function resultOf(kind: Kind, code: string | null): OperationResult {
  return Object.freeze({ kind, ok: code === null, code });
}
