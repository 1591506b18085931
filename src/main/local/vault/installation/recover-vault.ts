/*
 * Inspects a vault folder without unsealing it, begins one from a backup's recovery record, and
 * restores the installation key from such a record and the typed recovery key. A recovery first
 * reads the files, checks that the record belongs to them and that the present key file doesn't
 * already serve, and opens the record. Only then does it write, with the key file last, so that a
 * run cut short leaves the earlier key file in place and can be repeated. The key itself is wiped
 * at the end, whatever the outcome.
 */
import { join } from 'node:path';
import {
  AtomicTargetExistsError,
  keepCopyNoReplace,
  makeFolderDurably,
} from '../../../../shared/atomic-file.ts';
import { SECRET_BYTES } from '../../../../shared/contracts/local-constants.ts';
import { wipe } from '../../../../shared/secret-bytes.ts';
import { type KeyStore, requireProtectedKeyStore } from '../key-store.ts';
import { installationKeyId, sameKeyId } from '../purpose-keys.ts';
import {
  acknowledgementToJson,
  readAcknowledgedIds,
  readRecoveryRecordFile,
  recordBelongsTo,
  recoveryRecordToJson,
  recoveryStatusOf,
  usableRecord,
} from '../recovery/recovery-files.ts';
import { openWithRecoveryKey, type RecoveryRecord } from '../recovery/recovery-record.ts';
import { LocalShellError } from '../shell-error.ts';
import { keepNeverBound } from './first-binding.ts';
import {
  buildEnvelope,
  jsonFile,
  ownerOf,
  readSealed,
  VAULT_FILES,
  vaultFolder,
} from './vault-files.ts';

/** Tells without the key store whether a recovery key could bring the installation back. */
export async function inspectInstallationVault({ directory }: { readonly directory: string }) {
  const files = vaultFolder(directory);
  const recordBytes = await files.read('record');
  const keyBytes = await files.read('installationKey');
  const reading = readRecoveryRecordFile(await files.read('recoveryRecord'));
  const acknowledged = readAcknowledgedIds(await files.read('recoveryAcknowledged'));
  const owner = ownerOf(recordBytes, keyBytes);
  // A damaged recovery record still counts as present; `none` needs all three files to be missing.
  const present = recordBytes !== null || keyBytes !== null || reading.state !== 'absent';
  return Object.freeze({
    installation: present ? 'present' : 'none',
    installationId:
      owner.installationId ?? usableRecord(reading, owner)?.record.installationId ?? null,
    keyFile: keyBytes === null ? 'absent' : 'present',
    ...recoveryStatusOf(reading, acknowledged, owner),
  });
}

/** Begins the vault of an installation that another computer made, as far as its backup tells. */
export async function beginRecoveredVault(
  directory: string,
  record: RecoveryRecord,
  platform?: NodeJS.Platform,
): Promise<void> {
  await makeFolderDurably(directory);
  const text = jsonFile(recoveryRecordToJson(record));
  // Only the recovery record is written. Until `recoverWithKey` has run, an opening finds this
  // trace without a key and refuses with `LOCAL_KEY_MISSING` instead of making a new installation.
  await vaultFolder(directory, platform).write('recoveryRecord', text, { noReplace: true });
}

/**
 * Brings the installation key back with the recovery key and seals it for this computer. Refuses
 * before anything is written; a failure while writing can be repeated with the same key.
 */
export async function recoverWithKey({
  directory,
  keyStore,
  recoveryKey,
  now = Date.now,
  platform,
}: {
  readonly directory: string;
  readonly keyStore: KeyStore;
  readonly recoveryKey: string;
  readonly now?: (() => number) | undefined;
  readonly platform?: NodeJS.Platform | undefined;
}) {
  requireProtectedKeyStore(keyStore);
  const files = vaultFolder(directory, platform);
  const recordBytes = await files.read('record');
  const keyBytes = await files.read('installationKey');
  const { record, recordId } = requireRecord(await files.read('recoveryRecord'));
  if (!recordBelongsTo(record, ownerOf(recordBytes, keyBytes))) {
    throw new LocalShellError('LOCAL_RECOVERY_RECORD_FOREIGN');
  }
  // Without this a needless recovery would replace a key file that works.
  if (opensAlready(keyStore, keyBytes, record)) {
    throw new LocalShellError('LOCAL_RECOVERY_NOT_NEEDED');
  }
  const { installationId } = record;
  // Stands before the `try`, as there is no key to wipe until it returns.
  const key = openWithRecoveryKey(record, recoveryKey);
  try {
    // One moment serves the envelope, the acknowledgement and the dated name of the old key file.
    const at = now();
    // Sealed before the first write, so that a key store that fails here leaves the folder as it
    // was.
    const envelope = buildEnvelope(keyStore, 'installation-key', installationId, key, at);
    // First, so that the next opening adopts the key together with the recovery key just used.
    await files.write('recoveryAcknowledged', jsonFile(acknowledgementToJson([recordId], at)));
    // Must come before the key file. If a run stopped between the two in the other order, the next
    // one would end at `LOCAL_RECOVERY_NOT_NEEDED` and the mark would keep its old seal.
    await keepNeverBound({ files, keyStore, now }, installationId);
    // The earlier key file is never deleted.
    const previousKeyFileKeptAs =
      keyBytes && (await keepUnderDatedName(directory, VAULT_FILES.installationKey, at));
    // Replaces only a file that was read above and has been copied; where there was none, one that
    // has appeared meanwhile is not overwritten.
    await files.write('installationKey', envelope, { noReplace: keyBytes === null });
    return Object.freeze({ installationId, keyId: installationKeyId(key), previousKeyFileKeptAs });
  } finally {
    wipe(key);
  }
}

/** Keeps a copy of the file under its first free dated name and answers that name. */
async function keepUnderDatedName(directory: string, name: string, at: number): Promise<string> {
  // Windows allows no colon in a file name. The first try uses the bare stamp, the second adds
  // `-2`, the last `-99`.
  const stamp = new Date(at).toISOString().replace(/[-:.]/g, '');
  for (let attempt = 1; attempt <= DATED_NAMES; attempt += 1) {
    const kept = `${name}.replaced-${stamp}${attempt === 1 ? '' : `-${attempt}`}`;
    try {
      await keepCopyNoReplace(join(directory, name), join(directory, kept));
      return kept;
    } catch (error) {
      // Only a taken name leads to the next number. Any other failure ends the recovery before the
      // old key file is replaced.
      if (!(error instanceof AtomicTargetExistsError)) throw error;
    }
  }
  throw new Error('There is no free name to keep the previous key file under.');
}

const DATED_NAMES = 99;

function requireRecord(bytes: Buffer | null) {
  const reading = readRecoveryRecordFile(bytes);
  // Past this return only the failing states are left, and each of them needs its entry in the
  // table below.
  if (reading.state === 'ok') return reading;
  throw new LocalShellError(RECORD_REFUSALS[reading.state]);
}

const RECORD_REFUSALS = {
  absent: 'LOCAL_RECOVERY_NONE',
  unsupported: 'LOCAL_RECOVERY_RECORD_UNSUPPORTED',
  damaged: 'LOCAL_RECOVERY_RECORD_DAMAGED',
} as const;

function opensAlready(
  keyStore: KeyStore,
  keyBytes: Buffer | null,
  { installationId, keyCheck }: RecoveryRecord,
): boolean {
  const reading = readSealed(keyStore, keyBytes, 'installation-key', installationId);
  // A key file that can't be unsealed here is the very case for a recovery.
  if (!reading.ok) return false;
  const { value } = reading;
  // Unsealing alone is not enough: the id derived from the key must equal the record's check
  // value, or the file holds some other key and the recovery goes ahead.
  const own =
    value.length === SECRET_BYTES &&
    sameKeyId(installationKeyId(value), keyCheck.toString('base64url'));
  wipe(value);
  return own;
}
