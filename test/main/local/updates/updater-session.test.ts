/*
 * Checks which connections an updater session lets happen, by handing it a network whose connect
 * is counted and opens real sockets.
 */
import { connect } from 'node:net';
import { expect, it, vi } from 'vitest';
import { timestampUrl } from '../../../../src/main/local/updates/feed/feed-addresses.ts';
import { updaterSession } from '../../../../src/main/local/updates/fetching/updater-session.ts';
import type { Network } from '../../../../src/platform/network/network.ts';
import { followedFeed } from './followed-feed.ts';

it('asks its feed alone, and only one that a public authority vouches for', async () => {
  const { feed } = await followedFeed();
  const reach = vi.fn<Network['connect']>(async to => ({ socket: connect(to), proxied: false }));
  const ask = updaterSession({ feed, network: { connect: reach } });
  const request = { headers: {}, signal: new AbortController().signal };
  // Refused by its address, before connect is called, so no socket is opened to a foreign host.
  await expect(ask('https://elsewhere.example/kelvora-local/v1/a', request)).rejects.toThrow(
    'An update address is not on the feed this build trusts.',
  );
  expect(reach).not.toHaveBeenCalled();
  await expect(ask(timestampUrl(feed, 'test'), request)).rejects.toThrow('self-signed certificate');
  // One connection was opened, but the feed saw no request: the certificate is refused during the
  // handshake, before a path or a header is sent.
  expect([reach.mock.calls.length, feed.requests]).toEqual([1, []]);
});
