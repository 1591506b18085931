/*
 * Reads an answer's body into memory under a cap on bytes and a limit on time. A length declared
 * in the headers is judged first, so an answer that admits to being too large is refused unread;
 * the cap then goes along with the read, as the header may be absent.
 */
import { readUpTo } from '../../../shared/read-up-to.ts';
import {
  asRadioFailure,
  type RadioFailureCode,
  raceRadioDeadline,
  refuse,
  type StepLimits,
} from '../radio-failure.ts';
import type { HopResponse } from './open-hop.ts';
import { headerValue, type RadioResponse } from './radio-request.ts';

interface BodyLimits extends StepLimits {
  readonly maxBytes: number;
  readonly tooLargeCode: RadioFailureCode;
}

/** Reads an answer whole. The request ends with any failure. */
export async function readRadioBodyCapped(
  { response, abort }: HopResponse,
  { maxBytes, tooLargeCode, ...limits }: BodyLimits,
): Promise<Uint8Array> {
  try {
    if (declaresMoreThan(maxBytes, response)) refuse(tooLargeCode, 'declared body too large');
    return await raceRadioDeadline(
      readUpTo(maxBytes, response.body, () => refuse(tooLargeCode, 'body too large')),
      limits,
      'body read timed out',
    );
  } catch (error) {
    abort();
    throw asRadioFailure(error, 'body read failed');
  }
}

/** A length that is none counts as too much. */
function declaresMoreThan(maxBytes: number, { headers }: RadioResponse): boolean {
  const declared = headerValue(headers, 'content-length')?.trim();
  if (!declared) return false;
  // Fifteen digits stay exact as a number. With a cap of 65536, `65536` passes, while `65537`,
  // `-1` and `1e3` are refused.
  return !/^\d{1,15}$/.test(declared) || Number(declared) > maxBytes;
}
