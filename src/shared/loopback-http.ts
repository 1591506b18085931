import { once } from 'node:events';
import { createServer, type IncomingMessage, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { clientConnections } from './client-connections.ts';
import { LOOPBACK_ADDRESS } from './contracts/local-constants.ts';

/** Plain HTTP at a port that everybody on this computer can find, for those who prove themselves. */
interface LoopbackHttp {
  readonly server: Server;
  /** Its port, a free one. */
  open(): Promise<number>;
  /** The client has shown what a stranger doesn't know: it makes room for nobody any more. */
  prove(request: IncomingMessage): void;
  /** Takes no more requests and cuts what is still open. */
  close(): Promise<void>;
}

/** More than our own side ever opens at once; beyond it, strangers make room for each other. */
const MOST_UNPROVEN = 512;

export function loopbackHttp(answer: RequestListener): LoopbackHttp {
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
    async open() {
      server.listen({ host: LOOPBACK_ADDRESS, port: 0 });
      await once(server, 'listening');
      return (server.address() as AddressInfo).port;
    },
    prove: ({ socket }: IncomingMessage) => clients.prove(socket),
    close: () =>
      new Promise<void>(resolve => {
        server.close(() => resolve());
        clients.cutAll();
      }),
  });
}
