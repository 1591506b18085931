/*
 * Plays the network for the request tests: partial answers are filled up to whole responses and
 * served by a mock that records its calls.
 */
import { vi } from 'vitest';
import type {
  RadioHeaders,
  RadioRequest,
  RadioResponse,
} from '../../../../src/main/radio/requests/radio-request.ts';

export interface PlayedAnswer {
  readonly statusCode?: number;
  readonly headers?: RadioHeaders;
  readonly body?: readonly (string | Uint8Array)[] | AsyncIterable<Uint8Array>;
}

export function playedResponse({
  statusCode = 200,
  headers = {},
  body = [],
}: PlayedAnswer = {}): RadioResponse {
  // A ready stream passes through as it is, so a test can stall or watch it.
  return { statusCode, headers, body: Symbol.asyncIterator in body ? body : pieces(body) };
}

/** A request that answers so, and remembers by its signal whether it was ended. */
export function playedRequest(answer: () => RadioResponse | Promise<RadioResponse>) {
  const request = vi.fn<RadioRequest>(async () => answer());
  // Looks at the latest call, and gives undefined before the first.
  const isEnded = () => request.mock.lastCall?.[0].signal.aborted;
  return { request, isEnded };
}

async function* pieces(body: readonly (string | Uint8Array)[]) {
  for (const piece of body) yield Buffer.from(piece);
}
