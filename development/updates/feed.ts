import { X509Certificate } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { connect } from 'node:net';
import { FEED_PATH_PREFIX } from '../../src/main/local/updates/feed/feed-addresses.ts';
import { updaterSession } from '../../src/main/local/updates/fetching/updater-session.ts';
import type { Network } from '../../src/platform/network/network.ts';
import type { UpdateValues } from '../../src/shared/build-values.ts';
import { freshCertificate, trustIn } from '../certificate.ts';
import { faults } from '../faults.ts';
import { serve } from '../http.ts';
import { answer, type FeedFault } from './feed-faults.ts';
import { type FeedKeys, pinnedKeys } from './signing.ts';

export type PlayedFeed = Awaited<ReturnType<typeof openFeed>>;

/** An update feed on this computer, which can do whatever an attacker in its place could. */
export async function openFeed(keys: FeedKeys) {
  const files = new Map<string, Buffer>();
  const requests: string[] = [];
  const waiting = faults<FeedFault>();
  const certificate = freshCertificate();
  const { origin, close } = await serve(respond, 0, certificate);

  function respond({ method, url = '', headers }: IncomingMessage, response: ServerResponse) {
    const path = url.slice(FEED_PATH_PREFIX.length);
    requests.push([method, path, headers.range].join(' ').trimEnd());
    const whole = url.startsWith(FEED_PATH_PREFIX) ? files.get(path) : undefined;
    if (!whole) {
      response.writeHead(404).end();
      return;
    }
    const start = Number(/^bytes=(\d+)-$/.exec(headers.range ?? '')?.[1] ?? 0);
    answer(response, { whole, start, ranged: start > 0 }, waiting.take(routeOf(path)));
  }

  return Object.freeze({
    origin,
    /** What a build is given that follows this feed. */
    values: {
      selfUpdate: 'on',
      channel: 'test',
      feedOrigin: origin,
      keys: pinnedKeys(keys),
      sequenceFloor: '1',
      downloadPage: 'https://download.kelvora.example/download',
      windowsPublisher: JSON.stringify({
        commonName: 'Kelvora Test',
        organization: 'Kelvora Test',
        country: 'IL',
      }),
      testCertificateSha256: new X509Certificate(certificate.cert).fingerprint256
        .replaceAll(':', '')
        .toLowerCase(),
    } satisfies UpdateValues,
    /** Every request as it came, such as `GET channels/test/timestamp.json`. */
    requests,
    /** Puts documents or files at their paths below the feed's prefix. */
    put(added: Iterable<readonly [path: string, bytes: Uint8Array]>) {
      for (const [path, bytes] of added) files.set(path, Buffer.from(bytes));
    },
    /** At the next request of the path that ends like the fault's route. */
    misbehave: waiting.add,
    /** Asks as the program's own session does, but trusts this feed's certificate and no other. */
    fetch: updaterSession({
      feed: { origin },
      network: LOOPBACK,
      tls: trustIn(certificate),
    }),
    close,
  });
}

function routeOf(path: string): FeedFault['route'] {
  if (!path.startsWith('channels/')) return 'file';
  return path.endsWith('/timestamp.json') ? 'timestamp' : 'manifest';
}

/** This computer itself, which needs no way out. */
const LOOPBACK: Pick<Network, 'connect'> = {
  connect: async to => ({ socket: connect(to), proxied: false }),
};
