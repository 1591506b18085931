/*
 * Replays an admitted upgrade request to the program's port on loopback and acts on the reply. If
 * the program switches protocols, the 101 is passed on and the two sockets are joined; another
 * answer is relayed as an ordinary last response, and a failed request becomes a 502. The client
 * is a bare socket here, so status lines and headers are written out by hand.
 */
import { request as ask, type IncomingMessage } from 'node:http';
import type { Socket } from 'node:net';
import { cut } from '../../../shared/client-connections.ts';
import { LOOPBACK_ADDRESS } from '../../../shared/contracts/local-constants.ts';
import { joinSockets } from '../../../shared/join-sockets.ts';
import { headerLines } from '../../../shared/raw-headers.ts';
import { BAD_GATEWAY } from './front-answers.ts';
import { clientResponseHeaders, upstreamRequestHeaders } from './front-headers.ts';
import type { FrontProgram } from './front-programs.ts';

interface UpgradePorts {
  /** The programs' ends of the WebSockets that are joined now. */
  readonly joined: Set<Socket>;
  /** Asked once the program agreed: the workspace may have locked meanwhile. */
  mayJoin(): boolean;
  onFailed(): void;
}

/** Lets an admitted WebSocket through: the program's answer, and then every byte both ways. */
export function forwardUpgrade(
  { url: path, rawHeaders, socket: client }: IncomingMessage,
  head: Buffer,
  { port, hopValue }: FrontProgram,
  { joined, mayJoin, onFailed }: UpgradePorts,
): void {
  const request = ask({
    host: LOOPBACK_ADDRESS,
    port,
    method: 'GET',
    path: path ?? '/',
    headers: upstreamRequestHeaders(rawHeaders, { upgrade: true, hopValue }),
    setHost: false,
    agent: false,
  });
  const giveUp = () => request.destroy();
  client.on('close', giveUp);

  request.on('upgrade', (answer, program, early) => {
    client.off('close', giveUp);
    // The program's socket is not in `joined` yet, so whoever cuts that set would miss it; it has
    // to be cut here.
    if (!mayJoin() || client.destroyed) {
      cut(program);
      client.destroy();
      return;
    }
    const headers = clientResponseHeaders(answer.rawHeaders, { upgrade: true });
    client.write(`HTTP/1.1 101 Switching Protocols\r\n${headerLines(headers)}\r\n`, 'latin1');
    // Bytes that arrived right behind either side's headers belong to the WebSocket stream, and
    // without these writes its beginning would be lost.
    if (early.length > 0) client.write(early);
    if (head.length > 0) program.write(head);
    joined.add(program);
    program.once('close', () => joined.delete(program));
    joinSockets(client, program);
  });
  request.on('response', answer => {
    const { statusCode = 502, statusMessage = '', rawHeaders: headers } = answer;
    const lines = headerLines(clientResponseHeaders(headers, { upgrade: false }));
    const reason = statusMessage.replace(/[\r\n]/g, '');
    client.write(`HTTP/1.1 ${statusCode} ${reason}\r\n${lines}connection: close\r\n\r\n`, 'latin1');
    // The pipe ends the client's socket after the body, as `connection: close` has announced.
    answer.pipe(client);
    answer.on('error', () => client.destroy());
  });
  request.on('error', () => {
    // `giveUp` also leads here, because destroying an unanswered request raises an error; a client
    // that left is not reported as a failure of the program.
    if (client.destroyed) return;
    onFailed();
    client.end(BAD_GATEWAY.bytes);
  });
  request.end();
}
