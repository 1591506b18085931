import type { IncomingMessage } from 'node:http';
import { request } from 'node:https';
import type { ConnectionRules, Network } from './network.ts';
import { newConnection, type TlsTrust } from './new-connection.ts';

interface HttpsRequest extends Pick<ConnectionRules, 'addresses'> {
  readonly headers: Readonly<Record<string, string>>;
  /** Ends the answer's body too. */
  readonly signal: AbortSignal;
}

/** Follows no redirect. */
type HttpsGet = (url: string, asked: HttpsRequest) => Promise<IncomingMessage>;

/**
 * The main side's own requests: with nothing of the person's browsing, so no cookie, no cache, and
 * no connection that another request has used.
 */
export function httpsGet({
  network,
  tls = {},
}: {
  readonly network: Pick<Network, 'connect'>;
  readonly tls?: TlsTrust | undefined;
}): HttpsGet {
  return async (url, { headers, signal, addresses }) => {
    const socket = await newConnection(network, new URL(url), tls, { addresses, signal });
    return new Promise((resolve, reject) => {
      request(url, {
        // Without an agent it would take 80, and say so to the server.
        defaultPort: 443,
        signal,
        headers: { ...headers, Connection: 'close' },
        createConnection: () => socket,
      })
        // Heard for as long as the answer lasts: a fault within it must not end the program.
        .on('error', reject)
        // A server that turns to another protocol gives neither an answer nor an error.
        .on('close', () => reject(new Error('The server gave no answer.')))
        .on('response', resolve)
        .end();
    });
  };
}
