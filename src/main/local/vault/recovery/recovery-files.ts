/*
 * Translates the recovery record and its acknowledgement between JSON and memory, and judges from
 * both whether a vault has a confirmed recovery key. Reading comes first and yields a state
 * instead of an error; ownership is tested separately, against the installation id and key id that
 * the caller knows. The status functions then combine record, acknowledged ids and owner without
 * touching the disk, so a caller can ask again after each change to what it holds.
 */
import { sameSecret } from '../../../../shared/secret-bytes.ts';
import {
  base64urlOf,
  isInstant,
  isUuid,
  oneOf,
  parseJson,
  readMembers,
  text,
  whole,
} from '../../../../shared/strict-read.ts';
import { sameKeyId } from '../purpose-keys.ts';
import { isLocalShellError, LocalShellError } from '../shell-error.ts';
import {
  FIELD_BYTES,
  RECORD_VERSION,
  type RecoveryRecord,
  recoveryRecordDigest,
  recoveryRecordId,
} from './recovery-record.ts';

/**
 * 'ok' means well formed with a matching digest, not that the record belongs to this vault;
 * `usableRecord` decides that.
 */
type RecoveryRecordReading =
  | { readonly state: 'absent' | 'damaged' | 'unsupported' }
  | { readonly state: 'ok'; readonly record: RecoveryRecord; readonly recordId: string };

/** What a vault's files say about its recovery key. */
type RecoveryState =
  | 'none'
  /** Damaged, of a later version, or another installation's. */
  | 'unusable'
  | 'unconfirmed'
  | 'confirmed';

/** Whom a record must belong to; null where that is not known. */
export interface VaultOwner {
  readonly installationId: string | null;
  readonly keyId: string | null;
}

export function recoveryRecordToJson(record: RecoveryRecord) {
  return {
    format: RECORD_FORMAT,
    version: RECORD_VERSION,
    installationId: record.installationId,
    createdAt: new Date(record.createdAt).toISOString(),
    keyCheck: record.keyCheck.toString('base64url'),
    nonce: record.nonce.toString('base64url'),
    wrappedKey: record.wrappedKey.toString('base64url'),
    tag: record.tag.toString('base64url'),
    digest: recoveryRecordDigest(record).toString('base64url'),
  };
}

function recoveryRecordFromJson(value: unknown): RecoveryRecord {
  // Format and version are read before the other fields, so that a later version with a different
  // layout is told apart from a damaged file.
  const head = readMembers(value, { format: oneOf([RECORD_FORMAT]), version: whole(1) });
  if (head !== null && head.version > RECORD_VERSION) {
    throw new LocalShellError('LOCAL_RECOVERY_RECORD_UNSUPPORTED');
  }
  const fields = head && readMembers(value, FIELDS);
  // -1 stands for missing or malformed fields; an instant before 1970 also parses to a negative
  // number and is refused as damaged.
  const createdAt = fields ? Date.parse(fields.createdAt) : -1;
  if (fields === null || createdAt < 0) throw new LocalShellError('LOCAL_RECOVERY_RECORD_DAMAGED');
  const record = Object.freeze({
    installationId: fields.installationId,
    createdAt,
    keyCheck: Buffer.from(fields.keyCheck, 'base64url'),
    nonce: Buffer.from(fields.nonce, 'base64url'),
    wrappedKey: Buffer.from(fields.wrappedKey, 'base64url'),
    tag: Buffer.from(fields.tag, 'base64url'),
  });
  // The digest is recomputed from the decoded fields, so a mismatch is caught even where each
  // field is well formed by itself.
  if (!sameSecret(fields.digest, recoveryRecordDigest(record).toString('base64url'))) {
    throw new LocalShellError('LOCAL_RECOVERY_RECORD_DAMAGED');
  }
  return record;
}

export function readRecoveryRecordFile(bytes: Uint8Array | null): RecoveryRecordReading {
  if (bytes === null) return { state: 'absent' };
  try {
    const record = recoveryRecordFromJson(parseJson(bytes));
    return { state: 'ok', record, recordId: recoveryRecordId(record) };
  } catch (error) {
    // Every other error counts as damage. The distinction matters to `renew`, which overwrites a
    // damaged record but leaves an unsupported one alone.
    const later = isLocalShellError(error, 'LOCAL_RECOVERY_RECORD_UNSUPPORTED');
    return { state: later ? 'unsupported' : 'damaged' };
  }
}

/**
 * With a single id `earlierId` is undefined, and JSON.stringify leaves that member out; the reader
 * accepts its absence.
 */
export function acknowledgementToJson([recordId, earlierId]: AcknowledgedIds, now: number) {
  return {
    format: ACKNOWLEDGED_FORMAT,
    version: 1,
    recordId,
    earlierId,
    acknowledgedAt: new Date(now).toISOString(),
  };
}

/** The record that counts as confirmed, and the earlier one, whose place it may yet have to take. */
export type AcknowledgedIds = readonly string[];

/**
 * An absent or unreadable file gives an empty list, so a usable record then counts as unconfirmed
 * rather than failing the opening.
 */
export function readAcknowledgedIds(bytes: Uint8Array | null): AcknowledgedIds {
  const found = bytes && readMembers(parseJson(bytes), ACKNOWLEDGED, { earlierId: isRecordId });
  const { recordId, earlierId } = found ?? {};
  return [recordId, earlierId].filter(id => id !== undefined);
}

export type RecoveryStatus = ReturnType<typeof recoveryStatusOf>;

export function recoveryStatusOf(
  reading: RecoveryRecordReading,
  acknowledged: AcknowledgedIds,
  owner: VaultOwner,
) {
  const recovery = recoveryStateOf(reading, acknowledged, owner);
  const usable = usableRecord(reading, owner);
  // For example, acknowledged ids [B, A] with record A on disk give 'confirmed' and an unconfirmed
  // successor, because the first id is not A. Once record B is written, the same ids give
  // 'confirmed' without one.
  return Object.freeze({
    recovery,
    recoveryAcknowledged: recovery === 'confirmed',
    /** Of the usable record, as is its id. */
    recoveryCreatedAt: usable && new Date(usable.record.createdAt).toISOString(),
    recordId: usable?.recordId ?? null,
    /** The person may have written it down, and has not confirmed it: it opens nothing. */
    hasUnconfirmedSuccessor: recovery === 'confirmed' && acknowledged[0] !== usable?.recordId,
  });
}

export function recoveryStateOf(
  reading: RecoveryRecordReading,
  acknowledged: AcknowledgedIds,
  owner: VaultOwner,
): RecoveryState {
  if (reading.state === 'absent') return 'none';
  const usable = usableRecord(reading, owner);
  if (usable === null) return 'unusable';
  // Either id will do: a successor's id is stored beside the confirmed one before its record
  // replaces the old, so the state stays 'confirmed' on both sides of that write.
  const confirmed = acknowledged.some(id => sameSecret(id, usable.recordId));
  return confirmed ? 'confirmed' : 'unconfirmed';
}

/** A record whose recovery key can open the owner's installation. */
export function usableRecord(reading: RecoveryRecordReading, owner: VaultOwner) {
  return reading.state === 'ok' && recordBelongsTo(reading.record, owner) ? reading : null;
}

export function recordBelongsTo(
  record: RecoveryRecord,
  { installationId, keyId }: VaultOwner,
): boolean {
  // A null owner field is not compared, so an owner with both null accepts any well-formed record.
  // `keyCheck` is encoded as base64url first, the form in which key ids are kept.
  return (
    (installationId === null || sameSecret(record.installationId, installationId)) &&
    (keyId === null || sameKeyId(record.keyCheck.toString('base64url'), keyId))
  );
}

const RECORD_FORMAT = 'kelvora-local-recovery-record';
const ACKNOWLEDGED_FORMAT = 'kelvora-local-recovery-acknowledged';

const FIELDS = {
  installationId: isUuid,
  createdAt: isInstant,
  keyCheck: base64urlOf(FIELD_BYTES.keyCheck),
  nonce: base64urlOf(FIELD_BYTES.nonce),
  wrappedKey: base64urlOf(FIELD_BYTES.wrappedKey),
  tag: base64urlOf(FIELD_BYTES.tag),
  digest: base64urlOf(FIELD_BYTES.digest),
};

/**
 * No length is demanded, since an id is only compared with that of a record; one that fits none
 * confirms nothing.
 */
const isRecordId = text(Number.POSITIVE_INFINITY, { least: 0 });
const ACKNOWLEDGED = {
  format: oneOf([ACKNOWLEDGED_FORMAT]),
  version: oneOf([1]),
  recordId: isRecordId,
};
