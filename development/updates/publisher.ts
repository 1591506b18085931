import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdir, readdir, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { FEED_PATH_PREFIX } from '../../src/main/local/updates/feed/feed-addresses.ts';
import {
  readLocalUpdateBuild,
  type UsableUpdateBuild,
} from '../../src/main/local/updates/feed/update-build.ts';
import {
  TIMESTAMP_PAYLOAD_TYPE,
  verifyUpdateEnvelope,
} from '../../src/main/local/updates/signed/signed-envelope.ts';
import {
  MAX_MANIFEST_LIFETIME_WITH_FRESHNESS_MS,
  MAX_MANIFEST_LIFETIME_WITHOUT_FRESHNESS_MS,
  parseUpdateManifest,
  type UpdateFile,
} from '../../src/main/local/updates/signed/update-manifest.ts';
import { parseUpdateTimestamp } from '../../src/main/local/updates/signed/update-timestamp.ts';
import { writeFileAtomic } from '../../src/shared/atomic-file.ts';
import { sha256Hex } from '../../src/shared/sha256.ts';
import {
  type Edition,
  type EditionRelease,
  type FeedKeys,
  newSigningKey,
  pinnedKeys,
  readSigningKey,
  type SigningKey,
  signEdition,
  signStatement,
} from './signing.ts';

/**
 * A folder from which updates are published:
 * - `build-values.json`: what every build is given that follows this feed
 * - `edition.json`: what is offered; whoever makes a release writes it in there
 * - `keys`: may be split, so that the computer that renews the statement can sign no release
 * - `public`: what the web server shows; the update files are put there by hand
 */
interface Publisher {
  /**
   * Signs what `edition.json` offers now, as the program itself would take it. False: its statement
   * is still to be renewed, where the keys for it lie, and no program hears of it before.
   */
  publish(): Promise<boolean>;
  /** Says anew that the manifest is current: due every day. */
  renew(): Promise<void>;
}

/** Two keys of each kind, so that one can be lost or given up. */
export async function createFeedFolder(folder: string, passphrase: string, origin: string) {
  const fresh = () => [newSigningKey(), newSigningKey()];
  const keys: FeedKeys = { release: fresh(), freshness: fresh() };
  await mkdir(join(folder, 'keys'), { recursive: true, mode: 0o700 });
  for (const role of ROLES)
    for (const [index, { privateKey }] of keys[role].entries()) {
      const sealed = { type: 'pkcs8', format: 'pem', cipher: 'aes-256-cbc', passphrase } as const;
      const file = join(folder, 'keys', `${role}-${index + 1}.pem`);
      await writeFileAtomic(file, privateKey.export(sealed), { noReplace: true });
    }
  await writeJson(join(folder, 'edition.json'), { sequence: 0, releases: [], withdrawn: [] });
  await writeJson(join(folder, 'build-values.json'), {
    selfUpdate: 'on',
    channel: 'stable',
    feedOrigin: origin,
    keys: pinnedKeys(keys),
    sequenceFloor: '1',
    downloadPage: '',
    windowsPublisher: JSON.stringify({ commonName: '', organization: '', country: '' }),
    testCertificateSha256: '',
  });
}

export async function openPublisher(folder: string, passphrase: string): Promise<Publisher> {
  const below = (path: string) => join(folder, 'public', FEED_PATH_PREFIX, path);
  const build = readLocalUpdateBuild(await readJson(join(folder, 'build-values.json')));
  if (!build.on) throw new Error(`build-values.json is not usable: ${build.code} ${build.detail}`);
  const { channel, trust } = build;
  const keys = await readKeys(join(folder, 'keys'), passphrase);

  async function show(documents: ReadonlyMap<string, Buffer>) {
    for (const [path, bytes] of documents) {
      await mkdir(dirname(below(path)), { recursive: true });
      await writeFileAtomic(below(path), bytes, { mode: 0o644 });
    }
  }

  return Object.freeze<Publisher>({
    async publish() {
      const plan: Plan = await readJson(join(folder, 'edition.json'));
      // Kept first: a number that was ever shown must not come again.
      const sequence = plan.sequence + 1;
      await writeJson(join(folder, 'edition.json'), { ...plan, sequence });
      const releases: EditionRelease[] = [];
      for (const release of plan.releases) {
        const files = release.files.map(async file => ({
          ...file,
          ...(await measure(below(file.path))),
        }));
        releases.push({ ...release, files: await Promise.all(files) });
      }
      const edition = { ...plan, channel, sequence, releases, issuedAt: Date.now() };
      const withStatement = trust.freshness !== null;
      const documents = signEdition(edition, keys, { withStatement });
      readManifest(documents.get(`channels/${channel}/manifest.json`), build);
      const isWhole = !withStatement || keys.freshness.length > 0;
      if (isWhole) checkStatement(documents, build);
      await show(documents);
      return isWhole;
    },
    async renew() {
      const current = await readFile(below(`channels/${channel}/manifest.json`));
      const { payload, sequence, expiresAt } = readManifest(current, build);
      const issuedAt = Date.now();
      if (expiresAt <= issuedAt) throw new Error('The manifest has run out: publish anew first.');
      const sha256 = sha256Hex(payload);
      const documents = signStatement({ channel, sequence, sha256, issuedAt }, keys);
      checkStatement(documents, build);
      await show(documents);
    },
  });
}

const ROLES = ['release', 'freshness'] as const;

/** An edition as it is written by hand: size and digest of its files are measured. */
type Plan = Pick<Edition, 'sequence' | 'withdrawn'> & {
  readonly releases: readonly (Omit<EditionRelease, 'files'> & {
    readonly files: readonly Omit<UpdateFile, 'size' | 'sha512'>[];
  })[];
};

function readManifest(
  envelope: Uint8Array = new Uint8Array(),
  { trust, channel }: UsableUpdateBuild,
) {
  const { payload } = verifyUpdateEnvelope(envelope, trust.release);
  const maxLifetimeMs = trust.freshness
    ? MAX_MANIFEST_LIFETIME_WITH_FRESHNESS_MS
    : MAX_MANIFEST_LIFETIME_WITHOUT_FRESHNESS_MS;
  return { payload, ...parseUpdateManifest(payload, { channel, maxLifetimeMs }) };
}

/** Throws where programs would not take it, as when its keys are not here. */
function checkStatement(
  documents: ReadonlyMap<string, Uint8Array>,
  { trust, channel }: UsableUpdateBuild,
) {
  if (!trust.freshness) return;
  const statement = documents.get(`channels/${channel}/timestamp.json`);
  if (!statement) throw new Error('The keys for the statement are not here.');
  const { payload } = verifyUpdateEnvelope(statement, trust.freshness, TIMESTAMP_PAYLOAD_TYPE);
  parseUpdateTimestamp(payload, { channel });
}

async function readKeys(folder: string, passphrase: string): Promise<FeedKeys> {
  const names = (await readdir(folder)).sort();
  const read = (role: string): Promise<SigningKey[]> =>
    Promise.all(
      names
        .filter(name => name.startsWith(`${role}-`))
        .map(async name => readSigningKey(await readFile(join(folder, name), 'utf8'), passphrase)),
    );
  return { release: await read('release'), freshness: await read('freshness') };
}

async function measure(path: string): Promise<Pick<UpdateFile, 'size' | 'sha512'>> {
  const hash = createHash('sha512');
  const file = createReadStream(path);
  await pipeline(file, hash);
  return { size: file.bytesRead, sha512: hash.digest('base64') };
}

async function readJson(path: string) {
  return JSON.parse(await readFile(path, 'utf8'));
}

function writeJson(path: string, value: object): Promise<void> {
  return writeFileAtomic(path, `${JSON.stringify(value, null, 2)}\n`, { mode: 0o644 });
}
