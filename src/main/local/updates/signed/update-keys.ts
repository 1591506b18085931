import { createPublicKey, type KeyObject } from 'node:crypto';
import { decodeCanonicalBase64 } from '../../../../shared/canonical-base64.ts';
import { safely } from '../../../../shared/guarded.ts';
import { sha256Hex } from '../../../../shared/sha256.ts';
import { hexOf, isAnything, listOf, oneOf, readRecord } from '../../../../shared/strict-read.ts';
import { LocalUpdateError } from '../update-error.ts';
import { parseStrictJson } from './strict-json.ts';

interface UpdateKey {
  /** The SHA-256 of the public key in its DER form, in hexadecimal. */
  readonly keyId: string;
  readonly publicKey: KeyObject;
}

export type UpdateKeySet = ReturnType<typeof keySetOf>;

/** Whom this build believes: the keys that sign manifests, and those that say which is current. */
export type UpdateTrustRoot = ReturnType<typeof trustRootOf>;

export const PINNED_KEYS_FORMAT = 'kelvora-local-update-keys/2';

/** Reads the keys that the build pins; one doubtful key makes all of them worth nothing. */
export function trustRootFromBuild(text: unknown): UpdateTrustRoot {
  if (typeof text !== 'string' || text.trim() === '') {
    throw new LocalUpdateError('LOCAL_UPDATE_KEYS_MISSING');
  }
  const document = safely(() => parseStrictJson(text, { maxDepth: 4 }), undefined);
  if (document === undefined) throw invalid('json');
  const lists = readRecord(document, {
    format: oneOf([PINNED_KEYS_FORMAT]),
    release: isList,
    freshness: isList,
  });
  if (!lists) throw invalid('format');
  return trustRootOf(lists.release, lists.freshness);
}

export function trustRootOf(releaseKeys: readonly unknown[], freshnessKeys: readonly unknown[]) {
  const release = keySetOf(releaseKeys, 'release');
  const freshness = freshnessKeys.length > 0 ? keySetOf(freshnessKeys, 'freshness') : null;
  // A key that is online to say what is current must never be able to sign a release.
  if (freshness?.keys.some(key => hasKey(release.keys, key.keyId))) throw invalid('freshness');
  return Object.freeze({
    release,
    /** Null where the feed makes no freshness statements. */
    freshness,
    /** Another one makes what was accepted under it worth nothing. */
    digest: sha256Hex(`release:${release.digest};freshness:${freshness?.digest ?? 'none'}`),
  });
}

export function keySetOf(entries: readonly unknown[], role: 'release' | 'freshness') {
  if (entries.length === 0) throw new LocalUpdateError('LOCAL_UPDATE_KEYS_MISSING', role);
  if (entries.length > MAX_PINNED_UPDATE_KEYS) throw invalid(role);
  const keys: UpdateKey[] = [];
  for (const [index, entry] of entries.entries()) {
    keys.push(readKey(entry, `${role}.${index}`, keys));
  }
  const ids = keys.map(({ keyId }) => keyId).sort();
  return Object.freeze({ keys: Object.freeze(keys), digest: sha256Hex(ids.join(',')) });
}

const isList = listOf(isAnything);
const MAX_PINNED_UPDATE_KEYS = 4;
const MAX_SPKI_BYTES = 512;

function readKey(entry: unknown, place: string, earlier: readonly UpdateKey[]): UpdateKey {
  const read = readRecord(entry, { keyId: hexOf(32), spki: isAnything });
  if (!read) throw invalid(place);
  const { keyId, spki } = read;
  if (hasKey(earlier, keyId)) throw invalid(`${place}.keyId`);
  const der = decodeCanonicalBase64(spki);
  const publicKey = der && der.length <= MAX_SPKI_BYTES && publicKeyOf(der);
  if (!publicKey) throw invalid(`${place}.spki`);
  if (publicKey.asymmetricKeyDetails?.namedCurve !== 'prime256v1') throw invalid(`${place}.curve`);
  // A key is named by what it is, so that nobody can pass another off under its name.
  if (sha256Hex(der) !== keyId) throw invalid(`${place}.keyId`);
  return Object.freeze({ keyId, publicKey });
}

function publicKeyOf(der: Uint8Array): KeyObject | null {
  const key = { key: Buffer.from(der), format: 'der', type: 'spki' } as const;
  return safely(() => createPublicKey(key), null);
}

function hasKey(keys: readonly UpdateKey[], keyId: string): boolean {
  return keys.some(key => key.keyId === keyId);
}

function invalid(detail: string): LocalUpdateError {
  return new LocalUpdateError('LOCAL_UPDATE_KEYS_INVALID', detail);
}
