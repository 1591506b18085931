import { createHash } from 'node:crypto';
import { sameSecret } from '../../../shared/secret-bytes.ts';
import { oneOf, parseJson, readMembers, text } from '../../../shared/strict-read.ts';
import { type KeyStore, requireProtectedKeyStore, sealVerified } from './key-store.ts';

export interface SealedFormat<Purpose extends string> {
  readonly format: string;
  readonly purposes: readonly Purpose[];
  /** A longer file is damaged without further reading. */
  readonly maxBytes?: number | undefined;
  /**
   * Binds the files to this installation key as well: the installation's id is no secret, and a
   * key of somebody else's could be brought in under it. Files without a key's id are read as ever.
   */
  readonly keyId?: string | undefined;
}

/** The file's one line; its digest tells damage before the key store is asked for anything. */
export interface SealedEnvelope<Purpose extends string> {
  readonly format: string;
  readonly version: 1;
  readonly purpose: Purpose;
  readonly installationId: string;
  readonly sealedBy: string;
  readonly createdAt: string;
  readonly sealed: string;
  readonly digest: string;
}

export type SealedFailure =
  | 'absent'
  | 'damaged'
  /** A whole file of another purpose. */
  | 'wrong-slot'
  | 'wrong-installation'
  /** The key store, though available, refused to open it. */
  | 'unopenable';

export type SealedReading<Purpose extends string> =
  | { readonly ok: true; readonly value: Buffer; readonly envelope: SealedEnvelope<Purpose> }
  | { readonly ok: false; readonly failure: SealedFailure };

export interface SealedEnvelopes<Purpose extends string> {
  /** The whole file for a secret; `markers` are further texts that must not lie open in it. */
  buildEnvelope(
    keyStore: KeyStore,
    purpose: Purpose,
    installationId: string,
    value: Buffer,
    now: number,
    markers?: readonly (string | Uint8Array)[],
  ): string;
  parseEnvelope(bytes: Uint8Array): SealedEnvelope<Purpose> | null;
  /**
   * Opens a file's content. The caller wipes the value. Throws only the key store's own refusal,
   * so that an outage is never taken for a damaged file.
   */
  readSealed(
    keyStore: KeyStore,
    bytes: Uint8Array | null,
    purpose: Purpose,
    installationId: string | null,
  ): SealedReading<Purpose>;
}

/** Small secrets in files that only this computer's key store opens, each bound to its place. */
export function sealedEnvelopes<const Purpose extends string>({
  format,
  purposes,
  maxBytes = Number.POSITIVE_INFINITY,
  keyId,
}: SealedFormat<Purpose>): SealedEnvelopes<Purpose> {
  const members = {
    format: oneOf([format]),
    version: oneOf([1]),
    purpose: oneOf(purposes),
    installationId: someText,
    sealedBy: someText,
    createdAt: someText,
    sealed: someText,
    digest: someText,
  };

  function parseEnvelope(bytes: Uint8Array): SealedEnvelope<Purpose> | null {
    if (bytes.length > maxBytes) return null;
    const envelope = readMembers(parseJson(bytes), members);
    return envelope && sameSecret(envelope.digest, envelopeDigest(envelope)) ? envelope : null;
  }

  return Object.freeze({
    parseEnvelope,

    buildEnvelope(keyStore, purpose, installationId, value, now, markers = []) {
      const content = value.toString('base64');
      const check = digestOf(purpose, installationId, content);
      const place = { v: 1, purpose, installationId };
      const inner = JSON.stringify({ ...place, value: content, check, keyId });
      const spellings = [value, value.toString('hex'), content, value.toString('base64url')];
      const envelope = {
        format,
        version: 1,
        purpose,
        installationId,
        sealedBy: keyStore.kind,
        createdAt: new Date(now).toISOString(),
        sealed: sealVerified(keyStore, inner, [...spellings, ...markers]).toString('base64'),
      };
      return `${JSON.stringify({ ...envelope, digest: envelopeDigest(envelope) })}\n`;
    },

    readSealed(keyStore, bytes, purpose, installationId) {
      if (bytes === null) return failed('absent');
      const envelope = parseEnvelope(bytes);
      if (envelope === null) return failed('damaged');
      if (envelope.purpose !== purpose) return failed('wrong-slot');
      if (installationId !== null && !sameSecret(envelope.installationId, installationId)) {
        return failed('wrong-installation');
      }
      const opened = open(keyStore, envelope.sealed);
      if (opened === null) return failed('unopenable');
      const value = readInner(opened, envelope, keyId);
      return value === null ? failed('damaged') : { ok: true, value, envelope };
    },
  } satisfies SealedEnvelopes<Purpose>);
}

const someText = text(Number.POSITIVE_INFINITY);

const INNER = {
  v: oneOf([1]),
  purpose: someText,
  installationId: someText,
  value: text(Number.POSITIVE_INFINITY, { least: 0 }),
  check: someText,
};

function open(keyStore: KeyStore, sealed: string): string | null {
  requireProtectedKeyStore(keyStore);
  try {
    return keyStore.open(Buffer.from(sealed, 'base64'));
  } catch {
    // The store may have gone away just now, which says nothing about the file.
    requireProtectedKeyStore(keyStore);
    return null;
  }
}

/** The sealed text repeats its place, so that no file can be passed off as another's. */
function readInner(
  opened: string,
  { purpose, installationId }: SealedEnvelope<string>,
  keyId: string | undefined,
): Buffer | null {
  const inner = readMembers(parseJson(opened), INNER, { keyId: someText });
  const matches =
    inner !== null &&
    inner.purpose === purpose &&
    (keyId === undefined || inner.keyId === undefined || sameSecret(inner.keyId, keyId)) &&
    sameSecret(inner.installationId, installationId) &&
    sameSecret(inner.check, digestOf(inner.purpose, inner.installationId, inner.value));
  return matches ? Buffer.from(inner.value, 'base64') : null;
}

function envelopeDigest(envelope: Omit<SealedEnvelope<string>, 'version' | 'digest'>): string {
  const { format, purpose, installationId, sealedBy, createdAt, sealed } = envelope;
  return digestOf(format, '1', purpose, installationId, sealedBy, createdAt, sealed);
}

function digestOf(...texts: readonly string[]): string {
  return createHash('sha256').update(texts.join('\0')).digest('base64');
}

function failed(failure: SealedFailure) {
  return { ok: false, failure } as const;
}
