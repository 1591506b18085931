import type { SupervisorPhase } from '../programs/supervisor/supervisor-state.ts';
import type { OperationEvent } from './operation-events.ts';
import type { Cause } from './workspace-backup-errors.ts';

export interface OperationRequest {
  readonly archivePath: string;
  readonly onEvent?: ((event: OperationEvent) => void) | undefined;
  /** Hears how it ended before the workspace is back, which takes its time. */
  readonly onEnded?: ((result: BackupResult | RestoreResult) => Promise<unknown>) | undefined;
  readonly signal?: AbortSignal | undefined;
}

interface Restarted {
  /** The phase that the programs' start reached; null when the operation did not start them. */
  readonly restarted: SupervisorPhase | null;
}

export interface OperationRefusal extends Cause, Restarted {
  readonly ok: false;
  /** Whether the programs had been stopped for the operation. */
  readonly stopped: boolean;
}

export interface BackupDone extends Restarted {
  readonly ok: true;
  readonly databaseFiles: number;
  readonly objects: number;
  readonly objectBytes: number;
  readonly damagedObjects: number;
  readonly archiveBytes: number;
}

export interface RestoreDone extends Restarted {
  readonly ok: true;
  readonly databaseFiles: number;
  readonly objects: number;
  readonly damagedObjects: number;
  readonly previousStoreKept: boolean;
}

export type BackupResult = BackupDone | OperationRefusal;
export type RestoreResult = RestoreDone | OperationRefusal;

export function refusal(cause: Cause, stopped = false): OperationRefusal {
  return Object.freeze({ ok: false, ...cause, stopped, restarted: null });
}
