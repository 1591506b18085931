import { parseJson } from '../../../shared/strict-read.ts';
import { type Clock, systemClock } from '../../../shared/timers.ts';
import { contentTypeEssence } from '../formats/media-types.ts';
import { utf8Text } from '../formats/utf8-text.ts';
import { refuse } from '../radio-failure.ts';
import { assertRadioHopAllowed, type HopPolicy } from './hop-policy.ts';
import { openRadioHop } from './open-hop.ts';
import { headerValue, type RadioRequest } from './radio-request.ts';
import { readRadioBodyCapped } from './read-body.ts';

export interface JsonRequest {
  readonly request: RadioRequest;
  readonly policy: HopPolicy;
  readonly maxBytes: number;
  /** For the answer and its body together; finding the host has a time of its own. */
  readonly timeoutMs: number;
  readonly signal: AbortSignal;
  readonly onHostResolved?: (() => void) | undefined;
  readonly clock?: Clock;
}

/** Asks the station directory, and is never led elsewhere by it. */
export async function fetchRadioJson(
  url: string,
  {
    request,
    policy,
    maxBytes,
    timeoutMs,
    signal,
    onHostResolved = () => {},
    clock = systemClock,
  }: JsonRequest,
): Promise<unknown> {
  const admitted = await assertRadioHopAllowed(url, policy, signal, undefined, clock);
  onHostResolved();
  const deadline = clock.elapsed() + timeoutMs;
  const accept = 'application/json';
  const hop = await openRadioHop(request, { ...admitted, accept, signal, timeoutMs }, clock);
  if (hop.kind === 'redirect') refuse('network', 'directory redirect refused');
  const { statusCode, headers } = hop.response;
  const fault = faultOf(statusCode, contentTypeEssence(headerValue(headers, 'content-type')));
  if (fault !== null) {
    hop.abort();
    refuse('network', fault);
  }
  const body = await readRadioBodyCapped(hop, {
    maxBytes,
    tooLargeCode: 'network',
    signal,
    timeoutMs: deadline - clock.elapsed(),
    clock,
  });
  const text = utf8Text(body) ?? refuse('network', 'directory body is not UTF-8');
  const value = parseJson(text);
  if (value === undefined) refuse('network', 'directory body is not JSON');
  return value;
}

function faultOf(statusCode: number, essence: string): string | null {
  if (statusCode !== 200) return `directory status ${statusCode}`;
  const isJson = essence === 'application/json' || essence.endsWith('+json');
  return isJson ? null : 'directory answered a non-JSON body';
}
