import type { IncomingMessage, RequestListener } from 'node:http';
import type { Duplex } from 'node:stream';
import { LOCAL_HOP_HEADER, secretHeaderValue } from '../../src/shared/contracts/local-constants.ts';
import { loopbackHttp } from '../../src/shared/loopback-http.ts';
import { sameSecret } from '../../src/shared/secret-bytes.ts';
import { PRIVATE } from './replies.ts';

export interface LoopbackOptions {
  /** What every request must carry: nobody else on this computer may ask. */
  readonly hop: Uint8Array;
  readonly answer: RequestListener;
  readonly upgrade?: (request: IncomingMessage, socket: Duplex, head: Buffer) => void;
}

/**
 * Serves plain HTTP on a free loopback port to those who know the hop secret. `close` takes no more
 * requests and cuts what is still open.
 */
export async function serveLoopback({ hop, answer, upgrade }: LoopbackOptions) {
  const secret = secretHeaderValue(hop);
  // A header given twice arrives joined by a comma and so differs as well.
  const admitted = (request: IncomingMessage) => {
    const knows = sameSecret(String(request.headers[LOCAL_HOP_HEADER] ?? ''), secret);
    if (knows) prove(request);
    return knows;
  };

  const { server, open, prove, close } = loopbackHttp((request, response) => {
    // What an early answer left unread would keep the connection's next request waiting for ever.
    response.on('finish', () => request.resume());
    if (admitted(request)) answer(request, response);
    else response.writeHead(403, { ...PRIVATE, connection: 'close' }).end();
  });
  // The front ends a free connection after seconds: it must never meet one that ended here first.
  server.keepAliveTimeout = 60_000;
  server.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) => {
    // The HTTP server lets go of the socket here: a peer that resets it must not end the program.
    socket.on('error', () => socket.destroy());
    if (upgrade && admitted(request)) upgrade(request, socket, head);
    else socket.end('HTTP/1.1 403 Forbidden\r\nconnection: close\r\n\r\n');
  });
  return Object.freeze({ port: await open(), close });
}
