import { buffer } from 'node:stream/consumers';
import { expect, it, onTestFinished } from 'vitest';
import { openFeed, type PlayedFeed } from '../../development/updates/feed.ts';
import type { FeedFault } from '../../development/updates/feed-faults.ts';
import { newSigningKey, signEdition } from '../../development/updates/signing.ts';
import {
  fileUrl,
  manifestByDigestUrl,
  manifestUrl,
  timestampUrl,
} from '../../src/main/local/updates/feed/feed-addresses.ts';
import { readLocalUpdateBuild } from '../../src/main/local/updates/feed/update-build.ts';
import {
  TIMESTAMP_PAYLOAD_TYPE,
  verifyUpdateEnvelope,
} from '../../src/main/local/updates/signed/signed-envelope.ts';
import {
  MAX_MANIFEST_LIFETIME_WITH_FRESHNESS_MS,
  parseUpdateManifest,
} from '../../src/main/local/updates/signed/update-manifest.ts';
import { parseUpdateTimestamp } from '../../src/main/local/updates/signed/update-timestamp.ts';
import { sha256Hex } from '../../src/shared/sha256.ts';

const keys = { release: [newSigningKey(), newSigningKey()], freshness: [newSigningKey()] };
const file = Buffer.from('0123456789');

async function open() {
  const feed = await openFeed(keys);
  onTestFinished(feed.close);
  feed.put([['1.2.0/setup.exe', file]]);
  const build = readLocalUpdateBuild(feed.values);
  if (!build.on) return expect.unreachable(`${build.code} ${build.detail}`);
  return { feed, build, setup: fileUrl(build.feed, '1.2.0/setup.exe') };
}

/** Answers with its body read to the end. */
async function ask(
  { fetch }: PlayedFeed,
  address: string,
  {
    headers = {},
    signal = new AbortController().signal,
  }: { readonly headers?: Record<string, string>; readonly signal?: AbortSignal } = {},
) {
  const { status, header, body } = await fetch(address, { headers, signal });
  return { status, range: header('content-range'), body: await buffer(body) };
}

it('is followed by a build from its statement to its manifest', async () => {
  const { feed, build } = await open();
  const { channel, trust } = build;
  const edition = { channel, sequence: 7, issuedAt: Date.now(), releases: [], withdrawn: [] };
  feed.put(signEdition(edition, keys));
  const fetched = async (address: string) => (await ask(feed, address)).body;

  const freshness = trust.freshness ?? expect.unreachable();
  const signed = await fetched(timestampUrl(build.feed, channel));
  const { payload } = verifyUpdateEnvelope(signed, freshness, TIMESTAMP_PAYLOAD_TYPE);
  const statement = parseUpdateTimestamp(payload, { channel });
  const named = manifestByDigestUrl(build.feed, channel, statement.manifestSha256);
  const manifest = verifyUpdateEnvelope(await fetched(named), trust.release).payload;

  expect(sha256Hex(manifest)).toBe(statement.manifestSha256);
  expect(await fetched(manifestUrl(build.feed, channel))).toEqual(await fetched(named));
  const maxLifetimeMs = MAX_MANIFEST_LIFETIME_WITH_FRESHNESS_MS;
  expect(parseUpdateManifest(manifest, { channel, maxLifetimeMs })).toMatchObject({ sequence: 7 });
});

it('serves parts of files, and does wrong once when told to', async () => {
  const { feed, setup } = await open();
  const headers = { range: 'bytes=4-' };
  const got = async () => {
    const { status, range, body } = await ask(feed, setup, { headers });
    return [status, range, String(body)];
  };
  const honest = [206, 'bytes 4-9/10', '456789'];
  expect(await got()).toEqual(honest);
  for (const [fault, told] of [
    [{ do: 'ignore-range' }, [200, null, '0123456789']],
    [{ do: 'shift-range', by: -1 }, [206, 'bytes 3-9/10', '3456789']],
    [{ do: 'change-byte', at: 4 }, [206, 'bytes 4-9/10', '556789']],
    [{ do: 'end-early', after: 2 }, [206, 'bytes 4-9/10', '45']],
    [{ do: 'trickle', bytesPerSecond: 30 }, honest],
    [{ do: 'answer', status: 503 }, [503, null, '']],
  ] as const) {
    feed.misbehave({ route: 'file', ...fault });
    expect(await got(), fault.do).toEqual(told);
    expect(await got()).toEqual(honest);
  }
  expect(feed.requests[0]).toBe('GET 1.2.0/setup.exe bytes=4-');
});

it.each<FeedFault>([
  { route: 'file', do: 'break-off', after: 3 },
  { route: 'file', do: 'answer', status: 302, headers: { location: 'https://127.0.0.1/' } },
])('fails a request: $do', async fault => {
  const { feed, setup } = await open();
  feed.misbehave(fault);
  await expect(ask(feed, setup)).rejects.toThrow();
});

it.each<FeedFault>([
  { route: 'file', do: 'stay-silent' },
  { route: 'file', do: 'fall-silent', after: 3 },
  { route: 'file', do: 'never-end' },
])('goes on until the request is called off: $do', async fault => {
  const { feed, setup } = await open();
  feed.misbehave(fault);
  const signal = AbortSignal.timeout(200);
  await expect(ask(feed, setup, { signal })).rejects.toThrow();
});
