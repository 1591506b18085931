/*
 * Exercises the update download against a feed that can be told to fail in a set way. The table
 * test seeds the partial file, plants one fault, downloads, and compares the outcome text and the
 * bytes left on disk; after a failure, a second download must finish the job. Tests with a manual
 * clock, a full disk and a link follow, and the last ones call the manifest fetch, the file check
 * and the request rules directly.
 */
import { open, readFile, stat, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { TransformStream } from 'node:stream/web';
import { expect, it, vi } from 'vitest';
import type { FeedFault } from '../../../../development/updates/feed-faults.ts';
import {
  partialPathOf,
  verifyUpdateFile,
} from '../../../../src/main/local/updates/fetching/downloads-folder.ts';
import { fetchManifestBytes } from '../../../../src/main/local/updates/fetching/feed-document.ts';
import {
  scrubbedRequestHeaders,
  updaterRequestAllowed,
} from '../../../../src/main/local/updates/fetching/request-rules.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';
import { followedFeed } from './followed-feed.ts';
import { INSTALLER, INSTALLER_FILE } from './following-computer.ts';
import { refusalIn } from './refusal.ts';

/**
 * These 100,000 bytes stand for an interrupted download, so a resumed request has to ask for
 * bytes=100000-.
 */
const PART = INSTALLER.subarray(0, 100_000);
/**
 * Same length as PART but another first byte, so the resume starts at the usual place and the
 * difference shows only in the digest of the finished file.
 */
const CHANGED = Buffer.concat([Buffer.of(0), PART.subarray(1)]);
const file = (fault: object) => ({ route: 'file', ...fault }) as FeedFault;
const answering = (status: number, length?: number) =>
  file({ do: 'answer', status, headers: length ? { 'content-length': String(length) } : {} });
/**
 * A file that does not exist counts as 0 bytes, so an expected 0 means empty or gone.
 */
const sizeOf = (path: string) =>
  stat(path).then(
    ({ size }) => size,
    () => 0,
  );

/**
 * The buffer lies in the partial file beforehand, and the last number is that file's size after
 * the first attempt. With 100,000 bytes there and a feed that ends after 50,000 more, 150,000 are
 * left for the next attempt to go on from.
 */
const ATTEMPTS: readonly (readonly [
  name: string,
  before: Buffer | null,
  FeedFault | null,
  outcome: string,
  left: number,
])[] = [
  ['goes on where an earlier attempt ended', PART, null, 'taken', 0],
  ['begins anew where all comes', PART, file({ do: 'ignore-range' }), 'taken', 0],
  ['begins anew where all lay there unchecked', INSTALLER, null, 'taken', 0],
  [
    'takes no other part, nor asks for this one again',
    PART,
    file({ do: 'shift-range', by: 1 }),
    'DOWNLOAD_FAILED file-status-206',
    0,
  ],
  ['begins anew where no such part is', PART, answering(416), 'DOWNLOAD_FAILED file-status-416', 0],
  [
    'takes no part that it did not ask for',
    null,
    answering(206),
    'DOWNLOAD_FAILED file-status-206',
    0,
  ],
  [
    'waits for a feed that is away',
    PART,
    answering(503),
    'DOWNLOAD_FAILED file-status-503',
    100_000,
  ],
  [
    'keeps what came before the end',
    PART,
    file({ do: 'end-early', after: 50_000 }),
    'FILE_SIZE_MISMATCH',
    150_000,
  ],
  [
    'keeps what lay there before a break',
    PART,
    file({ do: 'break-off', after: 0 }),
    'DOWNLOAD_FAILED file-interrupted',
    100_000,
  ],
  ['keeps nothing that changed on the disk', CHANGED, null, 'FILE_DIGEST_MISMATCH', 0],
  [
    'takes no more than was signed',
    PART,
    answering(200, INSTALLER.length + 1),
    'FILE_TOO_LARGE',
    0,
  ],
  ['takes no length that it cannot read', null, answering(200, 1e15), 'FILE_TOO_LARGE', 0],
];

it.each(ATTEMPTS)('%s', async (_, before, fault, outcome, left) => {
  const { feed, destination, download } = await followedFeed();
  const partial = partialPathOf(destination);
  if (before) await writeFile(partial, before);
  if (fault) feed.misbehave(fault);
  expect(await download()).toBe(outcome);
  expect(await sizeOf(partial)).toBe(left);
  // PART and CHANGED both have 100,000 bytes and must be resumed. With no partial file, or one as
  // long as the whole installer, the first request must not carry this range.
  expect(feed.requests[0]?.endsWith(' bytes=100000-')).toBe(before?.length === PART.length);

  if (outcome !== 'taken') {
    expect(await sizeOf(destination)).toBe(0);
    expect(await download()).toBe('taken');
  }
  expect((await readFile(destination)).equals(INSTALLER)).toBe(true);
});

it('keeps what came before the feed fell silent, and leaves no timer behind', async () => {
  const { feed, destination, download } = await followedFeed();
  const clock = manualClock();
  feed.misbehave({ route: 'file', do: 'fall-silent', after: 50_000 });
  const downloaded = download({ clock });
  // Bytes reach the disk in real time, so the test waits for them before it moves the clock;
  // otherwise the stall could come before there is anything to keep.
  await expect.poll(() => sizeOf(partialPathOf(destination))).toBe(50_000);
  await clock.advance(60_000);
  expect(await downloaded).toBe('DOWNLOAD_STALLED file');
  expect(await sizeOf(partialPathOf(destination))).toBe(50_000);
  expect(clock.waiting).toBe(0);
});

it('leaves a full disk to the person', async () => {
  const { destination, download } = await followedFeed();
  const partial = partialPathOf(destination);
  await writeFile(partial, PART);
  // Node does not export the class of its file handles, so one is opened just to reach the
  // prototype, where the spy makes a single writeFile call fail.
  const anyFile = await open(partial);
  await anyFile.close();
  const full = Object.assign(new Error('full'), { code: 'ENOSPC' });
  vi.spyOn(Object.getPrototypeOf(anyFile), 'writeFile').mockRejectedValueOnce(full);
  await expect(download()).rejects.toThrow('full');
  expect(await sizeOf(partial)).toBe(0);
  expect(await download()).toBe('taken');
});

it('replaces a link in the place of the part, and not what it leads to', async () => {
  const { destination, download } = await followedFeed();
  const elsewhere = join(await temporaryFolder(), 'letter.txt');
  await writeFile(elsewhere, 'Dear Noa');
  await symlink(elsewhere, partialPathOf(destination));
  expect(await download()).toBe('taken');
  expect(await readFile(elsewhere, 'utf8')).toBe('Dear Noa');
});

// Over 60 seconds, 200,000 bytes are about 3,333 a second and are refused, while 300,000 are 5,000
// a second and pass. maxBytes lies above both, so size cannot decide.
it.each([
  [200_000, 'DOWNLOAD_STALLED manifest-rate'],
  [300_000, ''],
])('judges the speed after a minute: %i bytes, %s', async (received, outcome) => {
  const clock = manualClock();
  const { readable, writable } = new TransformStream<Uint8Array>();
  const feed = writable.getWriter();
  const { signal } = new AbortController();
  const answer = { status: 200, header: () => null, body: readable };
  const options = { clock, signal, maxBytes: 1_000_000 };
  const fetched = fetchManifestBytes(async () => answer, 'https://feed.example', options).then(
    () => '',
    refusalIn,
  );
  await clock.advance(30_000);
  await feed.write(Buffer.alloc(received - 1));
  await clock.advance(30_000);
  // The last byte is held back until the minute is over, so the body is still unfinished when the
  // speed is judged.
  await feed.write(Buffer.alloc(1));
  // A refused fetch may already have cancelled the stream, and close would then reject with nobody
  // waiting for it.
  feed.close().catch(() => {});
  expect(await fetched).toBe(outcome);
  expect(clock.waiting).toBe(0);
});

// Five bytes under a limit of five pass, so the limit is inclusive. The length '5, 5' is refused
// although the same body would fit.
it('takes a document of the most bytes, but none whose length it cannot read', async () => {
  const { signal } = new AbortController();
  const fetchOf = (length: string | null) => {
    const answer = {
      status: 200,
      header: () => length,
      body: Readable.from([Buffer.from('12345')]),
    };
    const options = { signal, maxBytes: 5 };
    return fetchManifestBytes(async () => answer, 'https://feed.example', options).then(
      String,
      refusalIn,
    );
  };
  expect(await fetchOf(null)).toBe('12345');
  expect(await fetchOf('5, 5')).toBe('ENVELOPE_TOO_LARGE');
});

it('trusts a file only as long as it is the one that was signed', async () => {
  const folder = await temporaryFolder();
  const verify = async (name: string, content: Uint8Array | null) => {
    const path = join(folder, name);
    if (content) await writeFile(path, content);
    return verifyUpdateFile(path, INSTALLER_FILE).then(() => '', refusalIn);
  };
  expect(await verify('missing', null)).toBe('FILE_SIZE_MISMATCH missing');
  expect(await verify('part', PART)).toBe('FILE_SIZE_MISMATCH');
  expect(await verify('changed', Buffer.alloc(INSTALLER.length))).toBe('FILE_DIGEST_MISMATCH');
  expect(await verify('whole', INSTALLER)).toBe('');
  // The link leads to the file that was just accepted and is refused all the same.
  await symlink(join(folder, 'whole'), join(folder, 'link'));
  expect(await verify('link', null)).toBe('FILE_SIZE_MISMATCH');
});

// A missing method passes and the case of HEAD does not matter, but a query string is refused even
// on the right path. Range survives, while the user agent gives way to a fixed one.
it('asks its feed alone, and says nothing of this computer', () => {
  const feed = { origin: 'https://feed.example' };
  const below = `${feed.origin}/kelvora-local/v1/files/a.exe`;
  expect(updaterRequestAllowed(feed, { url: below })).toBe(true);
  expect(updaterRequestAllowed(feed, { url: below, method: 'head' })).toBe(true);
  expect(updaterRequestAllowed(feed, { url: below, method: 'POST' })).toBe(false);
  expect(updaterRequestAllowed(feed, { url: `${below}?me` })).toBe(false);
  expect(
    scrubbedRequestHeaders({ Cookie: 'a', 'user-agent': 'b', Range: 'bytes=1-', Origin: 'c' }),
  ).toEqual({ Range: 'bytes=1-', 'User-Agent': 'Kelvora-Local-Updater' });
});
