import { request as ask, type IncomingMessage, type ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { cut } from '../../../shared/client-connections.ts';
import { LOCAL_ORIGIN, LOOPBACK_ADDRESS } from '../../../shared/contracts/local-constants.ts';
import { joinSockets } from '../../../shared/join-sockets.ts';
import { headerLines, type RawHeaders, single } from '../../../shared/raw-headers.ts';
import { answerWith, BAD_GATEWAY } from './front-answers.ts';
import { clientResponseHeaders, upstreamRequestHeaders } from './front-headers.ts';
import type { FrontProgram } from './front-programs.ts';
import type { ProgramAnswer, ProgramConnection, ProgramRequest } from './program-connection.ts';

/** Passes an admitted request on to its program, and the answer back, as both arrive. */
export function forwardRequest(
  request: IncomingMessage,
  response: ServerResponse,
  { hopValue, connections }: FrontProgram,
  onFailed: () => void,
): void {
  const passed = programRequest(request, hopValue);
  let program: ProgramConnection | null = null;
  let isOver = false;
  let hasBody = false;
  const answer: ProgramAnswer = {
    sending(connection) {
      program = connection;
      if (passed.body === 'none') return;
      request.on('data', bytes => {
        if (!connection.write(bytes)) request.pause();
      });
      request.on('end', () => connection.finish());
    },
    drained: () => request.resume(),
    head({ status, reason, headers }) {
      if (leadsElsewhere(status, headers)) {
        isOver = true;
        answerWith(response, BAD_GATEWAY);
        return;
      }
      response.sendDate = false;
      response.writeHead(status, reason, clientResponseHeaders(headers, { upgrade: false }));
      // The page hears of a stream as it opens; most heads go out together with what follows them.
      queueMicrotask(() => hasBody || response.writableEnded || response.flushHeaders());
    },
    data(bytes) {
      hasBody = true;
      if (isOver) return;
      if (!response.write(bytes)) program?.pause();
    },
    end() {
      program = null;
      if (isOver) return;
      response.end();
      // What the program did not wait for still has to come in, before the page's next request.
      if (passed.body !== 'none') request.resume();
    },
    failed() {
      onFailed();
      // An answer half sent must end as a broken one, never as a whole one.
      if (response.headersSent) response.destroy();
      else answerWith(response, BAD_GATEWAY);
    },
  };
  response.on('drain', () => program?.resume());
  response.on('close', connections.ask(passed, answer));
}

/**
 * The client's own framing ends at the front, so a body without a length on its further way is
 * framed again, whatever the method: else its bytes would pass for the program's next request.
 */
function programRequest(
  { method = '', url: target = '', rawHeaders }: IncomingMessage,
  hopValue: string,
): ProgramRequest {
  const headers = upstreamRequestHeaders(rawHeaders, { upgrade: false, hopValue });
  const hasBody =
    single(rawHeaders, 'content-length') !== undefined ||
    single(rawHeaders, 'transfer-encoding') !== undefined;
  if (!hasBody) return { method, target, headers, body: 'none' };
  if (single(headers, 'content-length')) return { method, target, headers, body: 'sized' };
  headers.push('Transfer-Encoding', 'chunked');
  return { method, target, headers, body: 'chunked' };
}

/** The browser engine would send the request secret along to wherever a redirect leads. */
function leadsElsewhere(status: number, headers: RawHeaders): boolean {
  const location = single(headers, 'location');
  if (status < 300 || status > 399 || location === undefined) return false;
  if (location === null || !URL.canParse(location, LOCAL_ORIGIN)) return true;
  return new URL(location, LOCAL_ORIGIN).origin !== LOCAL_ORIGIN;
}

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
    if (!mayJoin() || client.destroyed) {
      cut(program);
      client.destroy();
      return;
    }
    const headers = clientResponseHeaders(answer.rawHeaders, { upgrade: true });
    client.write(`HTTP/1.1 101 Switching Protocols\r\n${headerLines(headers)}\r\n`, 'latin1');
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
    answer.pipe(client);
    answer.on('error', () => client.destroy());
  });
  request.on('error', () => {
    if (client.destroyed) return;
    onFailed();
    client.end(BAD_GATEWAY.bytes);
  });
  request.end();
}
