import { once } from 'node:events';
import type { IncomingMessage } from 'node:http';
import { request } from 'node:https';
import { isIP } from 'node:net';
import { Readable } from 'node:stream';
import { type ConnectionOptions, connect } from 'node:tls';
import type { Network } from '../../../../platform/network/network.ts';
import type { UpdateFeed } from '../feed/feed-addresses.ts';
import { LocalUpdateError } from '../update-error.ts';
import { scrubbedRequestHeaders, updaterRequestAllowed } from './request-rules.ts';
import { downloadFailed, type UpdateFetch } from './transfer.ts';

/**
 * Asks the feed and nobody else, with nothing of the person's browsing: no cookie, no cache, and no
 * connection that another request has used.
 */
export function updaterSession({
  feed,
  network,
  tls = {},
}: {
  readonly feed: UpdateFeed;
  readonly network: Pick<Network, 'connect'>;
  /** Whom it trusts; the public authorities when absent. */
  readonly tls?: Pick<ConnectionOptions, 'ca' | 'checkServerIdentity'> | undefined;
}): UpdateFetch {
  return async (url, { signal, headers }) => {
    if (!updaterRequestAllowed(feed, { url })) {
      throw new LocalUpdateError('LOCAL_UPDATE_ADDRESS_REFUSED');
    }
    const { hostname, port } = new URL(url);
    const host = hostname.replace(/^\[|\]$/g, '');
    const { socket } = await network.connect({ host, port: Number(port || 443) }, { signal });
    const asked = request(url, {
      signal,
      headers: scrubbedRequestHeaders({ ...headers, ...AROUND_EVERY_CACHE, Connection: 'close' }),
      createConnection: () =>
        connect({
          ...tls,
          socket,
          // Said outright, since an environment variable could else admit any server.
          rejectUnauthorized: true,
          ...(!isIP(host) && { servername: host }),
        }),
    });
    asked.end();
    const [answer] = (await once(asked, 'response')) as [IncomingMessage];
    const { statusCode: status = 0, headersDistinct } = answer;
    if (status >= 300 && status < 400) {
      answer.destroy();
      throw downloadFailed('redirect');
    }
    return {
      status,
      headers: { get: name => headersDistinct[name.toLowerCase()]?.join(', ') ?? null },
      body: Readable.toWeb(answer) as ReadableStream<Uint8Array>,
    };
  };
}

/** Also one that stands on the way. */
const AROUND_EVERY_CACHE = { 'Cache-Control': 'no-cache', Pragma: 'no-cache' };
