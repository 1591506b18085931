import { base64Of } from '../../../../shared/canonical-base64.ts';
import {
  isInstant,
  listOf,
  nullable,
  oneOf,
  record,
  text,
  whole,
} from '../../../../shared/strict-read.ts';
import { LocalUpdateError } from '../update-error.ts';
import {
  by,
  firstTime,
  form,
  is,
  like,
  list,
  orNull,
  readDocument,
  readPart,
} from './document-form.ts';
import { compareVersions, isPrerelease, readVersion } from './version.ts';

export const UPDATE_CHANNELS = ['stable', 'beta', 'test'] as const;
export type UpdateChannel = (typeof UPDATE_CHANNELS)[number];

/** What the feed offers on one channel. All times here are in milliseconds since 1970. */
export type UpdateManifest = ReturnType<ReturnType<typeof manifestForm>>;
export type Release = UpdateManifest['releases'][number];
export type UpdateFile = ReturnType<typeof UPDATE_FILE>;
export type ReleaseNotes = ReturnType<typeof NOTES>;

export const MAX_MANIFEST_LIFETIME_WITHOUT_FRESHNESS_MS = 604_800_000;
export const MAX_MANIFEST_LIFETIME_WITH_FRESHNESS_MS = 3_888_000_000;
export const WITHDRAWAL_REASON = /^[A-Z0-9_]{1,64}$/;

interface Expected {
  readonly channel: UpdateChannel;
  /** Where no freshness statement says which manifest is current, an old one must die sooner. */
  readonly maxLifetimeMs?:
    | typeof MAX_MANIFEST_LIFETIME_WITHOUT_FRESHNESS_MS
    | typeof MAX_MANIFEST_LIFETIME_WITH_FRESHNESS_MS;
}

/** Reads what a signed envelope held. */
export function parseUpdateManifest(payload: Uint8Array, expected: Expected): UpdateManifest {
  return readDocument(payload, { code: INVALID, maxDepth: 7, form: manifestForm(expected) });
}

/** Reads notes that lie in another document, at `place`. */
export function parseReleaseNotes(value: unknown, place: string): ReleaseNotes | null {
  return readPart(value, { code: INVALID, form: orNull(NOTES), place });
}

export function parseUpdateFile(value: unknown, place: string): UpdateFile {
  return readPart(value, { code: INVALID, form: UPDATE_FILE, place });
}

/** With what every document of the feed begins. */
export const documentHead = (format: string, channel: UpdateChannel, detail: string | null) => ({
  format: is(oneOf([format])),
  product: (value: unknown): typeof UPDATE_PRODUCT => {
    if (value === UPDATE_PRODUCT) return UPDATE_PRODUCT;
    throw new LocalUpdateError('LOCAL_UPDATE_WRONG_PRODUCT', detail);
  },
  channel: (value: unknown, place: string) => {
    if (is(oneOf(UPDATE_CHANNELS))(value, place) === channel) return channel;
    throw new LocalUpdateError('LOCAL_UPDATE_WRONG_CHANNEL', detail);
  },
});

export const time = by(readTime);

export function livesAtMost(
  mostMs: number,
  { issuedAt, expiresAt }: { readonly issuedAt: number; readonly expiresAt: number },
): boolean {
  return expiresAt > issuedAt && expiresAt - issuedAt <= mostMs;
}

const INVALID = 'LOCAL_UPDATE_MANIFEST_INVALID';
const UPDATE_PRODUCT = 'kelvora-local';

const version = by(readVersion);

const manifestForm = ({
  channel,
  maxLifetimeMs = MAX_MANIFEST_LIFETIME_WITHOUT_FRESHNESS_MS,
}: Expected) => {
  const isNew = firstTime();
  return form(
    {
      ...documentHead('kelvora-local-update-manifest/1', channel, null),
      sequence: is(whole(1)),
      issuedAt: time,
      expiresAt: time,
      releases: list(releaseForm(channel), { most: 64, name: release => release.version.text }),
      withdrawn: list(
        form(
          { version, reason: like(WITHDRAWAL_REASON) },
          { rules: { version: withdrawal => isNew(withdrawal.version.text) } },
        ),
        { most: 256 },
      ),
    },
    { rules: { expiresAt: manifest => livesAtMost(maxLifetimeMs, manifest) } },
  );
};

const releaseForm = (channel: UpdateChannel) =>
  form(
    {
      version,
      /** The lowest installed version from which this one may be installed. */
      minimumVersion: orNull(version),
      notes: orNull(NOTES),
      files: list(UPDATE_FILE, {
        least: 1,
        most: 16,
        name: ({ platform, arch, kind }) => `${platform} ${arch} ${kind}`,
      }),
      releasedAt: time,
    },
    {
      rules: {
        version: release => channel !== 'stable' || !isPrerelease(release.version),
        minimumVersion: release =>
          release.minimumVersion === null ||
          compareVersions(release.minimumVersion, release.version) < 0,
      },
    },
  );

const note = is(
  (value): value is string =>
    typeof value === 'string' &&
    value.trim() !== '' &&
    // People see characters, not the units of a text: some take two.
    [...value].length <= 280 &&
    !NOT_PLAIN.test(value),
);
/** Control characters, line ends, and what turns the direction of the text around it. */
const NOT_PLAIN = /[\p{Cc}\u2028-\u202e\u2066-\u2069\ufeff]/u;
/** One short line in each language. */
const NOTES = form({ he: note, en: note, ar: note });

const SEGMENT = '[A-Za-z0-9][A-Za-z0-9._-]{0,79}';
export const isThumbprint = text(40, { least: 40, pattern: /^[0-9A-F]*$/ });

const UPDATE_FILE = form(
  {
    platform: like(/^[a-z0-9_]{2,16}$/),
    arch: like(/^[a-z0-9_]{2,16}$/),
    kind: like(/^[a-z0-9-]{2,16}$/),
    /** Below the feed's path prefix. */
    path: like(new RegExp(`^${SEGMENT}(?:/${SEGMENT}){0,7}$`)),
    size: is(whole(1, 4_294_967_296)),
    /** In base64, as digests are compared. */
    sha512: is(base64Of(64)),
    /** The certificates that may sign this file; null where the platform's files carry none. */
    signer: is(nullable(record({ thumbprints: listOf(isThumbprint, 4) }))),
  },
  {
    rules: {
      signer: ({ platform, signer }) =>
        platform === 'win32'
          ? signer !== null && namesEachOnce(signer.thumbprints)
          : signer === null,
    },
  },
);

function namesEachOnce(names: readonly string[]): boolean {
  return names.length > 0 && new Set(names).size === names.length;
}

/** In UTC and whole seconds, and only as the instant it names is written. */
function readTime(value: unknown): number | null {
  const instant = typeof value === 'string' ? value.replace('Z', '.000Z') : null;
  return isInstant(instant) ? Date.parse(instant) : null;
}
