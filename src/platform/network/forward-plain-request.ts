import { request as ask, type IncomingMessage, type ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { pipeline } from 'node:stream';
import { safely } from '../../shared/guarded.ts';
import { connectionListed, HOP_BY_HOP, withoutHeaders } from '../../shared/raw-headers.ts';

/** Asks the site at the other end of the socket, and passes its answer on as it comes. */
export function forwardPlainRequest(
  request: IncomingMessage,
  response: ServerResponse,
  site: Socket,
): void {
  const { method, url = '', rawHeaders } = request;
  const { pathname, search } = new URL(url);
  const passed = ask({
    createConnection: () => site,
    method,
    path: pathname + search,
    headers: endToEnd(rawHeaders),
    setHost: false,
  });
  passed.on('response', answer => {
    if (passHead(answer, response)) pipeline(answer, response, () => {});
    else response.destroy();
  });
  // What switches to another protocol unasked comes as no answer and no error, but as the end alone.
  passed.on('error', () => {}).on('close', () => response.headersSent || response.destroy());
  response.on('close', () => site.destroy());
  pipeline(request, passed, () => {});
}

/** False for an answer that no page may get. */
function passHead(
  { statusCode = 0, statusMessage, rawHeaders }: IncomingMessage,
  response: ServerResponse,
): boolean {
  // The engine would take 407 for the proxy's own question and answer with the session's login.
  if (statusCode < 200 || statusCode === 407) return false;
  response.sendDate = false;
  // The runtime reads more from a site than it is willing to write.
  return safely(() => {
    // The page hears of a stream as it opens, however long its first words take.
    response.writeHead(statusCode, statusMessage, endToEnd(rawHeaders)).flushHeaders();
    return true;
  }, false);
}

/** The session's login to the proxy, above all, is for the proxy alone. */
function endToEnd(headers: readonly string[]): string[] {
  return withoutHeaders(headers, HOP_BY_HOP, connectionListed(headers));
}
