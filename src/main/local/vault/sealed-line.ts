import { createHash } from 'node:crypto';
import { sameSecret } from '../../../shared/secret-bytes.ts';
import { type Guard, oneOf, parseJson, readMembers, text } from '../../../shared/strict-read.ts';
import { type KeyStore, requireProtectedKeyStore, sealVerified } from './key-store.ts';

/** Where a sealed file belongs. It says so in clear, so that a misplaced one is known unopened. */
interface SealedPlace<Purpose extends string = string> {
  readonly format: string;
  readonly version: number;
  readonly purpose: Purpose;
  readonly installationId: string;
}

/** The file's one line; its digest tells damage before the key store is asked for anything. */
export interface SealedLine<Purpose extends string = string> extends SealedPlace<Purpose> {
  readonly sealedBy: string;
  readonly createdAt: string;
  readonly sealed: string;
  readonly digest: string;
}

/** Why a file that stands there cannot be used. */
export type SealedFailure =
  | 'damaged'
  /** A whole file of another purpose. */
  | 'wrong-slot'
  | 'wrong-installation'
  /** The key store, though available, refused to open it. */
  | 'unopenable';

interface SealedLineForm<Purpose extends string> {
  readonly format: string;
  readonly version: number;
  readonly isPurpose: Guard<Purpose>;
  /** A longer file is damaged without further reading. */
  readonly maxBytes: number;
  /** `readRecord` where a line may say nothing beside. */
  readonly read?: typeof readMembers;
}

/** The whole file; `markers` are further texts that must not lie open in it. */
export function writeSealedLine(
  keyStore: KeyStore,
  { format, version, purpose, installationId }: SealedPlace,
  inner: string,
  markers: readonly (string | Uint8Array)[],
  now: number,
): string {
  const line = {
    format,
    version,
    purpose,
    installationId,
    sealedBy: keyStore.kind,
    createdAt: new Date(now).toISOString(),
    sealed: sealVerified(keyStore, inner, markers).toString('base64'),
  };
  return `${JSON.stringify({ ...line, digest: lineDigest(line) })}\n`;
}

export function readSealedLine<Purpose extends string>(
  bytes: Uint8Array,
  { format, version, isPurpose, maxBytes, read = readMembers }: SealedLineForm<Purpose>,
): SealedLine<Purpose> | null {
  if (bytes.length > maxBytes) return null;
  const line = read(parseJson(bytes), {
    format: oneOf([format]),
    version: oneOf([version]),
    purpose: isPurpose,
    installationId: isSomeText,
    sealedBy: isSomeText,
    createdAt: isSomeText,
    sealed: isSomeText,
    digest: isSomeText,
  });
  return line && sameSecret(line.digest, lineDigest(line)) ? line : null;
}

/**
 * The text that the key store sealed, where the line belongs to this place; any installation's
 * where none is given. Throws only the key store's own refusal, so that an outage is never taken
 * for a damaged file.
 */
export function openSealedLine(
  keyStore: KeyStore,
  line: SealedLine,
  purpose: string,
  installationId: string | null,
): { readonly ok: true; readonly inner: string } | SealedRefusal<SealedFailure> {
  if (line.purpose !== purpose) return sealedRefusal('wrong-slot');
  if (installationId !== null && !sameSecret(line.installationId, installationId)) {
    return sealedRefusal('wrong-installation');
  }
  requireProtectedKeyStore(keyStore);
  try {
    return { ok: true, inner: keyStore.open(Buffer.from(line.sealed, 'base64')) };
  } catch {
    // The store may have gone away just now, which says nothing about the file.
    requireProtectedKeyStore(keyStore);
    return sealedRefusal('unopenable');
  }
}

interface SealedRefusal<Failure> {
  readonly ok: false;
  readonly failure: Failure;
}

export function sealedRefusal<const Failure>(failure: Failure): SealedRefusal<Failure> {
  return { ok: false, failure };
}

export function digestOf(...texts: readonly string[]): string {
  return createHash('sha256').update(texts.join('\0')).digest('base64');
}

export const isSomeText = text(Number.POSITIVE_INFINITY);

function lineDigest(line: Omit<SealedLine, 'digest'>): string {
  const { format, version, purpose, installationId, sealedBy, createdAt, sealed } = line;
  return digestOf(format, `${version}`, purpose, installationId, sealedBy, createdAt, sealed);
}

interface SealedFormat<Purpose extends string> {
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

/** Small secrets in files that only this computer's key store opens, each bound to its place. */
export function sealedEnvelopes<const Purpose extends string>({
  format,
  purposes,
  maxBytes = Number.POSITIVE_INFINITY,
  keyId,
}: SealedFormat<Purpose>) {
  const form = { format, version: 1, isPurpose: oneOf(purposes), maxBytes };
  const parseEnvelope = (bytes: Uint8Array) => readSealedLine(bytes, form);

  return Object.freeze({
    parseEnvelope,

    /** The whole file for a secret; `markers` are further texts that must not lie open in it. */
    buildEnvelope(
      keyStore: KeyStore,
      purpose: Purpose,
      installationId: string,
      value: Buffer,
      now: number,
      markers: readonly (string | Uint8Array)[] = [],
    ) {
      const content = value.toString('base64');
      const check = digestOf(purpose, installationId, content);
      const inner = JSON.stringify({
        v: 1,
        purpose,
        installationId,
        value: content,
        check,
        keyId,
      });
      const spellings = [value, value.toString('hex'), content, value.toString('base64url')];
      const place = { format, version: 1, purpose, installationId };
      return writeSealedLine(keyStore, place, inner, [...spellings, ...markers], now);
    },

    /** Opens a file's content, which the caller wipes. Throws only the key store's own refusal. */
    readSealed(
      keyStore: KeyStore,
      bytes: Uint8Array | null,
      purpose: Purpose,
      installationId: string | null,
    ) {
      if (bytes === null) return sealedRefusal('absent');
      const envelope = parseEnvelope(bytes);
      if (envelope === null) return sealedRefusal('damaged');
      const opened = openSealedLine(keyStore, envelope, purpose, installationId);
      if (!opened.ok) return opened;
      const value = readInner(opened.inner, envelope, keyId);
      return value === null ? sealedRefusal('damaged') : ({ ok: true, value, envelope } as const);
    },
  });
}

const INNER = {
  v: oneOf([1]),
  purpose: isSomeText,
  installationId: isSomeText,
  value: text(Number.POSITIVE_INFINITY, { least: 0 }),
  check: isSomeText,
};

/** The sealed text repeats its place, so that no file can be passed off as another's. */
function readInner(
  opened: string,
  { purpose, installationId }: SealedLine,
  keyId: string | undefined,
): Buffer | null {
  const inner = readMembers(parseJson(opened), INNER, { keyId: isSomeText });
  const matches =
    inner !== null &&
    inner.purpose === purpose &&
    (keyId === undefined || inner.keyId === undefined || sameSecret(inner.keyId, keyId)) &&
    sameSecret(inner.installationId, installationId) &&
    sameSecret(inner.check, digestOf(inner.purpose, inner.installationId, inner.value));
  return matches ? Buffer.from(inner.value, 'base64') : null;
}
