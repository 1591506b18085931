/*
 * Saves the workspace as one archive. Checks that need no stop come first; then the programs are
 * stopped, the engine writes the archive, and the caller is told the result before the stopped
 * section ends. Failures of the engine's work become refusals instead of exceptions, except that
 * after a lost worker the archive's presence on disk decides.
 */
import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { unfinishedBackup } from '../../../shared/contracts/engine-work.ts';
import { isEngineWorkerEnded } from '../engine/engine-work-error.ts';
import {
  recoveryRecordOf,
  rootsOf,
  type WorkspaceBackupOptions,
  workspaceOf,
} from './backup-options.ts';
import { targetRefusal } from './backup-target.ts';
import { type OperationEvents, operationEvents } from './operation-events.ts';
import {
  type BackupDone,
  type BackupResult,
  type OperationRequest,
  refusal,
} from './operation-results.ts';
import { withProgramsStopped } from './stopped-programs.ts';
import { BACKUP_CODES, causeOf, type WorkspaceOperationCode } from './workspace-backup-errors.ts';

export async function backUpWorkspace(
  options: WorkspaceBackupOptions,
  { archivePath, signal, onEvent, onEnded }: OperationRequest,
): Promise<BackupResult> {
  const events = operationEvents('backup', onEvent);
  events.tell('checking');
  const refused = await backupRefusal(options, archivePath);
  // Looked at after the checks, so a cancellation during them still counts, though a refusal found
  // by them wins. Nothing has been stopped at this point.
  const code = refused ?? (signal?.aborted ? 'LOCAL_BACKUP_CANCELLED' : null);
  if (code) return refusal({ code, engineCode: null });

  const busy = 'LOCAL_BACKUP_WORKSPACE_BUSY';
  return withProgramsStopped(options.processes, busy, events, async () => {
    const result = await backUpStopped(options, archivePath, signal, events);
    await onEnded?.(result);
    return { result };
  });
}

/**
 * Expects stopped programs, which is why its refusals carry `stopped` as true. Looking up the
 * account happens inside the `try` too, so its failure also ends as a refusal.
 */
async function backUpStopped(
  options: WorkspaceBackupOptions,
  archivePath: string,
  signal: AbortSignal | undefined,
  events: OperationEvents,
): Promise<BackupResult> {
  try {
    const { databaseBytes: _, ...counts } = await options.engine.backupLocalWorkspace({
      ...workspaceOf(options),
      archivePath,
      recoveryRecord: recoveryRecordOf(options),
      account: await options.account?.(),
      signal,
      onWorkspaceProgress: events.fromEngine,
    });
    return { ok: true, ...counts, restarted: null };
  } catch (error) {
    // `settle` runs just for an ended worker. Its false falls through to the refusal, while a
    // finished archive turns the error into success.
    const endedWithWorker = isEngineWorkerEnded(error) && (await settle(archivePath));
    return endedWithWorker || refusal(causeOf(error, BACKUP_CODES), true);
  }
}

/** Its worker ended before it answered. False: there is no backup, nor half a one. */
async function settle(archivePath: string): Promise<BackupDone | false> {
  // It gets its name last of all.
  if (existsSync(archivePath)) return SAVED_UNCOUNTED;
  // Else half a backup fills its drive, which may be away at the next start.
  await rm(unfinishedBackup(archivePath), { force: true }).catch(() => {});
  return false;
}

/**
 * The zeros mean "not known", not an empty workspace: the counts were lost with the worker's
 * answer.
 */
const SAVED_UNCOUNTED: BackupDone = Object.freeze({
  ok: true,
  databaseFiles: 0,
  objects: 0,
  objectBytes: 0,
  damagedObjects: 0,
  archiveBytes: 0,
  restarted: null,
});

/** Whatever can be known beforehand costs the person no stop of their workspace. */
export async function backupRefusal(
  { engine, paths, recoveryRecord, recoveryConfirmed }: WorkspaceBackupOptions,
  archivePath: string,
): Promise<WorkspaceOperationCode | null> {
  // A missing `recoveryConfirmed` counts as not confirmed, so callers that leave it out are
  // refused.
  if (!recoveryRecord() || recoveryConfirmed?.() !== true) return 'LOCAL_BACKUP_NO_RECOVERY_KEY';
  const target = await targetRefusal(archivePath, rootsOf(paths));
  if (target) return target;
  const space = { ...rootsOf(paths), archivePath };
  const { enough } = await engine.estimateLocalWorkspaceBackup(space);
  return enough ? null : 'LOCAL_BACKUP_NOT_ENOUGH_SPACE';
}
