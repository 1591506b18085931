import type { WorkspaceRoots } from '../../../shared/contracts/engine-module.ts';
import type { EngineFacade, MigrationChain } from '../engine/engine-facade.ts';
import type { RestartableProcesses } from '../programs/supervisor/restartable-processes.ts';
import type { AccountInBackup } from './account-in-backup.ts';
import { engineKeysFrom } from './engine-keys.ts';

export interface WorkspaceBackupOptions {
  readonly engine: EngineFacade;
  readonly processes: Pick<RestartableProcesses, 'start' | 'stop'>;
  readonly paths: WorkspacePaths;
  /** The open vault's own key: it is read, never kept or wiped. */
  readonly installationKey: () => Uint8Array;
  readonly recoveryRecord: () => Uint8Array | null;
  /** Whether the person has written the recovery key down. */
  readonly recoveryConfirmed?: (() => boolean) | undefined;
  /** What a new computer is told of the account to sign in to. */
  readonly account?: (() => Promise<AccountInBackup | null>) | undefined;
  /** This version's migrations, null until they were read. */
  readonly chain?: () => MigrationChain | null | undefined;
  /** Where the update after a restore keeps its own backup. */
  readonly upgradeBackupsFolder?: string | undefined;
  readonly allowAdvisoryLock?: boolean | undefined;
}

export interface WorkspacePaths {
  readonly engineRoot: string;
  readonly fileStorageRoot: string;
}

export function rootsOf({ engineRoot, fileStorageRoot }: WorkspacePaths): WorkspaceRoots {
  return { root: engineRoot, fileStoreRoot: fileStorageRoot };
}

/** What every operation on the stopped workspace is given. */
export function workspaceOf({
  paths,
  installationKey,
  allowAdvisoryLock,
}: Pick<WorkspaceBackupOptions, 'paths' | 'installationKey' | 'allowAdvisoryLock'>) {
  return { ...rootsOf(paths), keys: engineKeysFrom(installationKey()), allowAdvisoryLock };
}

/** A copy, since the vault's record is its own. */
export function recoveryRecordOf({ recoveryRecord }: WorkspaceBackupOptions): Uint8Array | null {
  const record = recoveryRecord();
  return record && Uint8Array.from(record);
}
