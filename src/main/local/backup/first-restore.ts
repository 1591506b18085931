import { join } from 'node:path';
import { makeFolderDurably, readOptional, writeFileAtomic } from '../../../shared/atomic-file.ts';
import { deleteTree } from '../../../shared/delete-tree.ts';
import { wipe } from '../../../shared/secret-bytes.ts';
import { accountFiles } from '../account/stored/account-files.ts';
import { workspaceFolders } from '../configuration/folders.ts';
import { DOCUMENTS_FILE } from '../documents/documents-record.ts';
import type { EngineFacade, MigrationChain } from '../engine/engine-facade.ts';
import { beginRecoveredVault, recoverWithKey } from '../vault/installation/recover-vault.ts';
import type { KeyStore } from '../vault/key-store.ts';
import { installationKeyId } from '../vault/purpose-keys.ts';
import {
  encodeRecoveryRecord,
  openWithRecoveryKey,
  type RecoveryRecord,
} from '../vault/recovery/recovery-record.ts';
import { localPinStore } from '../vault/unlock/pin-store.ts';
import { type AccountInBackup, accountInBackup, keepAccountOfBackup } from './account-in-backup.ts';
import { liesIn } from './backup-target.ts';
import { decideFirstRestore, swapPlaces } from './first-restore-swap.ts';
import { doneOf, operationNote } from './operation-note.ts';
import type { OperationRequest } from './operation-results.ts';
import { recordInBackup } from './restore-check.ts';
import { restoreWorkspace } from './restore-workspace.ts';
import {
  type Cause,
  causeOf,
  RESTORE_CODES,
  WorkspaceOperationError,
} from './workspace-backup-errors.ts';

interface FirstRestoreOptions {
  readonly engine: EngineFacade;
  readonly chain: MigrationChain | null;
  readonly keyStore: KeyStore;
  /** The folder of the workspace that nobody has used yet. */
  readonly local: string;
  readonly platform: NodeJS.Platform;
}

type Request = Pick<OperationRequest, 'onEvent' | 'signal'>;

export interface ForeignBackup {
  readonly archivePath: string;
  readonly record: RecoveryRecord;
}

/** Looks at a backup of another computer; rejects where no recovery key could ever bring it here. */
export async function readForeignBackup(
  { engine, local }: Pick<FirstRestoreOptions, 'engine' | 'local'>,
  archivePath: string,
): Promise<ForeignBackup> {
  // It would go with the folder that the restored workspace takes the place of.
  if (await liesIn(local, archivePath)) {
    throw new WorkspaceOperationError('LOCAL_BACKUP_TARGET_INSIDE_WORKSPACE');
  }
  const record = await recordInBackup(engine, archivePath);
  if (!record) throw new WorkspaceOperationError('LOCAL_RESTORE_NO_RECOVERY_RECORD');
  return Object.freeze({ archivePath, record });
}

/**
 * Restores it with its recovery key, beside the unused workspace; the next start puts it in that
 * one's place. Answers why it was refused, or null; a refusal leaves nothing behind.
 */
export async function restoreForeignBackup(
  options: FirstRestoreOptions,
  backup: ForeignBackup,
  recoveryKey: string,
  request?: Request,
): Promise<Cause['code'] | null> {
  const refused = await build(options, backup, recoveryKey, request).catch(error =>
    causeOf(error, RESTORE_CODES),
  );
  if (refused === null) return null;
  await deleteTree(swapPlaces(options.local).restoring).catch(() => {});
  return OTHER_WORDS[refused.code] ?? refused.code;
}

/** What the usual restore says of the workspace that it changes, said of one that is still to come. */
const OTHER_WORDS: Partial<Record<Cause['code'], Cause['code']>> = {
  LOCAL_RESTORE_ARCHIVE_FOREIGN: 'LOCAL_RESTORE_RECORD_MISMATCH',
  LOCAL_RESTORE_UNFINISHED: 'LOCAL_RESTORE_FAILED',
};

async function build(
  { engine, chain, keyStore, local, platform }: FirstRestoreOptions,
  { archivePath, record }: ForeignBackup,
  recoveryKey: string,
  request?: Request,
): Promise<Cause | null> {
  const folders = workspaceFolders(swapPlaces(local).restoring, platform);
  const { vault, engineRoot, fileStorageRoot, upgradeBackups } = folders;
  await deleteTree(folders.local);
  await beginRecoveredVault(vault, record, platform);
  await recoverWithKey({ directory: vault, keyStore, recoveryKey, platform });
  await makeFolderDurably(engineRoot);
  await makeFolderDurably(fileStorageRoot);

  const installationKey = openWithRecoveryKey(record, recoveryKey);
  let damagedFiles: number;
  let keyId: string;
  let account: AccountInBackup | null;
  try {
    const restored = await restoreWorkspace(
      {
        engine,
        processes: NO_PROGRAMS,
        paths: { engineRoot, fileStorageRoot },
        installationKey: () => installationKey,
        recoveryRecord: () => encodeRecoveryRecord(record),
        chain: () => chain,
        upgradeBackupsFolder: upgradeBackups,
      },
      { archivePath, ...request },
    );
    if (!restored.ok) return restored;
    damagedFiles = restored.damagedObjects;
    keyId = installationKeyId(installationKey);
    account = await accountInBackup(engine, archivePath, installationKey).catch(() => null);
  } finally {
    wipe(installationKey);
  }
  // The person has just accepted them on this computer.
  const accepted = await readOptional(join(local, DOCUMENTS_FILE));
  if (accepted) await writeFileAtomic(join(folders.local, DOCUMENTS_FILE), accepted);
  const { installationId } = record;
  const sealed = { keyStore, installationId, platform };
  const pins = localPinStore({ ...sealed, directory: folders.unlock, keyId });
  // Without it the next start asks for the recovery key again.
  await pins.keepRecoveryProof().catch(() => {});
  if (account) {
    const files = accountFiles({ ...sealed, directory: folders.account });
    await keepAccountOfBackup(account, pins, files).catch(() => {});
  }
  const result = { ...doneOf('restore', damagedFiles), newComputer: true } as const;
  await operationNote(folders.local).ended(result);
  await decideFirstRestore(local);
  return null;
}

/** Nothing runs on a workspace that is still being built. */
const NO_PROGRAMS = Object.freeze({ start: async () => 'idle' as const, stop: async () => {} });
