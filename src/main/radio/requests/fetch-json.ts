/*
 * Gets one JSON value over a single hop: the address is judged, the request opened, status and
 * type checked, then the body read, decoded and parsed. Each step that fails throws, so a returned
 * value has passed them all. Its shape is still unknown and left to the caller.
 */
import { parseJson } from '../../../shared/strict-read.ts';
import { contentTypeEssence } from '../formats/media-types.ts';
import { utf8Text } from '../formats/utf8-text.ts';
import { refuse, type StepLimits } from '../radio-failure.ts';
import { assertRadioHopAllowed, type HopPolicy, RADIO_DNS_TIMEOUT_MS } from './hop-policy.ts';
import { openRadioHop } from './open-hop.ts';
import { headerValue, type RadioRequest } from './radio-request.ts';
import { readRadioBodyCapped } from './read-body.ts';

/** The time is for the answer and its body together; finding the host has one of its own. */
interface JsonRequest extends StepLimits {
  readonly request: RadioRequest;
  readonly policy: HopPolicy;
  readonly maxBytes: number;
  readonly onHostResolved?: (() => void) | undefined;
}

/** Asks the station directory, and is never led elsewhere by it. */
export async function fetchRadioJson(
  url: string,
  { request, policy, maxBytes, onHostResolved = () => {}, ...limits }: JsonRequest,
): Promise<unknown> {
  // Set after the spread, 5000 ms replaces the caller's timeoutMs here; signal and clock stay the
  // same.
  const finding = { ...limits, timeoutMs: RADIO_DNS_TIMEOUT_MS };
  const admitted = await assertRadioHopAllowed(url, policy, finding);
  onHostResolved();
  const { clock, timeoutMs } = limits;
  // Taken once the host is found. Of 8000 ms, an answer after 3000 leaves the body 5000.
  const deadline = clock.elapsed() + timeoutMs;
  const hop = await openRadioHop(request, { ...admitted, accept: 'application/json', ...limits });
  if (hop.kind === 'redirect') refuse('network', 'directory redirect refused');
  const { statusCode, headers } = hop.response;
  const fault = faultOf(statusCode, contentTypeEssence(headerValue(headers, 'content-type')));
  // An unread body would keep the request open, so it is ended before the refusal. A redirect
  // needs no such call, as openRadioHop has already ended it.
  if (fault !== null) {
    hop.abort();
    refuse('network', fault);
  }
  const body = await readRadioBodyCapped(hop, {
    maxBytes,
    tooLargeCode: 'network',
    ...limits,
    timeoutMs: deadline - clock.elapsed(),
  });
  const text = utf8Text(body) ?? refuse('network', 'directory body is not UTF-8');
  const value = parseJson(text);
  // A body of null is valid JSON and passes.
  if (value === undefined) refuse('network', 'directory body is not JSON');
  return value;
}

/**
 * Even 204 is a fault. A missing or repeated Content-Type gives an empty essence and fails too.
 */
function faultOf(statusCode: number, essence: string): string | null {
  if (statusCode !== 200) return `directory status ${statusCode}`;
  const isJson = essence === 'application/json' || essence.endsWith('+json');
  return isJson ? null : 'directory answered a non-JSON body';
}
