import {
  createPrivateKey,
  createPublicKey,
  generateKeyPairSync,
  type KeyObject,
} from 'node:crypto';
import {
  preAuthenticationEncoding,
  TIMESTAMP_PAYLOAD_TYPE,
  UPDATE_ENVELOPE_FORMAT,
  UPDATE_PAYLOAD_TYPE,
} from '../../src/main/local/updates/signed/signed-envelope.ts';
import { PINNED_KEYS_FORMAT } from '../../src/main/local/updates/signed/update-keys.ts';
import type {
  ReleaseNotes,
  UpdateChannel,
  UpdateFile,
  UpdateManifest,
} from '../../src/main/local/updates/signed/update-manifest.ts';
import { signEs256 } from '../../src/shared/es256.ts';
import { sha256Hex } from '../../src/shared/sha256.ts';

export interface SigningKey {
  readonly keyId: string;
  readonly spki: string;
  readonly privateKey: KeyObject;
}

/** The keys of whoever publishes: those for releases need never lie on a server. */
export interface FeedKeys {
  readonly release: readonly SigningKey[];
  readonly freshness: readonly SigningKey[];
}

/** What a channel offers from one moment on, as the manifest words it. */
export interface Edition {
  readonly channel: UpdateChannel;
  readonly sequence: number;
  readonly issuedAt: number;
  readonly releases: readonly EditionRelease[];
  readonly withdrawn: readonly { readonly version: string; readonly reason: string }[];
}

export interface EditionRelease {
  readonly version: string;
  readonly releasedAt: string;
  readonly minimumVersion: string | null;
  readonly notes: ReleaseNotes | null;
  readonly files: readonly UpdateFile[];
}

export function newSigningKey(): SigningKey {
  return signingKey(generateKeyPairSync('ec', { namedCurve: 'prime256v1' }).privateKey);
}

export function readSigningKey(pem: string, passphrase: string): SigningKey {
  return signingKey(createPrivateKey({ key: pem, passphrase }));
}

/** The document with which a build pins these keys. */
export function pinnedKeys({ release, freshness }: FeedKeys): string {
  const entries = (keys: readonly SigningKey[]) => keys.map(({ keyId, spki }) => ({ keyId, spki }));
  const lists = { release: entries(release), freshness: entries(freshness) };
  return JSON.stringify({ format: PINNED_KEYS_FORMAT, ...lists });
}

/**
 * All documents of an edition by their paths on the feed, in the order to put them there. Where
 * programs ask for a statement too, which another computer may sign, the manifest lasts longer.
 */
export function signEdition(
  edition: Edition,
  keys: FeedKeys,
  { withStatement = keys.freshness.length > 0 } = {},
): ReadonlyMap<string, Buffer> {
  const { channel, sequence, issuedAt, releases, withdrawn } = edition;
  const days = withStatement ? 45 : 7;
  const payload = json({
    format: 'kelvora-local-update-manifest/1',
    product: 'kelvora-local' satisfies UpdateManifest['product'],
    channel,
    sequence,
    ...lifetime(issuedAt, days),
    releases,
    withdrawn,
  });
  const sha256 = sha256Hex(payload);
  const manifest = signEnvelope(UPDATE_PAYLOAD_TYPE, payload, keys.release);
  return new Map([
    [`channels/${channel}/manifests/${sha256}.json`, manifest],
    [`channels/${channel}/manifest.json`, manifest],
    ...signStatement({ channel, sequence, sha256, issuedAt }, keys),
  ]);
}

/** The word on which manifest is current: to be renewed every day, though nothing else is new. */
export function signStatement(
  {
    channel,
    sequence,
    sha256,
    issuedAt,
  }: Omit<Edition, 'releases' | 'withdrawn'> & {
    readonly sha256: string;
  },
  { freshness }: Pick<FeedKeys, 'freshness'>,
): ReadonlyMap<string, Buffer> {
  if (freshness.length === 0) return new Map();
  const payload = json({
    format: 'kelvora-local-update-timestamp/1',
    product: 'kelvora-local',
    channel,
    manifest: { sha256, sequence },
    ...lifetime(issuedAt, 2),
  });
  const statement = signEnvelope(TIMESTAMP_PAYLOAD_TYPE, payload, freshness);
  return new Map([[`channels/${channel}/timestamp.json`, statement]]);
}

export function signEnvelope(
  payloadType: string,
  payload: Uint8Array,
  keys: readonly SigningKey[],
): Buffer {
  const signed = preAuthenticationEncoding(payloadType, payload);
  return json({
    format: UPDATE_ENVELOPE_FORMAT,
    payloadType,
    payload: Buffer.from(payload).toString('base64'),
    signatures: keys.map(({ keyId, privateKey }) => ({
      keyid: keyId,
      sig: Buffer.from(signEs256(signed, privateKey)).toString('base64url'),
    })),
  });
}

/** A time as the feed writes it. */
function feedTime(ms: number): string {
  return new Date(ms).toISOString().replace(/\.\d+/, '');
}

const DAY_MS = 86_400_000;

function lifetime(issuedAt: number, days: number) {
  return { issuedAt: feedTime(issuedAt), expiresAt: feedTime(issuedAt + days * DAY_MS) };
}

function json(document: object): Buffer {
  return Buffer.from(JSON.stringify(document));
}

function signingKey(privateKey: KeyObject): SigningKey {
  const der = createPublicKey(privateKey).export({ type: 'spki', format: 'der' });
  return Object.freeze({ keyId: sha256Hex(der), spki: der.toString('base64'), privateKey });
}
