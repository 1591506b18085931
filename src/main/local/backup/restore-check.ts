import type { ArchiveHead } from '../../../shared/contracts/engine-module.ts';
import { wipe } from '../../../shared/secret-bytes.ts';
import { deriveLocalKey, installationKeyId, sameKeyId } from '../vault/purpose-keys.ts';
import { decodeRecoveryRecord } from '../vault/recovery/recovery-record.ts';
import { rootsOf, type WorkspaceBackupOptions } from './backup-options.ts';
import { type Cause, causeOf, engineCodeOf, RESTORE_CODES } from './workspace-backup-errors.ts';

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
  let head: ArchiveHead;
  try {
    head = await engine.inspectWorkspaceArchive(archivePath);
  } catch (error) {
    const engineCode = engineCodeOf(error);
    const newer = engineCode === 'LOCAL_ENGINE_MADE_BY_NEWER_VERSION';
    const code = newer ? 'LOCAL_RESTORE_ARCHIVE_NEWER' : 'LOCAL_RESTORE_ARCHIVE_DAMAGED';
    return { code, engineCode };
  }
  if (head.format !== WHOLE_WORKSPACE) {
    return { code: 'LOCAL_RESTORE_ARCHIVE_DATABASE_ONLY', engineCode: null };
  }
  const foreign = head.recoveryRecord && ownerRefusal(head.recoveryRecord, installationKey());
  if (foreign) return foreign;

  const backupKey = deriveLocalKey(installationKey(), 'backup');
  try {
    const { schema, expected } = await engine.readWorkspaceArchiveSummary(archivePath, backupKey);
    if (schema && schema.migrationCount > migrations.summary.migrationCount) {
      return { code: 'LOCAL_RESTORE_ARCHIVE_NEWER', engineCode: 'LOCAL_ENGINE_SCHEMA_NEWER' };
    }
    if (!engine.workspaceRestoreSpace({ ...rootsOf(paths), expected }).enough) {
      return { code: 'LOCAL_RESTORE_NOT_ENOUGH_SPACE', engineCode: 'LOCAL_ENGINE_NO_SPACE' };
    }
    return null;
  } catch (error) {
    return causeOf(error, RESTORE_CODES);
  } finally {
    wipe(backupKey);
  }
}

/** The recovery record names the installation key that can open the backup. */
function ownerRefusal(recoveryRecord: Uint8Array, installationKey: Uint8Array): Cause | null {
  try {
    const { keyCheck } = decodeRecoveryRecord(recoveryRecord);
    if (sameKeyId(keyCheck.toString('base64url'), installationKeyId(installationKey))) return null;
    return { code: 'LOCAL_RESTORE_ARCHIVE_FOREIGN', engineCode: null };
  } catch {
    return { code: 'LOCAL_RESTORE_ARCHIVE_DAMAGED', engineCode: null };
  }
}
