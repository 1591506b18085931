import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import {
  flushFolder,
  readOptional,
  removeStaleTemporaryFiles,
  writeFileAtomic,
} from '../../../../shared/atomic-file.ts';
import { isString, oneOf, parseJson, readMembers } from '../../../../shared/strict-read.ts';
import type { VaultOwner } from '../recovery/recovery-files.ts';
import { type SealedFailure, sealedEnvelopes } from '../sealed-line.ts';
import { LocalShellError } from '../shell-error.ts';

export const VAULT_FILES = Object.freeze({
  record: 'installation.json',
  installationKey: 'installation-key.sealed',
  certificateKey: 'certificate-key.sealed',
  certificate: 'certificate.pem',
  recoveryRecord: 'recovery-record.json',
  recoveryAcknowledged: 'recovery-acknowledged.json',
  neverBound: 'never-bound.sealed',
});

const RETIRED_VAULT_FILES = Object.freeze({ requestSecret: 'request-secret.sealed' });

export type VaultFile = keyof typeof VAULT_FILES;

export type VaultFolder = ReturnType<typeof vaultFolder>;

export function vaultFolder(directory: string, platform?: NodeJS.Platform) {
  return Object.freeze({
    read: (file: VaultFile) => readOptional(join(directory, VAULT_FILES[file])),
    write: (file: VaultFile, content: string, { noReplace = false } = {}) =>
      writeFileAtomic(join(directory, VAULT_FILES[file]), content, {
        mode: OPEN_FILES.includes(file) ? 0o644 : 0o600,
        noReplace,
        platform,
      }),
    async remove(file: VaultFile) {
      await rm(join(directory, VAULT_FILES[file]), { force: true });
      await flushFolder(directory, platform);
    },
    /** Answers how many leftovers of interrupted writes it removed. */
    async sweep() {
      const names = [...Object.values(VAULT_FILES), ...Object.values(RETIRED_VAULT_FILES)];
      return (await removeStaleTemporaryFiles(directory, names)).length;
    },
    /** Throws when there is none. */
    removeRetired: () => rm(join(directory, RETIRED_VAULT_FILES.requestSecret)),
  });
}

/** These hold no secret. */
const OPEN_FILES: readonly VaultFile[] = ['record', 'certificate'];

export const { buildEnvelope, parseEnvelope, readSealed } = sealedEnvelopes({
  format: 'kelvora-local-sealed',
  // The last one is read so that a leftover file is known for what it is; it is never written.
  purposes: ['installation-key', 'certificate-key', 'never-bound', 'request-secret'],
});

/** Why the installation key's file cannot be used; such a file is never replaced. */
export function keyErrorFor(failure: SealedFailure | 'absent'): LocalShellError {
  if (failure === 'unopenable') return new LocalShellError('LOCAL_KEY_UNOPENABLE');
  const foreign = failure === 'wrong-slot' || failure === 'wrong-installation';
  return new LocalShellError(foreign ? 'LOCAL_KEY_MISMATCH' : 'LOCAL_KEY_DAMAGED');
}

export interface InstallationRecord {
  readonly installationId: string;
  readonly createdAt: string;
  readonly keyId: string;
}

export function installationRecordText({ installationId, createdAt, keyId }: InstallationRecord) {
  return jsonFile({ format: RECORD_FORMAT, version: 1, installationId, createdAt, keyId });
}

/** Null also for a file that is there but says nothing usable. */
export function readInstallationRecord(bytes: Uint8Array | null): InstallationRecord | null {
  return bytes && readMembers(parseJson(bytes), RECORD);
}

/** Whom a vault belongs to, as far as its files tell without the key store. */
export function ownerOf(recordBytes: Uint8Array | null, keyBytes: Uint8Array | null): VaultOwner {
  const record = readInstallationRecord(recordBytes);
  if (record !== null) return { installationId: record.installationId, keyId: record.keyId };
  const envelope = keyBytes && parseEnvelope(keyBytes);
  const own = envelope?.purpose === 'installation-key';
  return { installationId: own ? envelope.installationId : null, keyId: null };
}

export function jsonFile(value: object): string {
  return `${JSON.stringify(value, null, 2)}\n`;
}

const RECORD_FORMAT = 'kelvora-local-installation';
const RECORD = {
  format: oneOf([RECORD_FORMAT]),
  version: oneOf([1]),
  installationId: isString,
  createdAt: isString,
  keyId: isString,
};
