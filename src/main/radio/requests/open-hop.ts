import {
  asRadioFailure,
  raceRadioDeadline,
  type StepLimits,
  throwIfAborted,
} from '../radio-failure.ts';
import type { AdmittedHop } from './hop-policy.ts';
import { headerValue, type RadioRequest, type RadioResponse } from './radio-request.ts';

/** The limits hold until the answer begins: whoever reads its body sets them anew. */
interface HopRequest extends AdmittedHop, StepLimits {
  readonly accept: string;
  /** Asks a station to send its titles inside the sound. */
  readonly icyMetadata?: boolean;
}

type HopAnswer =
  | { readonly kind: 'redirect'; readonly statusCode: number; readonly location: string }
  | HopResponse;

export interface HopResponse {
  readonly kind: 'response';
  readonly response: RadioResponse;
  /** Ends the request, which otherwise lasts as long as its body. */
  abort(): void;
}

/** Asks for one admitted address. No request outlives a failure or a redirect. */
export async function openRadioHop(
  request: RadioRequest,
  { url, addresses, accept, icyMetadata = false, ...limits }: HopRequest,
): Promise<HopAnswer> {
  throwIfAborted(limits.signal);
  const open = new AbortController();
  const abort = () => open.abort();
  const headers = { Accept: accept, ...(icyMetadata && { 'Icy-MetaData': '1' }) };
  try {
    const response = await raceRadioDeadline(
      request({ url: url.href, addresses, headers, signal: open.signal }),
      limits,
      'no response in time',
    );
    const { statusCode } = response;
    const location = REDIRECTS.has(statusCode) && headerValue(response.headers, 'location');
    if (!location) return Object.freeze({ kind: 'response', response, abort });
    abort();
    return Object.freeze({ kind: 'redirect', statusCode, location });
  } catch (error) {
    abort();
    const message = error instanceof Error ? error.message : String(error);
    throw asRadioFailure(error, message.slice(0, 200));
  }
}

const REDIRECTS: ReadonlySet<number> = new Set([301, 302, 303, 307, 308]);
