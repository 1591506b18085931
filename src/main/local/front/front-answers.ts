import type { ServerResponse } from 'node:http';
import { headerLines, type RawHeaders } from '../../../shared/raw-headers.ts';
import type { ResponseHead } from './response-reader.ts';

/** An answer of the front's own: without a body, and the last one on its connection. */
export interface FixedAnswer extends ResponseHead {
  /** The whole answer, for a socket that no longer has a response. */
  readonly bytes: Buffer;
}

const EMPTY = ['content-length', '0'];
const UNKEPT = ['cache-control', 'no-store'];
const LAST = ['connection', 'close'];

/** For every refusal: which check failed is for the counters alone, never for who asked. */
export const REFUSAL = fixed(403, 'Forbidden', [...EMPTY, ...UNKEPT, ...LAST]);
/** The program is not running just now; the page asks again after a second. */
export const UNAVAILABLE = fixed(503, 'Service Unavailable', [
  ...EMPTY,
  ...UNKEPT,
  ...['retry-after', '1'],
  ...LAST,
]);
export const BAD_GATEWAY = fixed(502, 'Bad Gateway', [...EMPTY, ...UNKEPT, ...LAST]);
export const BAD_REQUEST = fixed(400, 'Bad Request', [...EMPTY, ...LAST]);

export function answerWith(response: ServerResponse, answer: FixedAnswer): void {
  response.sendDate = false;
  response.writeHead(answer.status, answer.reason, [...answer.headers]);
  response.end();
}

function fixed(status: number, reason: string, headers: RawHeaders): FixedAnswer {
  const bytes = Buffer.from(
    `HTTP/1.1 ${status} ${reason}\r\n${headerLines(headers)}\r\n`,
    'latin1',
  );
  return Object.freeze({ status, reason, headers: Object.freeze(headers), bytes });
}
