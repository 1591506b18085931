import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { sameSecret, wipe } from '../../../../shared/secret-bytes.ts';
import { isRecord, oneOf, parseJson, readRecord, text } from '../../../../shared/strict-read.ts';
import type { KeyStore } from '../../vault/key-store.ts';
import {
  digestOf,
  isSomeText,
  openSealedLine,
  readSealedLine,
  type SealedFailure,
  writeSealedLine,
} from '../../vault/sealed-line.ts';

/** One for each provider and use. */
export interface ConnectionFileKind {
  readonly format: string;
  readonly version: number;
  readonly purpose: string;
  /** A longer file is damaged without further reading. */
  readonly maxFileBytes: number;
}

export type OpenedConnection<Record> =
  | { readonly kind: 'absent' }
  | { readonly kind: 'unreadable'; readonly failure: SealedFailure }
  | { readonly kind: 'ok'; readonly record: Record };

/**
 * The file of a connection: encrypted with the key, then sealed by the key store, so that neither
 * alone opens it. `markers` are texts that must not lie open in the seal.
 */
export function sealConnectionEnvelope(
  kind: ConnectionFileKind,
  keyStore: KeyStore,
  key: Uint8Array,
  installationId: string,
  record: object,
  markers: readonly string[],
  now: number,
): string {
  const { version: v, purpose } = kind;
  const plain = Buffer.from(JSON.stringify({ v, purpose, installationId, record }));
  try {
    const nonce = randomBytes(NONCE_BYTES);
    const cipher = createCipheriv(CIPHER, key, nonce);
    cipher.setAAD(associatedData(kind, installationId));
    const encrypted = Buffer.concat([cipher.update(plain), cipher.final()]);
    const iv = nonce.toString('base64');
    const data = encrypted.toString('base64');
    const tag = cipher.getAuthTag().toString('base64');
    const check = digestOf(purpose, installationId, iv, data, tag);
    const inner = JSON.stringify({ v, purpose, installationId, iv, data, tag, check });
    return writeSealedLine(keyStore, { ...kind, installationId }, inner, [plain, ...markers], now);
  } finally {
    wipe(plain);
  }
}

/**
 * The record as it was sealed, which the caller judges. Throws only the key store's own refusal,
 * so that an outage is never taken for a damaged file.
 */
export function openConnectionEnvelope(
  kind: ConnectionFileKind,
  keyStore: KeyStore,
  key: Uint8Array,
  installationId: string,
  bytes: Uint8Array | null,
): OpenedConnection<unknown> {
  if (bytes === null) return { kind: 'absent' };
  const { format, version, purpose, maxFileBytes: maxBytes } = kind;
  const form = { format, version, isPurpose: isSomeText, maxBytes, read: readRecord };
  const line = readSealedLine(bytes, form);
  if (line === null) return unreadable('damaged');
  const opened = openSealedLine(keyStore, line, purpose, installationId);
  if (!opened.ok) return unreadable(opened.failure);

  const place = {
    v: oneOf([version]),
    purpose: oneOf([purpose]),
    installationId: oneOf([installationId]),
  };
  const inner = readRecord(parseJson(opened.inner), { ...place, ...ENCRYPTED });
  if (inner === null) return unreadable('damaged');
  const { iv, data, tag, check } = inner;
  if (!sameSecret(check, digestOf(purpose, installationId, iv, data, tag)))
    return unreadable('damaged');
  const [nonce, mark] = [Buffer.from(iv, 'base64'), Buffer.from(tag, 'base64')];
  if (nonce.length !== NONCE_BYTES || mark.length !== TAG_BYTES) return unreadable('damaged');
  const plain = decrypt(key, nonce, mark, associatedData(kind, installationId), data);
  if (plain === null) return unreadable('unopenable');
  const content = readRecord(parseJson(plain), { ...place, record: isRecord });
  wipe(plain);
  return content === null ? unreadable('damaged') : { kind: 'ok', record: content.record };
}

const CIPHER = 'aes-256-gcm';
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

const isAnyText = text(Number.POSITIVE_INFINITY, { least: 0 });
const ENCRYPTED = { iv: isAnyText, data: isAnyText, tag: isAnyText, check: isAnyText };

/** Binds the encrypted record to its place, beside what the file says of it in clear. */
function associatedData(
  { format, version, purpose }: ConnectionFileKind,
  installationId: string,
): Buffer {
  return Buffer.from([format, version, purpose, installationId].join('\0'));
}

function decrypt(
  key: Uint8Array,
  nonce: Buffer,
  tag: Buffer,
  associated: Buffer,
  data: string,
): Buffer | null {
  let plain: Buffer | null = null;
  try {
    const decipher = createDecipheriv(CIPHER, key, nonce, { authTagLength: TAG_BYTES });
    plain = decipher.setAAD(associated).setAuthTag(tag).update(data, 'base64');
    decipher.final();
    return plain;
  } catch {
    wipe(plain);
    return null;
  }
}

function unreadable(failure: SealedFailure) {
  return { kind: 'unreadable', failure } as const;
}
