import { isEngineWorkerEnded } from '../engine/engine-work-error.ts';
import {
  recoveryRecordOf,
  rootsOf,
  type WorkspaceBackupOptions,
  workspaceOf,
} from './backup-options.ts';
import { targetRefusal } from './backup-target.ts';
import { operationEvents } from './operation-events.ts';
import { type BackupResult, type OperationRequest, refusal } from './operation-results.ts';
import { withProgramsStopped } from './stopped-programs.ts';
import { BACKUP_CODES, causeOf, type WorkspaceOperationCode } from './workspace-backup-errors.ts';

export async function backUpWorkspace(
  options: WorkspaceBackupOptions,
  { archivePath, signal, onEvent }: OperationRequest,
): Promise<BackupResult> {
  const events = operationEvents('backup', onEvent);
  events.tell('checking');
  const code = await earlyRefusal(options, archivePath, signal);
  if (code) return refusal({ code, engineCode: null });

  const { engine, processes } = options;
  const busy = 'LOCAL_BACKUP_WORKSPACE_BUSY';
  return withProgramsStopped<BackupResult>(processes, busy, events, async () => {
    try {
      const { databaseBytes: _, ...counts } = await engine.backupLocalWorkspace({
        ...workspaceOf(options),
        archivePath,
        recoveryRecord: recoveryRecordOf(options),
        signal,
        onWorkspaceProgress: events.fromEngine,
      });
      return { result: { ok: true, ...counts, restarted: null }, mayStart: true };
    } catch (error) {
      // Else half a backup fills its drive until the next start, which would tell of it once more.
      if (isEngineWorkerEnded(error)) {
        await engine.completeLocalWorkspaceSwitch(workspaceOf(options)).catch(() => {});
      }
      return { result: refusal(causeOf(error, BACKUP_CODES), true), mayStart: true };
    }
  });
}

/** Whatever can be known beforehand costs the person no stop of their workspace. */
async function earlyRefusal(
  { engine, paths, recoveryRecord, recoveryConfirmed }: WorkspaceBackupOptions,
  archivePath: string,
  signal: AbortSignal | undefined,
): Promise<WorkspaceOperationCode | null> {
  if (!recoveryRecord() || recoveryConfirmed?.() !== true) return 'LOCAL_BACKUP_NO_RECOVERY_KEY';
  const target = await targetRefusal(archivePath, rootsOf(paths));
  if (target) return target;
  const space = { ...rootsOf(paths), archivePath };
  const { enough } = await engine.estimateLocalWorkspaceBackup(space);
  if (!enough) return 'LOCAL_BACKUP_NOT_ENOUGH_SPACE';
  return signal?.aborted ? 'LOCAL_BACKUP_CANCELLED' : null;
}
