import { randomBytes } from 'node:crypto';
import { AtomicTargetExistsError } from '../../../../shared/atomic-file.ts';
import { SECRET_BYTES } from '../../../../shared/contracts/local-constants.ts';
import { wipe } from '../../../../shared/secret-bytes.ts';
import { installationKeyId, sameKeyId } from '../purpose-keys.ts';
import { LocalShellError } from '../shell-error.ts';
import { beginNeverBound } from './first-binding.ts';
import {
  buildEnvelope,
  type InstallationRecord,
  keyErrorFor,
  readInstallationRecord,
  readSealed,
} from './vault-files.ts';
import type { VaultOpening } from './vault-opening.ts';

export interface Installation extends InstallationRecord {
  /** Whoever holds the installation wipes it. */
  readonly key: Buffer;
  readonly origin:
    | 'created'
    /** Its key was there without an installation record, as after a crash while it was made. */
    | 'adopted'
    | 'record-invalid'
    | 'opened';
}

/**
 * Opens the installation's key, or makes one where nothing tells of an earlier installation: a new
 * key could never open an existing workspace.
 */
export async function openInstallationKey(
  opening: VaultOpening,
  workspaceExists: () => Promise<boolean>,
): Promise<Installation> {
  const { files, keyStore } = opening;
  const recordBytes = await files.read('record');
  const keyBytes = await files.read('installationKey');
  if (keyBytes === null) {
    const traces = recordBytes !== null || (await files.read('recoveryRecord')) !== null;
    if (traces || (await workspaceExists())) throw new LocalShellError('LOCAL_KEY_MISSING');
    return createInstallation(opening);
  }
  const record = readInstallationRecord(recordBytes);
  const reading = readSealed(
    keyStore,
    keyBytes,
    'installation-key',
    record?.installationId ?? null,
  );
  if (!reading.ok) throw keyErrorFor(reading.failure);
  const { value: key, envelope } = reading;
  try {
    if (key.length !== SECRET_BYTES) throw new LocalShellError('LOCAL_KEY_DAMAGED');
    const keyId = installationKeyId(key);
    if (record !== null && !sameKeyId(record.keyId, keyId)) {
      throw new LocalShellError('LOCAL_KEY_MISMATCH');
    }
    const { installationId, createdAt } = envelope;
    const found = recordBytes === null ? 'adopted' : 'record-invalid';
    return { installationId, createdAt, keyId, key, origin: record === null ? found : 'opened' };
  } catch (error) {
    wipe(key);
    throw error;
  }
}

async function createInstallation(opening: VaultOpening): Promise<Installation> {
  const { files, keyStore, now } = opening;
  // Before the key, which would otherwise be taken for one that a workspace needs.
  const installationId = await beginNeverBound(opening);
  const key = randomBytes(SECRET_BYTES);
  const at = now();
  try {
    const envelope = buildEnvelope(keyStore, 'installation-key', installationId, key, at);
    await files.write('installationKey', envelope, { noReplace: true });
  } catch (error) {
    wipe(key);
    const raced = error instanceof AtomicTargetExistsError;
    throw raced ? new LocalShellError('LOCAL_KEY_MISMATCH') : error;
  }
  const createdAt = new Date(at).toISOString();
  return { installationId, createdAt, keyId: installationKeyId(key), key, origin: 'created' };
}
