import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { UNFINISHED_TASKS_FILE } from '../../../../shared/contracts/local-constants.ts';
import { guardedAsync } from '../../../../shared/guarded.ts';
import { operationNote } from '../../backup/operation-note.ts';
import type { LocalWorkspaceBackups } from '../../backup/workspace-backup.ts';
import { type ApplicationCore, askToClosePages, workspaceOpen } from '../application-core.ts';
import type { Operation } from '../application-state.ts';
import type { FirstRestore } from '../first-restore-flow.ts';
import {
  type Ended,
  OPERATION_FAILED,
  refusalOf,
  resultOf,
  showOperation,
} from './shown-operation.ts';

type Kind = Operation['kind'];
type Inspection = Readonly<{
  restorable: boolean;
  code: string | null;
  /** When the backup was made; null where it doesn't tell. */
  madeAt: number | null;
}>;

const CANCELLED = {
  backup: 'LOCAL_BACKUP_CANCELLED',
  restore: 'LOCAL_RESTORE_CANCELLED',
} as const satisfies Record<Kind, string>;

/** A backup or a restore as the windows see it: one at a time, over closed pages. */
export function backupOperations(
  core: ApplicationCore,
  lockNow: () => Promise<void>,
  firstRestore: Pick<FirstRestore, 'offered' | 'inspect' | 'choose'>,
) {
  const { folders, store, made, log } = core;
  const note = operationNote(folders.local);
  const unfinishedTasks = join(folders.workingCopyRoot, UNFINISHED_TASKS_FILE);

  const showResult = (kind: Kind, code: string) => store.set({ result: refusalOf(kind, code) });

  async function run(kind: Kind, archivePath: string): Promise<void> {
    const backups = made.workspace?.backups;
    if (!backups || !workspaceOpen(core)) return;
    const closePages = await askToClosePages(core, kind);
    // A lock may have come while the person was asked.
    if (!workspaceOpen(core)) return;
    // A page of theirs has asked, perhaps without a word of what it is for.
    if (closePages === null) return showResult(kind, CANCELLED[kind]);
    const operate = kind === 'backup' ? backups.backUp : backups.restore;
    const result = await showOperation(core, kind, async request => {
      if (kind === 'backup') await note.backupBegins(archivePath);
      await closePages();
      const onEnded = async (ended: Ended) => {
        // The end of the program cut it short, which the note of its beginning tells.
        if (kind === 'backup' && !ended.ok && core.stopping()) return;
        await note.ended(resultOf(kind, ended));
        // What broke off before it is nothing to the workspace that stands here now.
        if (kind === 'restore' && ended.ok)
          await rm(unfinishedTasks, { force: true }).catch(() => {});
      };
      return operate({ archivePath, ...request, onEnded });
    });
    // What was refused before anything stopped has no end of its own.
    if (kind === 'backup' && !result.ok && !core.stopping()) await note.ended(result);
    // The restored workspace has its own PIN attempts and sessions: it opens only anew.
    if (kind === 'restore' && result.ok) await lockNow();
    // Then the programs stay stopped until the next start: the workspace's window would be blank.
    const { code } = result;
    const closed = code === 'LOCAL_RESTORE_UNFINISHED' && !core.stopping();
    store.set({
      operation: null,
      result,
      ...(closed && {
        phase: 'unavailable',
        unavailable: Object.freeze({ code, part: null, retryable: false }),
      }),
    });
  }

  async function inspected(
    look: (backups: LocalWorkspaceBackups) => Promise<Inspection>,
  ): Promise<Inspection> {
    const backups = made.workspace?.backups;
    if (!backups) return refusedFor('LOCAL_ACCESS_NOT_NOW');
    const found = await guardedAsync(log, 'the inspection of a backup', () => look(backups));
    if (!found) return refusedFor(OPERATION_FAILED.restore);
    return { restorable: found.restorable, code: found.code, madeAt: found.madeAt };
  }

  return Object.freeze({
    backUp: (archivePath: string) => run('backup', archivePath),
    restore: (archivePath: string) =>
      firstRestore.offered() ? firstRestore.choose(archivePath) : run('restore', archivePath),

    /** Why no backup can be saved there, null when one can; nothing stops for the question. */
    backupRefusal: async (archivePath: string): Promise<string | null> =>
      made.workspace
        ? made.workspace.backups.backupRefusal(archivePath).catch(() => OPERATION_FAILED.backup)
        : 'LOCAL_ACCESS_NOT_NOW',
    /** Whether the backup can be restored here; nothing stops for this question either. */
    inspectBackup: async (archivePath: string): Promise<Inspection> =>
      firstRestore.offered()
        ? firstRestore.inspect(archivePath)
        : inspected(backups => backups.inspectBackup(archivePath)),
    /** The same of the whole file, for as long as the workspace stays open. */
    async checkBackup(archivePath: string): Promise<Inspection> {
      const end = new AbortController();
      const stopHearing = made.access?.onLockStarted(() => end.abort());
      const found = await inspected(backups => backups.checkBackup(archivePath, end.signal));
      stopHearing?.();
      return found;
    },

    /** Of a backup or a restore that runs; all stays as it was before. */
    cancelOperation: () => store.current().operation?.cancel?.(),

    /** Shows a refusal that was decided before anything ran. */
    showResult,
    dismissResult() {
      store.set({ result: null });
      void note.remove();
    },
  });
}

const refusedFor = (code: string): Inspection => ({ restorable: false, code, madeAt: null });
