import { hkdfSync, randomBytes } from 'node:crypto';
import type { ArchiveHead } from '../../../src/shared/contracts/engine-module.ts';
import { sameSecret } from '../../../src/shared/secret-bytes.ts';
import { sha256 } from '../../../src/shared/sha256.ts';
import type { Source } from '../../shared/files/blocks.ts';
import { SALT_BYTES } from '../../shared/files/frame-cipher.ts';
import { archiveInvalid, EngineError } from '../engine-error.ts';

/**
 * The part of a backup that is readable without a key: the mark, the format, the recovery record
 * that brings the key back on another computer, the salt of the content's key, a check value by
 * which that key is known, and a digest of it all.
 */
const MARK = Buffer.from('KLBACKUP', 'latin1');
const FIXED_BYTES = MARK.length + 4;
const CHECK_BYTES = 16;
const DIGEST_BYTES = 32;
const MAX_RECORD_BYTES = 4096;

/** A backup of the whole workspace. */
export const WHOLE_FORMAT = 3;
/** A backup of the database alone, made before the database is updated by itself. */
export const DATABASE_FORMAT = 2;

/** A backup whose head was read. */
export type OpenArchive = ArchiveHead &
  Readonly<{ file: Source; salt: Uint8Array; keyCheck: Uint8Array; headBytes: number }>;

export function newHead(
  format: number,
  key: Uint8Array,
  recoveryRecord: Uint8Array = new Uint8Array(),
): { readonly head: Buffer; readonly salt: Uint8Array } {
  const salt = randomBytes(SALT_BYTES);
  const sizes = Buffer.alloc(4);
  sizes.writeUInt16BE(format, 0);
  sizes.writeUInt16BE(recoveryRecord.length, 2);
  const content = Buffer.concat([MARK, sizes, recoveryRecord, salt, keyCheckOf(key, salt)]);
  return { head: Buffer.concat([content, sha256(content)]), salt };
}

export async function openArchive(file: Source): Promise<OpenArchive> {
  const most = FIXED_BYTES + MAX_RECORD_BYTES + SALT_BYTES + CHECK_BYTES + DIGEST_BYTES;
  const beginning = Buffer.alloc(Math.min(most, file.size));
  const found = await file.read(beginning, 0);
  return Object.freeze({
    ...parseHead(beginning.subarray(0, found)),
    file,
    archiveBytes: file.size,
  });
}

export function requireKey({ keyCheck, salt }: OpenArchive, key: Uint8Array): void {
  if (!sameSecret(keyCheck, keyCheckOf(key, salt))) throw new EngineError('LOCAL_ENGINE_WRONG_KEY');
}

function parseHead(bytes: Buffer): Omit<OpenArchive, 'file' | 'archiveBytes'> {
  if (bytes.length < FIXED_BYTES || !bytes.subarray(0, MARK.length).equals(MARK))
    throw archiveInvalid();
  const format = bytes.readUInt16BE(MARK.length);
  // A later version may lay out all that follows in another way.
  if (format > WHOLE_FORMAT) throw new EngineError('LOCAL_ENGINE_MADE_BY_NEWER_VERSION');
  const saltAt = FIXED_BYTES + bytes.readUInt16BE(MARK.length + 2);
  const checkAt = saltAt + SALT_BYTES;
  const digestAt = checkAt + CHECK_BYTES;
  const headBytes = digestAt + DIGEST_BYTES;
  const digest = bytes.subarray(digestAt, headBytes);
  if (!sha256(bytes.subarray(0, digestAt)).equals(digest)) throw archiveInvalid();
  const recoveryRecord = bytes.subarray(FIXED_BYTES, saltAt);
  return {
    format,
    ...(recoveryRecord.length === 0 ? {} : { recoveryRecord }),
    salt: bytes.subarray(saltAt, checkAt),
    keyCheck: bytes.subarray(checkAt, digestAt),
    headBytes,
  };
}

function keyCheckOf(key: Uint8Array, salt: Uint8Array): Uint8Array {
  return new Uint8Array(hkdfSync('sha256', key, salt, 'kelvora-local/backup-key', CHECK_BYTES));
}
