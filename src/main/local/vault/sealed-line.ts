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
