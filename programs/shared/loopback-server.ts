import { createServer, type IncomingMessage, type RequestListener, type Server } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import type { Duplex } from 'node:stream';
import { clientConnections } from '../../src/shared/client-connections.ts';
import {
  LOCAL_HOP_HEADER,
  LOOPBACK_ADDRESS,
  secretHeaderValue,
} from '../../src/shared/contracts/local-constants.ts';
import { sameSecret } from '../../src/shared/secret-bytes.ts';

export interface LoopbackServer {
  readonly port: number;
  /** Takes no more requests and cuts what is still open. */
  close(): Promise<void>;
}

export interface LoopbackOptions {
  /** What every request must carry: nobody else on this computer may ask. */
  readonly hop: Uint8Array;
  readonly answer: RequestListener;
  readonly upgrade?: (request: IncomingMessage, socket: Duplex, head: Buffer) => void;
}

/** More than the front ever opens at once; beyond it, strangers make room for each other. */
const MOST_UNPROVEN = 512;

/** Serves plain HTTP on a free loopback port to those who know the hop secret. */
export async function serveLoopback({
  hop,
  answer,
  upgrade,
}: LoopbackOptions): Promise<LoopbackServer> {
  const secret = secretHeaderValue(hop);
  const clients = clientConnections(MOST_UNPROVEN, () => {});
  // A header given twice arrives joined by a comma and so differs as well.
  const admitted = ({ headers, socket }: IncomingMessage) => {
    const knows = sameSecret(String(headers[LOCAL_HOP_HEADER] ?? ''), secret);
    if (knows) clients.prove(socket.remotePort);
    return knows;
  };

  const server = createServer((request, response) => {
    if (admitted(request)) answer(request, response);
    else response.writeHead(403, { connection: 'close' }).end();
  });
  // The front ends a free connection after seconds: it must never meet one that ended here first.
  server.keepAliveTimeout = 60_000;
  // A long upload is never cut.
  server.requestTimeout = 0;
  server.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) => {
    // The HTTP server lets go of the socket here: a peer that resets it must not end the program.
    socket.on('error', () => socket.destroy());
    if (upgrade && admitted(request)) upgrade(request, socket, head);
    else socket.end('HTTP/1.1 403 Forbidden\r\nconnection: close\r\n\r\n');
  });
  server.on('connection', (socket: Socket) => {
    clients.admit(socket);
    clients.holdBack(socket);
  });
  const port = await listening(server);
  return Object.freeze({
    port,
    close: () =>
      new Promise<void>(resolve => {
        server.close(() => resolve());
        clients.cutAll();
      }),
  });
}

function listening(server: Server): Promise<number> {
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen({ host: LOOPBACK_ADDRESS, port: 0 }, () => {
      server.off('error', reject);
      resolve((server.address() as AddressInfo).port);
    });
  });
}
