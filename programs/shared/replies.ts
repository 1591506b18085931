import type { IncomingMessage, ServerResponse } from 'node:http';
import { NO_PAGE_POLICY } from '../../src/shared/contracts/local-constants.ts';
import { readUpTo } from '../../src/shared/read-up-to.ts';
import { parseJson } from '../../src/shared/strict-read.ts';

/** Ends a request with this status and code; any other error is a fault of ours. */
export class RequestError extends Error {
  override readonly name = 'RequestError';
  readonly status: number;

  constructor(status: number) {
    super(`${status}`);
    this.status = status;
  }
}

export function replyJson(response: ServerResponse, value: unknown, status = 200): void {
  const body = JSON.stringify(value);
  response
    .writeHead(status, {
      'content-type': 'application/json',
      'content-length': Buffer.byteLength(body),
      ...PRIVATE,
    })
    .end(body);
}

export function replyEmpty(response: ServerResponse, status = 204): void {
  response.writeHead(status, PRIVATE).end();
}

/** Nothing of the workspace stays behind in the page session's cache, nor runs there as a page. */
export const PRIVATE = Object.freeze({
  'cache-control': 'no-store',
  'content-security-policy': NO_PAGE_POLICY,
  'x-content-type-options': 'nosniff',
});

export async function readJson(request: IncomingMessage, mostBytes: number): Promise<unknown> {
  const body = await readUpTo(mostBytes, request, () => {
    throw new RequestError(413);
  });
  const value = parseJson(body);
  if (value === undefined) throw new RequestError(400);
  return value;
}
