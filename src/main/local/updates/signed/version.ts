import { LocalUpdateError } from '../update-error.ts';

/** Two versions are the same exactly when their texts are. */
export type Version = NonNullable<ReturnType<typeof readVersion>>;

/** Null for anything but a version as the feed writes it: without build metadata or a leading `v`. */
export function readVersion(text: unknown) {
  if (typeof text !== 'string' || text.length > MAX_VERSION_LENGTH) return null;
  const [, major, minor, patch, identifiers] = VERSION.exec(text) ?? [];
  if (major === undefined) return null;
  const prerelease = identifiers?.split('.').map(one => (DIGITS.test(one) ? Number(one) : one));
  return Object.freeze({
    major: Number(major),
    minor: Number(minor),
    patch: Number(patch),
    /** Numbers and words, such as `rc` and `1`; empty for a release. */
    prerelease: Object.freeze(prerelease ?? []),
    text,
  });
}

/** The same where there must be one; `member` says in the error which it was. */
export function parseVersion(text: unknown, member: string): Version {
  const version = readVersion(text);
  if (!version) throw new LocalUpdateError('LOCAL_UPDATE_VERSION_INVALID', member);
  return version;
}

/** The precedence of Semantic Versioning 2.0.0. */
export function compareVersions(a: Version, b: Version): -1 | 0 | 1 {
  return (
    compare(a.major, b.major) ||
    compare(a.minor, b.minor) ||
    compare(a.patch, b.patch) ||
    // A release stands above all that led to it.
    compare(Number(!isPrerelease(a)), Number(!isPrerelease(b))) ||
    compareLists(a.prerelease, b.prerelease)
  );
}

/** False for a text that is no version. */
export function isNewer(text: string, than: Version): boolean {
  const version = readVersion(text);
  return version !== null && compareVersions(version, than) > 0;
}

export function isPrerelease({ prerelease }: Version): boolean {
  return prerelease.length > 0;
}

const MAX_VERSION_LENGTH = 80;
const NUMBER = '(?:0|[1-9][0-9]{0,8})';
const WORD = '[0-9]*[A-Za-z-][0-9A-Za-z-]{0,31}';
const IDENTIFIER = `(?:${WORD}|${NUMBER})`;
const VERSION = new RegExp(
  `^(${NUMBER})\\.(${NUMBER})\\.(${NUMBER})(?:-(${IDENTIFIER}(?:\\.${IDENTIFIER}){0,7}))?$`,
);
const DIGITS = /^[0-9]+$/;

function compareLists(a: Version['prerelease'], b: Version['prerelease']): -1 | 0 | 1 {
  for (const [index, one] of a.entries()) {
    const other = b[index];
    if (other === undefined) return 1;
    const order = compareIdentifiers(one, other);
    if (order !== 0) return order;
  }
  return compare(a.length, b.length);
}

function compareIdentifiers(a: number | string, b: number | string): -1 | 0 | 1 {
  if (typeof a === typeof b) return compare(a, b);
  return typeof a === 'number' ? -1 : 1;
}

function compare<T extends number | string>(a: T, b: T): -1 | 0 | 1 {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}
