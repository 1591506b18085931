import { sameSecret } from '../../../shared/secret-bytes.ts';
import { oneOf, parseJson, readMembers, text } from '../../../shared/strict-read.ts';
import type { KeyStore } from './key-store.ts';
import {
  digestOf,
  isSomeText,
  openSealedLine,
  readSealedLine,
  type SealedLine,
  sealedRefusal,
  writeSealedLine,
} from './sealed-line.ts';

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
