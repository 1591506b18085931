/*
 * Brings a workspace back from a backup in a fixed order: judge the backup while the programs
 * still run, stop them, finish any earlier switch, restore, then upgrade the database before the
 * programs start again. Engine failures become refusals on the way. `staysStopped` travels with a
 * result to `withProgramsStopped`, which then leaves the programs stopped, because a restore that
 * is decided but not finished must not be opened.
 */
import { dirname, join } from 'node:path';
import { wipe } from '../../../shared/secret-bytes.ts';
import { isEngineWorkerEnded } from '../engine/engine-work-error.ts';
import { deriveLocalKey } from '../vault/purpose-keys.ts';
import { recoveryRecordOf, type WorkspaceBackupOptions, workspaceOf } from './backup-options.ts';
import { type OperationEvents, operationEvents } from './operation-events.ts';
import {
  type OperationRequest,
  type RestoreDone,
  type RestoreResult,
  refusal,
} from './operation-results.ts';
import { restoreRefusal } from './restore-check.ts';
import { type StoppedWork, withProgramsStopped } from './stopped-programs.ts';
import { causeOf, engineCodeOf, RESTORE_CODES } from './workspace-backup-errors.ts';

export async function restoreWorkspace(
  options: WorkspaceBackupOptions,
  { archivePath, signal, onEvent, onEnded }: OperationRequest,
): Promise<RestoreResult> {
  const events = operationEvents('restore', onEvent);
  events.tell('checking');
  const cause = await restoreRefusal(archivePath, options);
  if (cause) return refusal(cause);
  // An abort during the check ends here, before a program was stopped; after this the engine gets
  // the signal itself.
  if (signal?.aborted) return refusal({ code: 'LOCAL_RESTORE_CANCELLED', engineCode: null });

  const { processes } = options;
  const busy = 'LOCAL_RESTORE_WORKSPACE_BUSY';
  return withProgramsStopped(processes, busy, events, async () => {
    const restored = await restoreStopped(options, archivePath, signal, events);
    // Told while the programs are stopped and before the upgrade, so a success told here can still
    // become `LOCAL_RESTORE_UNFINISHED` in `updateRestored`.
    if (!restored.staysStopped) await onEnded?.(restored.result);
    return restored.result.ok ? updateRestored(options, restored.result, events) : restored;
  });
}

async function restoreStopped(
  options: WorkspaceBackupOptions,
  archivePath: string,
  signal: AbortSignal | undefined,
  events: OperationEvents,
): Promise<StoppedWork<RestoreResult>> {
  const { engine, installationKey, chain } = options;
  const fileStorageKey = deriveLocalKey(installationKey(), 'fileStorage');
  let begun = false;
  try {
    events.tell('finishing-earlier-restore');
    await engine.completeLocalWorkspaceSwitch(workspaceOf(options));
    // From here on a completed switch can be this restore's own; a failure before it concerns an
    // earlier one.
    begun = true;
    const { databaseFiles, objects, proof, previousStoreKept } = await engine.restoreLocalWorkspace(
      {
        ...workspaceOf(options),
        archivePath,
        fileStorageKey,
        chain: chain?.(),
        signal,
        onWorkspaceProgress: events.fromEngine,
      },
    );
    const damagedObjects = proof?.damaged ?? 0;
    return { result: done({ databaseFiles, objects, damagedObjects, previousStoreKept }) };
  } catch (error) {
    return settleFailure(options, error, begun);
  } finally {
    wipe(fileStorageKey);
  }
}

/** A failure leaves open whether the restore was decided: only the engine's switch can tell. */
async function settleFailure(
  options: WorkspaceBackupOptions,
  error: unknown,
  begun: boolean,
): Promise<StoppedWork<RestoreResult>> {
  const cause = causeOf(error, RESTORE_CODES);
  const first = refusal(cause, true);
  // Only two failures leave the outcome open: a switch still pending, and a worker that ended
  // before it answered. The rest are returned as they are.
  if (cause.code !== 'LOCAL_RESTORE_UNFINISHED' && !isEngineWorkerEnded(error)) {
    return { result: first };
  }
  try {
    const { state, previousStoreKept } = await options.engine.completeLocalWorkspaceSwitch(
      workspaceOf(options),
    );
    // What is completed before this restore began is an earlier one.
    if (state === 'none' || !begun) return { result: first };
    // The restore took place and only its answer was lost, and the counts with it: hence a success
    // with 0 files and 0 objects.
    if (state === 'completed') {
      const counts = { databaseFiles: 0, objects: 0, damagedObjects: 0, previousStoreKept };
      return { result: done(counts) };
    }
    return { result: refusal({ ...cause, code: 'LOCAL_RESTORE_FAILED' }, true) };
  } catch {
    // Not even the switch could tell, so the programs stay stopped.
    const unfinished = refusal({ ...cause, code: 'LOCAL_RESTORE_UNFINISHED' }, true);
    return { result: unfinished, staysStopped: true };
  }
}

/** The backup may be older than this version: its database must fit before anything opens it. */
async function updateRestored(
  options: WorkspaceBackupOptions,
  result: RestoreDone,
  { tell }: OperationEvents,
): Promise<StoppedWork<RestoreResult>> {
  const { engine, paths, upgradeBackupsFolder } = options;
  tell('updating');
  try {
    const chain = options.chain?.();
    if (!chain) throw new Error('The migrations are not known.');
    // Without a folder of its own the backup goes beside the engine's root: `/data/engine` gives
    // `/data/upgrade-backups`.
    await engine.upgradeLocalWorkspace({
      ...workspaceOf(options),
      chain,
      backupFolder: upgradeBackupsFolder ?? join(dirname(paths.engineRoot), 'upgrade-backups'),
      recoveryRecord: recoveryRecordOf(options),
    });
    return { result };
  } catch (error) {
    // The restored database is in place but not updated, so this is no plain failure: the programs
    // must not start on it.
    const cause = { code: 'LOCAL_RESTORE_UNFINISHED', engineCode: engineCodeOf(error) } as const;
    return { result: refusal(cause, true), staysStopped: true };
  }
}

/**
 * `restarted` stays null until `withProgramsStopped` has started the programs and fills it in.
 */
function done(counts: Omit<RestoreDone, 'ok' | 'restarted'>): RestoreDone {
  return { ok: true, ...counts, restarted: null };
}
