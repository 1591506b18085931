import { type Clock, systemClock } from '../../../shared/timers.ts';
import {
  RadioFailure,
  type RadioFailureCode,
  raceRadioDeadline,
  refuse,
} from '../radio-failure.ts';
import type { HopResponse } from './open-hop.ts';
import { headerValue, type RadioResponse } from './radio-request.ts';

export interface BodyLimits {
  readonly maxBytes: number;
  readonly tooLargeCode: RadioFailureCode;
  readonly signal: AbortSignal;
  /** Counted from the first read on. */
  readonly timeoutMs: number;
  readonly clock?: Clock;
}

/** Reads an answer whole. The request ends with any failure. */
export async function readRadioBodyCapped(
  { response, abort }: HopResponse,
  { maxBytes, tooLargeCode, signal, timeoutMs, clock = systemClock }: BodyLimits,
): Promise<Uint8Array> {
  try {
    if (declaresMoreThan(maxBytes, response)) refuse(tooLargeCode, 'declared body too large');
    return await raceRadioDeadline(
      readAll(response.body, maxBytes, tooLargeCode),
      timeoutMs,
      signal,
      () => new RadioFailure('network', 'body read timed out'),
      clock,
    );
  } catch (error) {
    abort();
    throw error instanceof RadioFailure ? error : new RadioFailure('network', 'body read failed');
  }
}

/** A length that is none counts as too much. */
function declaresMoreThan(maxBytes: number, { headers }: RadioResponse): boolean {
  const declared = headerValue(headers, 'content-length')?.trim();
  if (!declared) return false;
  return !/^\d{1,15}$/.test(declared) || Number(declared) > maxBytes;
}

async function readAll(
  body: RadioResponse['body'],
  maxBytes: number,
  tooLargeCode: RadioFailureCode,
): Promise<Uint8Array> {
  const chunks: Uint8Array[] = [];
  let total = 0;
  for await (const chunk of body) {
    total += chunk.length;
    if (total > maxBytes) refuse(tooLargeCode, 'body too large');
    chunks.push(chunk);
  }
  return Buffer.concat(chunks, total);
}
