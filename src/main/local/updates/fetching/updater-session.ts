/*
 * Builds the UpdateFetch that transfer calls: an address outside the feed is refused before any
 * connection, the headers are cut to the permitted ones, and the answer's body is handed on
 * unread.
 */
import { httpsGet } from '../../../../platform/network/https-get.ts';
import type { Network } from '../../../../platform/network/network.ts';
import type { TlsTrust } from '../../../../platform/network/new-connection.ts';
import type { UpdateFeed } from '../feed/feed-addresses.ts';
import { LocalUpdateError } from '../update-error.ts';
import { scrubbedRequestHeaders, updaterRequestAllowed } from './request-rules.ts';
import { downloadFailed, type UpdateFetch } from './transfer.ts';

/** Asks the feed and nobody else. */
export function updaterSession({
  feed,
  ...ports
}: {
  readonly feed: UpdateFeed;
  readonly network: Pick<Network, 'connect'>;
  readonly tls?: TlsTrust | undefined;
}): UpdateFetch {
  const get = httpsGet(ports);
  return async (url, { signal, headers }) => {
    if (!updaterRequestAllowed(feed, { url })) {
      throw new LocalUpdateError('LOCAL_UPDATE_ADDRESS_REFUSED');
    }
    const sent = scrubbedRequestHeaders({ ...headers, ...AROUND_EVERY_CACHE });
    const answer = await get(url, { headers: sent, signal });
    const { statusCode: status = 0, headersDistinct } = answer;
    // Every 3xx ends the download, 304 included: a new address would not have passed
    // updaterRequestAllowed.
    if (status >= 300 && status < 400) {
      answer.destroy();
      throw downloadFailed('redirect');
    }
    return {
      status,
      // Node keeps these names in lower case, so callers must ask in lower case. A content-range
      // sent twice arrives joined and fails the exact match in isRest.
      header: name => headersDistinct[name]?.join(', ') ?? null,
      body: answer,
    };
  };
}

/** Also one that stands on the way. */
const AROUND_EVERY_CACHE = { 'Cache-Control': 'no-cache', Pragma: 'no-cache' };
