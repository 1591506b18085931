import { request as ask, type IncomingMessage, type ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { pipeline } from 'node:stream';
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
    const { statusCode = 502, statusMessage, rawHeaders: headers } = answer;
    // The engine would take it for the proxy's own question and answer with the session's login.
    if (statusCode === 407) {
      site.destroy();
      response.destroy();
      return;
    }
    response.sendDate = false;
    response.writeHead(statusCode, statusMessage, endToEnd(headers));
    pipeline(answer, response, () => {});
  });
  passed.on('error', () => response.destroy());
  pipeline(request, passed, () => {});
}

/** The session's login to the proxy, above all, is for the proxy alone. */
function endToEnd(headers: readonly string[]): string[] {
  return withoutHeaders(headers, HOP_BY_HOP, connectionListed(headers));
}
