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
  /** Nothing may open the workspace before the next start of the application. */
  readonly staysStopped?: true;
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
  const { result, staysStopped } = await work();
  return staysStopped ? result : startAgain(result);
}
