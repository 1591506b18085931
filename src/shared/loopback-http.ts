import { once } from 'node:events';
import { createServer, type IncomingMessage, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { clientConnections } from './client-connections.ts';
import { LOOPBACK_ADDRESS } from './contracts/local-constants.ts';

/** More than our own side ever opens at once; beyond it, strangers make room for each other. */
const MOST_UNPROVEN = 512;

/** Plain HTTP at a port that everybody on this computer can find, for those who prove themselves. */
export function loopbackHttp(answer: RequestListener) {
  const clients = clientConnections(MOST_UNPROVEN, () => {});
  const server = createServer(answer);
  // A long upload is never cut.
  server.requestTimeout = 0;
  // A connection that the system could not hand over must not end the program.
  server.on('error', () => {});
  server.on('connection', socket => {
    clients.admit(socket);
    clients.holdBack(socket);
  });

  return Object.freeze({
    server,
    /** Its port, a free one. */
    async open() {
      server.listen({ host: LOOPBACK_ADDRESS, port: 0 });
      await once(server, 'listening');
      return (server.address() as AddressInfo).port;
    },
    /** The client has shown what a stranger doesn't know: it makes room for nobody any more. */
    prove: ({ socket }: IncomingMessage) => clients.prove(socket),
    /** Takes no more requests and cuts what is still open. */
    close: () =>
      new Promise<void>(resolve => {
        server.close(() => resolve());
        clients.cutAll();
      }),
  });
}
