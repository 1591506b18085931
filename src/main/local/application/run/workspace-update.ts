/*
 * Settles what earlier runs left behind and then migrates the workspace database, reporting
 * progress through the store. The order is fixed: first the note of the last operation is shown,
 * then an interrupted restore is ended, and only then is the database upgraded, so that the
 * migration works on the data the restore leaves. While this runs, the pauses of the window are
 * measured, and the closing log line carries the longest one. Errors pass on to the start, except
 * that the end of the worker is renamed by the step it interrupted.
 */
import type { Progress } from '../../../../shared/contracts/local-window-contract.ts';
import { engineKeysFrom } from '../../backup/engine-keys.ts';
import { doneOf, operationNote } from '../../backup/operation-note.ts';
import type { EngineFacade } from '../../engine/engine-facade.ts';
import { isEngineWorkerEnded } from '../../engine/engine-work-error.ts';
import { pauseText, watchWindowPauses } from '../../engine/window-pauses.ts';
import type { InstallationVault } from '../../vault/installation/open-vault.ts';
import { type ApplicationCore, codeOf, type WorkerEngine } from '../application-core.ts';
import { OPERATION_FAILED, refusalOf, tellEnded } from '../operations/shown-operation.ts';
import type { StateStore } from '../state-store.ts';
import { StartStopped } from './start-stopped.ts';

/** Ends what an earlier run left and brings the workspace to this version, in the worker. */
export async function updateWorkspace(
  core: ApplicationCore,
  { engine, release }: WorkerEngine,
  vault: InstallationVault,
): Promise<void> {
  const { log } = core;
  // Measuring begins before the first step, so the reported pause spans the whole update.
  const pauses = watchWindowPauses();
  /** Nobody waits for the meter: it needs some more samples to answer. */
  const tell = (line: (pause: string) => string) =>
    void pauses.stop().then(longest => log(line(pauseText(longest))));
  try {
    await tellLastOperation(core);
    await finishRestore(core, engine, vault);
    tell(await migrate(core, engine, vault).catch(endedAs('LOCAL_ENGINE_UPGRADE_FAILED')));
  } catch (error) {
    // Logged here because only this place has the pause at hand; the error itself goes on to the
    // start, which shows it.
    tell(pause => `the workspace was not brought up to date: ${codeOf(error)} (${pause})`);
    throw error;
  } finally {
    // Runs after success and failure alike. The log line from `tell` is not awaited and may appear
    // after it.
    release();
  }
}

async function tellLastOperation({ folders, store, log }: ApplicationCore) {
  // The note is only read, not removed, so an outcome that nobody has read is shown again at the
  // next start.
  const result = await operationNote(folders.local).read();
  if (result === null) return;
  log(`nobody has read yet how the last ${result.kind} ended: ${result.code ?? 'well'}`);
  store.set({ result });
}

async function finishRestore(
  core: ApplicationCore,
  engine: EngineFacade,
  { installationKey }: InstallationVault,
) {
  const { factories, folders, log } = core;
  const { finished, abandoned, brokeOff } = await factories
    .finishRestore({ engine, paths: folders, installationKey })
    .catch(endedAs('LOCAL_APP_START_FAILED'));
  // `finished` and `brokeOff` are tested independently, and `abandoned` last. An undone restore
  // gets a code of its own, so it can be told apart from one that failed.
  if (finished) {
    log('an interrupted restore was finished');
    await tellEnded(core, doneOf('restore'));
  }
  if (brokeOff) {
    log('an interrupted restore came to nothing');
    await tellEnded(core, refusalOf('restore', OPERATION_FAILED.restore));
  }
  if (!abandoned) return;
  log('an interrupted restore was undone: its restored files were gone');
  await tellEnded(core, refusalOf('restore', 'LOCAL_RESTORE_UNDONE'));
}

async function migrate(
  { folders, store, made, options }: ApplicationCore,
  engine: EngineFacade,
  vault: InstallationVault,
): Promise<(pause: string) => string> {
  // Kept in `made`, so a retried start does not load the chain again. It is loaded before the test
  // for a database, which means a first run fills it too.
  made.chain ??= await engine.loadRepositoryMigrationChain(options.config.layout.migrationsRoot);
  // On a first run there is nothing to migrate. Returning before the bar is used keeps the phase
  // from turning to 'updating'.
  if (!engine.localDatabaseExists(folders.engineRoot)) {
    return pause => `no workspace database yet: nothing to update (${pause})`;
  }
  const bar = updateProgressBar(store);
  const { upgraded, applied, removedBackups } = await engine.upgradeLocalWorkspace({
    root: folders.engineRoot,
    fileStoreRoot: folders.fileStorageRoot,
    keys: engineKeysFrom(vault.installationKey),
    chain: made.chain,
    backupFolder: folders.upgradeBackups,
    recoveryRecord: vault.recoveryRecordBytes(),
    onProgress: bar.phase,
    onWorkspaceProgress: bar.step,
  });
  // The phase is 'updating' only if the engine reported progress. It goes back to 'starting'
  // because the start still has steps ahead; if the upgrade throws, startStopped clears both
  // progress fields instead.
  if (store.current().phase === 'updating') {
    store.set({ phase: 'starting', updateStep: null, updateProgress: null });
  }
  if (!upgraded) return pause => `the database is up to date (${pause})`;
  const removed = `${removedBackups.length} older update backups removed`;
  return pause => `the workspace was updated (${applied.length} steps; ${removed}; ${pause})`;
}

/** Turns byte counts into few changes of the state: one for each whole percent. */
export function updateProgressBar(store: StateStore) {
  // Step and percent of the last published report. A repeated key means that the window would show
  // nothing new.
  let lastKey = '';
  return {
    phase({ phase, done, total }: { readonly phase: string } & Partial<Progress>): void {
      // A new phase forgets the key, so its first step report is published even if step and
      // percent equal the last ones.
      lastKey = '';
      // Counts are shown only for 'migrating' and only when both are whole numbers; otherwise the
      // phase appears without a bar.
      const counts = phase === 'migrating' && Number.isInteger(done) && Number.isInteger(total);
      const updateProgress = counts ? progressOf(done, total) : null;
      store.set({ phase: 'updating', updateStep: phase, updateProgress });
    },
    step({ step, done, total }: { readonly step: string } & Partial<Progress>): void {
      const updateProgress = progressOf(done, total);
      // With a total of 2000, done 1000 to 1019 all give 50, so twenty reports make one change;
      // 1020 gives 51. Without usable counts '-' stands in, which allows one change for each step.
      const percent = updateProgress
        ? Math.floor((updateProgress.done * 100) / updateProgress.total)
        : '-';
      const key = `${step}:${percent}`;
      if (key === lastKey) return;
      lastKey = key;
      // `updateStep` is left alone and keeps the phase reported last.
      store.set({ phase: 'updating', updateProgress });
    },
  };
}

function progressOf(done: number | undefined, total: number | undefined): Progress | null {
  if (done === undefined || total === undefined) return null;
  // A total of 0 is refused, as the percentage divides by it. A count beyond the total is cut: 12
  // of 10 becomes 10 of 10, so the bar never passes 100 percent.
  if (!Number.isFinite(done) || !Number.isFinite(total) || done < 0 || total <= 0) return null;
  return Object.freeze({ done: Math.min(done, total), total });
}

/** A worker that ended leaves no reason: the step that needed it names one. */
function endedAs(code: string) {
  // Other errors are thrown unchanged and keep their own codes; the return type `never` leaves the
  // type of the awaited result untouched.
  return (error: unknown): never => {
    throw isEngineWorkerEnded(error) ? new StartStopped(code) : error;
  };
}
