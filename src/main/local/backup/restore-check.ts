import { wipe } from '../../../shared/secret-bytes.ts';
import type { EngineFacade } from '../engine/engine-facade.ts';
import { deriveLocalKey, installationKeyId, sameKeyId } from '../vault/purpose-keys.ts';
import { decodeRecoveryRecord, type RecoveryRecord } from '../vault/recovery/recovery-record.ts';
import { isLocalShellError } from '../vault/shell-error.ts';
import { rootsOf, type WorkspaceBackupOptions } from './backup-options.ts';
import {
  type Cause,
  causeOf,
  engineCodeOf,
  RESTORE_CODES,
  WorkspaceOperationError,
} from './workspace-backup-errors.ts';

/** The format of a backup that holds the files as well as the database. */
const WHOLE_WORKSPACE = 3;

type RestoreCheck = Pick<WorkspaceBackupOptions, 'engine' | 'paths' | 'installationKey' | 'chain'>;

/** Why the backup cannot be restored here, judged without stopping anything; null when it can. */
export async function restoreRefusal(
  archivePath: string,
  { engine, paths, installationKey, chain }: RestoreCheck,
): Promise<Cause | null> {
  const migrations = chain?.();
  if (!migrations) return { code: 'LOCAL_RESTORE_FAILED', engineCode: null };
  const judge = async (backupKey: Uint8Array): Promise<Cause | null> => {
    const record = await recordInBackup(engine, archivePath);
    if (record && !opensWith(record, installationKey())) {
      return { code: 'LOCAL_RESTORE_ARCHIVE_FOREIGN', engineCode: null };
    }
    const { schema, expected } = await engine.readWorkspaceArchiveSummary(archivePath, backupKey);
    if (schema && schema.migrationCount > migrations.summary.migrationCount) {
      return { code: 'LOCAL_RESTORE_ARCHIVE_NEWER', engineCode: 'LOCAL_ENGINE_SCHEMA_NEWER' };
    }
    if (!engine.workspaceRestoreSpace({ ...rootsOf(paths), expected }).enough) {
      return { code: 'LOCAL_RESTORE_NOT_ENOUGH_SPACE', engineCode: 'LOCAL_ENGINE_NO_SPACE' };
    }
    return null;
  };
  return withBackupKey(installationKey(), judge).catch(error => causeOf(error, RESTORE_CODES));
}

/** The same after its whole file was read, which may take long: only the end shows that it has one. */
export async function wholeBackupRefusal(
  archivePath: string,
  options: RestoreCheck,
  signal: AbortSignal,
): Promise<Cause | null> {
  const refusal = await restoreRefusal(archivePath, options);
  if (refusal) return refusal;
  return withBackupKey(options.installationKey(), async backupKey => {
    await options.engine.checkLocalWorkspaceArchive({ archivePath, backupKey, signal });
    return null;
  }).catch(error => causeOf(error, RESTORE_CODES));
}

/** When it was made, as itself tells: a copy of its file may be younger. Null where it doesn't. */
export function backupTime(
  archivePath: string,
  { engine, installationKey }: Pick<RestoreCheck, 'engine' | 'installationKey'>,
): Promise<number | null> {
  const read = (backupKey: Uint8Array) =>
    engine.readWorkspaceArchiveSummary(archivePath, backupKey).then(({ madeAt }) => madeAt ?? null);
  return withBackupKey(installationKey(), read).catch(() => null);
}

/** Reads what only the key of the backup's own installation opens. */
export async function withBackupKey<T>(
  installationKey: Uint8Array,
  read: (backupKey: Uint8Array) => Promise<T>,
): Promise<T> {
  const backupKey = deriveLocalKey(installationKey, 'backup');
  try {
    return await read(backupKey);
  } finally {
    wipe(backupKey);
  }
}

/** All that a backup tells without a key; null when it has no recovery record. */
export async function recordInBackup(
  engine: Pick<EngineFacade, 'inspectWorkspaceArchive'>,
  archivePath: string,
): Promise<RecoveryRecord | null> {
  const { format, recoveryRecord } = await engine
    .inspectWorkspaceArchive(archivePath)
    .catch(error => {
      const engineCode = engineCodeOf(error);
      const newer = engineCode === 'LOCAL_ENGINE_MADE_BY_NEWER_VERSION';
      const code = newer ? 'LOCAL_RESTORE_ARCHIVE_NEWER' : 'LOCAL_RESTORE_ARCHIVE_DAMAGED';
      throw new WorkspaceOperationError(code, engineCode);
    });
  if (format !== WHOLE_WORKSPACE) {
    throw new WorkspaceOperationError('LOCAL_RESTORE_ARCHIVE_DATABASE_ONLY');
  }
  try {
    return recoveryRecord ? decodeRecoveryRecord(recoveryRecord) : null;
  } catch (error) {
    // Called damaged, it might be thrown away.
    const newer = isLocalShellError(error, 'LOCAL_RECOVERY_RECORD_UNSUPPORTED');
    throw new WorkspaceOperationError(
      newer ? 'LOCAL_RESTORE_ARCHIVE_NEWER' : 'LOCAL_RESTORE_ARCHIVE_DAMAGED',
    );
  }
}

/** The recovery record names the installation key that can open the backup. */
function opensWith({ keyCheck }: RecoveryRecord, installationKey: Uint8Array): boolean {
  return sameKeyId(keyCheck.toString('base64url'), installationKeyId(installationKey));
}
