/*
 * Builds a feed with fresh keys and a computer that follows it, sharing one folder, one
 * destination and one clock that tests can move. An edition is made from the clock, signed and put
 * on the feed by publish; check reads it, and update passes an offered file on to the download.
 * Refusals come back as short strings instead of errors, so that tests can compare them directly.
 * Nothing is offered until a test publishes.
 */
import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { openFeed } from '../../../../development/updates/feed.ts';
import {
  type Edition,
  type FeedKeys,
  newSigningKey,
  signEdition,
} from '../../../../development/updates/signing.ts';
import {
  checkForUpdate,
  type UpdateCheckOptions,
} from '../../../../src/main/local/updates/checking/update-check.ts';
import { fileUrl } from '../../../../src/main/local/updates/feed/feed-addresses.ts';
import {
  type DownloadOptions,
  downloadUpdateFile,
} from '../../../../src/main/local/updates/fetching/update-download.ts';
import { trustRootOf } from '../../../../src/main/local/updates/signed/update-keys.ts';
import type { UpdateFile } from '../../../../src/main/local/updates/signed/update-manifest.ts';
import { parseVersion } from '../../../../src/main/local/updates/signed/version.ts';
import { LocalUpdateError } from '../../../../src/main/local/updates/update-error.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { refusalIn } from './refusal.ts';

export const INSTALLER = Buffer.alloc(300_000, 'installer ');
/**
 * Size and digest are computed from the installer bytes, so a download of the untouched file
 * matches. Changing the bytes needs no change here.
 */
export const INSTALLER_FILE: UpdateFile = {
  platform: 'win32',
  arch: 'x64',
  kind: 'nsis',
  path: 'files/kelvora-1.1.0.exe',
  size: INSTALLER.length,
  sha512: createHash('sha512').update(INSTALLER).digest('base64'),
  signer: { thumbprints: ['A'.repeat(40)] },
};

export type FollowingComputer = Awaited<ReturnType<typeof followingComputer>>;

/** A computer with 1.0.0, and the feed that it follows. That offers 1.1.0 once it is published. */
export async function followingComputer(folder: string, { freshness = true } = {}) {
  const keys: FeedKeys = {
    release: [newSigningKey()],
    freshness: freshness ? [newSigningKey()] : [],
  };
  const feed = await openFeed(keys);
  feed.put([[INSTALLER_FILE.path, INSTALLER]]);
  const destination = join(folder, 'kelvora-1.1.0.exe');
  // Tests set the time by assigning to at, which now reads on each call. The timers still come
  // from the system clock, so moving the time does not make a timeout fire.
  const clock = { ...systemClock, at: Date.UTC(2026, 0, 10), now: () => clock.at };

  // The date is read when the edition is made, not when it is published. A change is spread last
  // and replaces whole fields, so a new list of releases does not merge with this one.
  const edition = (change: Partial<Edition> = {}): Edition => ({
    channel: 'test',
    sequence: 5,
    issuedAt: clock.at,
    releases: [
      {
        version: '1.1.0',
        releasedAt: '2026-01-01T00:00:00Z',
        minimumVersion: null,
        notes: null,
        files: [INSTALLER_FILE],
      },
    ],
    withdrawn: [],
    ...change,
  });

  const check = (change: Partial<UpdateCheckOptions> = {}) =>
    checkForUpdate({
      fetchImpl: feed.fetch,
      feed,
      trust: trustOf(keys),
      channel: 'test',
      installed: parseVersion('1.0.0', 'installed'),
      target: INSTALLER_FILE,
      sequenceFloor: 1,
      folder,
      signal: new AbortController().signal,
      clock,
      ...change,
    });

  /** Answers `taken`, or how it was refused. */
  const download = (options: Partial<DownloadOptions> = {}, file = INSTALLER_FILE) =>
    downloadUpdateFile({
      fetchImpl: feed.fetch,
      url: fileUrl(feed, file.path),
      expected: file,
      destination,
      signal: new AbortController().signal,
      ...options,
    }).then(() => 'taken', refusalIn);

  return {
    feed,
    keys,
    clock,
    folder,
    destination,
    edition,
    publish: (change?: Partial<Edition>) => feed.put(signEdition(edition(change), keys)),
    check,
    download,
    /** Checks and takes what is offered. */
    async update(change: Partial<UpdateCheckOptions> = {}): Promise<string> {
      // A refused check is a result and a failed download is a rejection. Wrapping the first in an
      // error lets both go through the same wording.
      const checked = await check(change);
      if (checked.kind === 'refused') {
        return refusalIn(new LocalUpdateError(checked.code, checked.detail));
      }
      if (checked.accepted.decision.outcome === 'none') return 'none';
      return download({ bounds: change.bounds }, checked.accepted.decision.file);
    },
  };
}

/**
 * Copies just the id and the public key of each signing key, and keeps the two roles apart. A test
 * can pass keys here that differ from those of the feed.
 */
export function trustOf({ release, freshness }: FeedKeys) {
  const pinned = (keys: FeedKeys['release']) => keys.map(({ keyId, spki }) => ({ keyId, spki }));
  return trustRootOf(pinned(release), pinned(freshness));
}
