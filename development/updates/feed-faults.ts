import type { ServerResponse } from 'node:http';
import { writeEndlessly } from '../http.ts';

/** What the feed does wrong at the next request of a kind. */
export type FeedFault = { readonly route: 'timestamp' | 'manifest' | 'file' } & (
  | { readonly do: 'answer'; readonly status: number; readonly headers?: Record<string, string> }
  /** Nothing is ever heard. */
  | { readonly do: 'stay-silent' }
  /** After so many bytes nothing more comes, or the connection breaks, or the answer just ends. */
  | { readonly do: 'fall-silent' | 'break-off' | 'end-early'; readonly after: number }
  /** More and more bytes follow those asked for, without a word on how many. */
  | { readonly do: 'never-end' }
  /** So many bytes come in a second, however long that takes. */
  | { readonly do: 'trickle'; readonly bytesPerSecond: number }
  | { readonly do: 'change-byte'; readonly at: number }
  /** The whole file comes though a part of it was asked for. */
  | { readonly do: 'ignore-range' }
  /** Another part comes than the one asked for, as the answer honestly says. */
  | { readonly do: 'shift-range'; readonly by: number }
);

interface Part {
  readonly whole: Buffer;
  readonly start: number;
  readonly ranged: boolean;
}

export function answer(response: ServerResponse, asked: Part, fault: FeedFault | null) {
  const { whole, start, ranged } = partOf(asked, fault);
  const body = whole.subarray(start);
  if (fault?.do === 'answer') {
    response.writeHead(fault.status, fault.headers).end();
    return;
  }
  if (fault?.do === 'stay-silent') return;
  if (ranged) {
    response.setHeader('content-range', `bytes ${start}-${whole.length - 1}/${whole.length}`);
  }
  if (fault?.do !== 'never-end' && fault?.do !== 'end-early') {
    response.setHeader('content-length', body.length);
  }
  response.writeHead(ranged ? 206 : 200);
  send(response, body, fault);
}

function partOf({ whole, start, ranged }: Part, fault: FeedFault | null): Part {
  if (fault?.do === 'ignore-range') return { whole, start: 0, ranged: false };
  if (fault?.do === 'shift-range') return { whole, start: start + fault.by, ranged };
  if (fault?.do !== 'change-byte') return { whole, start, ranged };
  const changed = Buffer.from(whole);
  changed[fault.at] = (changed[fault.at] ?? 0) ^ 1;
  return { whole: changed, start, ranged };
}

function send(response: ServerResponse, body: Buffer, fault: FeedFault | null) {
  if (fault?.do === 'fall-silent') {
    response.write(body.subarray(0, fault.after));
  } else if (fault?.do === 'break-off') {
    response.write(body.subarray(0, fault.after), () => response.destroy());
  } else if (fault?.do === 'end-early') {
    response.end(body.subarray(0, fault.after));
  } else if (fault?.do === 'trickle') {
    trickle(response, body, fault.bytesPerSecond);
  } else if (fault?.do === 'never-end') {
    response.write(body);
    writeEndlessly(response);
  } else {
    response.end(body);
  }
}

function trickle(response: ServerResponse, body: Buffer, bytesPerSecond: number) {
  const step = Math.max(1, Math.ceil(bytesPerSecond / 10));
  let sent = 0;
  const timer = setInterval(() => {
    response.write(body.subarray(sent, sent + step));
    sent += step;
    if (sent >= body.length) response.end();
  }, 100);
  response.on('close', () => clearInterval(timer));
}
