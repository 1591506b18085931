/*
 * Wraps an installation key with AES-256-GCM under a key derived from recovery material, and turns
 * the result into a fixed-size record and back. Decoding checks the digest and layout without any
 * key, so damage is found before a recovery key matters; opening then parses the typed key,
 * derives the wrapping key and unwraps. Creating, encoding and opening all build the header
 * through one function, so its bytes must stay identical for existing records to open. Derived
 * keys and parsed material are wiped here, while the returned installation key belongs to the
 * caller.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { SECRET_BYTES } from '../../../../shared/contracts/local-constants.ts';
import { sameSecret, wipe } from '../../../../shared/secret-bytes.ts';
import { sha256 } from '../../../../shared/sha256.ts';
import { isUuid } from '../../../../shared/strict-read.ts';
import {
  deriveKey,
  installationKeyId,
  KEY_ID_BYTES,
  requireInstallationKey,
} from '../purpose-keys.ts';
import { LocalShellError } from '../shell-error.ts';
import { MATERIAL_BYTES, parseRecoveryKey } from './recovery-key.ts';

/**
 * The installation key wrapped under the recovery key. In its 113 bytes:
 *
 *     "KLRK"  version  installation id  created at  key check | nonce  wrapped key  tag | digest
 *        4       1           16             8          16     |   12       32       16  |    8
 *
 * All before the first bar is authenticated by the wrap; the digest covers all before it.
 */
export interface RecoveryRecord {
  readonly installationId: string;
  /** Milliseconds since 1970. */
  readonly createdAt: number;
  /** The installation key's id, by which a record is known to be this installation's. */
  readonly keyCheck: Buffer;
  readonly nonce: Buffer;
  readonly wrappedKey: Buffer;
  readonly tag: Buffer;
}

export const RECORD_VERSION = 1;
/**
 * The decoder slices at literal offsets that follow from these sizes: a header of 45, then 12 + 32
 * + 16 + 8, makes 113. A changed size needs new offsets, a new total and a new version.
 */
export const FIELD_BYTES = Object.freeze({
  keyCheck: KEY_ID_BYTES,
  nonce: 12,
  wrappedKey: SECRET_BYTES,
  tag: 16,
  digest: 8,
});

export function createRecoveryRecord({
  installationKey,
  recoveryMaterial,
  installationId,
  createdAt,
}: {
  readonly installationKey: Uint8Array;
  readonly recoveryMaterial: Uint8Array;
  readonly installationId: string;
  readonly createdAt: number;
}): RecoveryRecord {
  requireInstallationKey(installationKey);
  const keyCheck = Buffer.from(installationKeyId(installationKey), 'base64url');
  // Built before the wrapping key exists, so a bad id or time throws while there is nothing to
  // wipe.
  const header = headerOf({ installationId, createdAt, keyCheck });
  const wrappingKey = wrappingKeyOf(recoveryMaterial, installationId);
  try {
    // The same material and installation id give the same wrapping key again, and GCM fails badly
    // when a nonce repeats under one key, so each wrap draws its own.
    const nonce = randomBytes(FIELD_BYTES.nonce);
    const cipher = createCipheriv(CIPHER, wrappingKey, nonce).setAAD(header);
    const wrappedKey = Buffer.concat([cipher.update(installationKey), cipher.final()]);
    const tag = cipher.getAuthTag();
    return Object.freeze({ installationId, createdAt, keyCheck, nonce, wrappedKey, tag });
  } finally {
    wipe(wrappingKey);
  }
}

/** The installation key, which the caller wipes. */
function unwrapRecoveryRecord(record: RecoveryRecord, recoveryMaterial: Uint8Array): Buffer {
  const installationKey = unwrap(record, recoveryMaterial);
  const keyCheck = Buffer.from(installationKeyId(installationKey), 'base64url');
  // The tag has already vouched for the header by now; this compares the unwrapped key itself with
  // the id stored beside it, and a mismatch is blamed on the record, not on the typed key.
  if (sameSecret(keyCheck, record.keyCheck)) return installationKey;
  wipe(installationKey);
  throw new LocalShellError('LOCAL_RECOVERY_RECORD_DAMAGED');
}

/** The same for a key as the person typed it. */
export function openWithRecoveryKey(record: RecoveryRecord, typed: unknown): Buffer {
  const material = parseRecoveryKey(typed);
  try {
    return unwrapRecoveryRecord(record, material);
  } finally {
    wipe(material);
  }
}

export function encodeRecoveryRecord(record: RecoveryRecord): Buffer {
  // A nonce of 13 bytes would shift all that follows by one, and the digest would still match. The
  // key check's length is tested in headerOf.
  const { nonce, wrappedKey, tag } = record;
  if (
    nonce.length !== FIELD_BYTES.nonce ||
    wrappedKey.length !== FIELD_BYTES.wrappedKey ||
    tag.length !== FIELD_BYTES.tag
  ) {
    throw new Error('A recovery record field has the wrong length.');
  }
  const body = Buffer.concat([headerOf(record), nonce, wrappedKey, tag]);
  return Buffer.concat([body, digestOf(body)]);
}

/** Reads the version before the length: a later form may be longer and is not damaged. */
export function decodeRecoveryRecord(bytes: unknown): RecoveryRecord {
  // 13 is the magic's 4 bytes, the version's 1 and the digest's 8: the least that must be there
  // before the version can be judged.
  if (!(bytes instanceof Uint8Array) || bytes.length < SHORTEST_BYTES) throw damaged();
  // The returned fields are views into this copy, so later changes to the caller's bytes cannot
  // reach the record.
  const copy = Buffer.from(bytes);
  const body = copy.subarray(0, -FIELD_BYTES.digest);
  if (!sameSecret(digestOf(body), copy.subarray(body.length))) throw damaged();
  if (copy.toString('latin1', 0, MAGIC.length) !== MAGIC) throw damaged();
  // A later form is recognised only if it keeps the magic, the version in the fifth byte and the
  // closing digest; otherwise it counts as damaged.
  if (copy[MAGIC.length] !== RECORD_VERSION) {
    throw new LocalShellError('LOCAL_RECOVERY_RECORD_UNSUPPORTED');
  }
  if (copy.length !== RECORD_BYTES) throw damaged();
  const createdAt = copy.readBigUInt64BE(21);
  // Compared as a BigInt, since a 64-bit value above 2^53 could be rounded by Number. Anything
  // within the limit converts exactly.
  if (createdAt > BigInt(LAST_TIME)) throw damaged();
  return Object.freeze({
    installationId: uuidOf(copy.subarray(5, 21)),
    createdAt: Number(createdAt),
    keyCheck: copy.subarray(29, 45),
    nonce: copy.subarray(45, 57),
    wrappedKey: copy.subarray(57, 89),
    tag: copy.subarray(89, 105),
  });
}

/** Names one record exactly: a new record always has a new id. */
export function recoveryRecordId(record: RecoveryRecord): string {
  return sha256(encodeRecoveryRecord(record)).subarray(0, 16).toString('base64url');
}

/** The digest that also stands in the record's text form. */
export function recoveryRecordDigest(record: RecoveryRecord): Buffer {
  return encodeRecoveryRecord(record).subarray(-FIELD_BYTES.digest);
}

const MAGIC = 'KLRK';
const RECORD_BYTES = 113;
const SHORTEST_BYTES = 13;
const CIPHER = 'aes-256-gcm';
/** The end of the year 9999, after which a time no longer fits the text form. */
const LAST_TIME = 253_402_300_799_999;

function headerOf({
  installationId,
  createdAt,
  keyCheck,
}: Pick<RecoveryRecord, 'installationId' | 'createdAt' | 'keyCheck'>): Buffer {
  if (!isUuid(installationId)) throw new Error('An installation id must be a lower-case UUID.');
  if (!Number.isInteger(createdAt) || createdAt < 0 || createdAt > LAST_TIME) {
    throw new Error('A recovery record needs a creation time after 1970.');
  }
  if (keyCheck.length !== FIELD_BYTES.keyCheck) throw new Error('A key check value is 16 bytes.');
  const time = Buffer.alloc(8);
  time.writeBigUInt64BE(BigInt(createdAt));
  const start = Buffer.from([...Buffer.from(MAGIC), RECORD_VERSION]);
  return Buffer.concat([start, bytesOfUuid(installationId), time, keyCheck]);
}

function wrappingKeyOf(recoveryMaterial: Uint8Array, installationId: string): Buffer {
  if (recoveryMaterial.length !== MATERIAL_BYTES) {
    throw new Error('Recovery key material must be 19 bytes.');
  }
  // The installation id goes into the derivation, so a wrapping key is tied to one installation as
  // well as to the recovery key.
  return deriveKey(recoveryMaterial, bytesOfUuid(installationId), '/recovery-wrap');
}

function unwrap(record: RecoveryRecord, recoveryMaterial: Uint8Array): Buffer {
  const wrappingKey = wrappingKeyOf(recoveryMaterial, record.installationId);
  let installationKey: Buffer | null = null;
  try {
    const decipher = createDecipheriv(CIPHER, wrappingKey, record.nonce)
      .setAAD(headerOf(record))
      .setAuthTag(record.tag);
    installationKey = decipher.update(record.wrappedKey);
    // Throws when the tag does not match. Until then the bytes from update are unverified, so they
    // are returned only after this call and wiped in the catch.
    decipher.final();
    return installationKey;
  } catch {
    wipe(installationKey);
    throw new LocalShellError('LOCAL_RECOVERY_KEY_WRONG');
  } finally {
    wipe(wrappingKey);
  }
}

function bytesOfUuid(uuid: string): Buffer {
  // Node's hex decoding stops silently at the first character that is not hex, so the fixed 16
  // bytes depend on a well-formed UUID.
  return Buffer.from(uuid.replaceAll('-', ''), 'hex');
}

function uuidOf(bytes: Buffer): string {
  return bytes.toString('hex').replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5');
}

function digestOf(body: Buffer): Buffer {
  return sha256(body).subarray(0, FIELD_BYTES.digest);
}

function damaged(): LocalShellError {
  return new LocalShellError('LOCAL_RECOVERY_RECORD_DAMAGED');
}
