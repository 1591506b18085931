import { resolve } from 'node:path';
import { backUpWorkspace, backupRefusal } from './back-up-workspace.ts';
import { rootsOf, type WorkspaceBackupOptions, workspaceOf } from './backup-options.ts';
import {
  type BackupResult,
  type OperationRequest,
  type RestoreResult,
  refusal,
} from './operation-results.ts';
import { backupTime, restoreRefusal, wholeBackupRefusal } from './restore-check.ts';
import { restoreWorkspace } from './restore-workspace.ts';
import type { Cause, WorkspaceOperationCode } from './workspace-backup-errors.ts';

export type LocalWorkspaceBackups = ReturnType<typeof createLocalWorkspaceBackups>;

/** Saves the whole workspace to one file and brings it back, one operation at a time. */
export function createLocalWorkspaceBackups(options: WorkspaceBackupOptions) {
  const { engine, paths } = options;
  let running = false;
  /** A restore was decided but not carried out: until the next start nothing else may begin. */
  let unfinished = false;
  let checks = new AbortController();

  async function alone<Result extends BackupResult | RestoreResult>(
    busyCode: WorkspaceOperationCode,
    request: OperationRequest,
    operate: (options: WorkspaceBackupOptions, request: OperationRequest) => Promise<Result>,
  ) {
    if (running || unfinished) {
      const code = unfinished ? 'LOCAL_RESTORE_UNFINISHED' : busyCode;
      return refusal({ code, engineCode: null });
    }
    running = true;
    checks.abort();
    checks = new AbortController();
    try {
      const archivePath = resolve(request.archivePath);
      const result = await operate(options, { ...request, archivePath });
      unfinished = !result.ok && result.code === 'LOCAL_RESTORE_UNFINISHED';
      return result;
    } finally {
      running = false;
    }
  }

  const judged = async (archivePath: string, cause: Cause | null) => ({
    restorable: cause === null,
    code: cause?.code ?? null,
    madeAt: await backupTime(archivePath, options),
  });

  return Object.freeze({
    async estimateBackup(archivePath: string) {
      const { enough, volumes } = await engine.estimateLocalWorkspaceBackup({
        ...rootsOf(paths),
        archivePath: resolve(archivePath),
      });
      const { neededBytes, availableBytes } = volumes[0] ?? { neededBytes: 0, availableBytes: 0 };
      return { enough, neededBytes, availableBytes };
    },
    /** While a backup or a restore runs. */
    busy: () => running,
    /** Why no backup can be saved there, null when one can; nothing stops for the question. */
    backupRefusal: (archivePath: string) => backupRefusal(options, resolve(archivePath)),
    backUp: (request: OperationRequest) =>
      alone('LOCAL_BACKUP_IN_PROGRESS', request, backUpWorkspace),
    /** Whether the backup can be restored here; nothing stops for the question. */
    async inspectBackup(archivePath: string) {
      const path = resolve(archivePath);
      const size = engine.inspectWorkspaceArchive(path).then(
        ({ archiveBytes }) => archiveBytes,
        () => 0,
      );
      const found = await judged(path, await restoreRefusal(path, options));
      return { ...found, archiveBytes: await size };
    },
    /**
     * Reads the whole backup besides. It gives way to a backup and a restore, which would otherwise
     * wait for the engine.
     */
    async checkBackup(archivePath: string, signal: AbortSignal) {
      const until = AbortSignal.any([signal, checks.signal]);
      const path = resolve(archivePath);
      return judged(path, await wholeBackupRefusal(path, options, until));
    },
    restore: (request: OperationRequest) =>
      alone('LOCAL_RESTORE_IN_PROGRESS', request, restoreWorkspace),
  });
}

/** Runs at every start, before anything opens the workspace. */
export async function finishInterruptedWorkspaceRestore(
  options: Pick<WorkspaceBackupOptions, 'engine' | 'paths' | 'allowAdvisoryLock'> & {
    readonly installationKey: Uint8Array;
  },
) {
  const { engine, paths, installationKey } = options;
  const { switchPending } = engine.inspectLocalWorkspace(rootsOf(paths));
  const { state, previousStoreKept, brokeOff } = await engine.completeLocalWorkspaceSwitch(
    workspaceOf({ ...options, installationKey: () => installationKey }),
  );
  return Object.freeze({
    /** An earlier run was killed in one, with the workspace as it was. */
    ...(brokeOff && { brokeOff }),
    /** A restore that an earlier run had decided has taken its place. */
    finished: switchPending && state === 'completed',
    /** Its files were gone, so the workspace is the one from before. */
    abandoned: state === 'abandoned',
    previousStoreKept,
  });
}
