import type { WorkspaceBackupOptions } from './backup-options.ts';
import type { OperationEvents } from './operation-events.ts';
import {
  type BackupResult,
  type OperationRefusal,
  type RestoreResult,
  refusal,
} from './operation-results.ts';
import type { WorkspaceOperationCode } from './workspace-backup-errors.ts';

export interface StoppedWork<Result> {
  readonly result: Result;
  /** False when nothing may open the workspace before the next start of the application. */
  readonly mayStart: boolean;
}

/** Runs the work between the stop of the workspace's programs and their next start. */
export async function withProgramsStopped<Result extends BackupResult | RestoreResult>(
  processes: WorkspaceBackupOptions['processes'],
  busyCode: WorkspaceOperationCode,
  { tell }: OperationEvents,
  work: () => Promise<StoppedWork<Result>>,
): Promise<Result | OperationRefusal> {
  const startAgain = async <Ended extends BackupResult | RestoreResult>(ended: Ended) => {
    tell('starting');
    return { ...ended, restarted: await processes.start() };
  };
  tell('stopping');
  try {
    await processes.stop();
  } catch {
    return startAgain(refusal({ code: busyCode, engineCode: null }));
  }
  const { result, mayStart } = await work();
  return mayStart ? startAgain(result) : result;
}
