import { httpsGet } from '../../../platform/network/https-get.ts';
import type { Network } from '../../../platform/network/network.ts';
import type { TlsTrust } from '../../../platform/network/new-connection.ts';
import { screenFilterRequest } from '../../web-safety/request-screening.ts';
import type { SiteFilter } from '../../web-safety/site-filter.ts';
import { refuse } from '../radio-failure.ts';

/** Sends one GET to an address that was admitted. Follows no redirect. */
export type RadioRequest = (asked: {
  readonly url: string;
  readonly addresses: readonly string[];
  readonly headers: Readonly<Record<string, string>>;
  /** Ends the answer's body too. */
  readonly signal: AbortSignal;
}) => Promise<RadioResponse>;

export interface RadioResponse {
  readonly statusCode: number;
  readonly headers: RadioHeaders;
  /** Read once, piece by piece: the sender waits for whoever reads. */
  readonly body: AsyncIterable<Uint8Array>;
}

/** Names in small letters; what was sent several times may be a list. */
export type RadioHeaders = Readonly<Record<string, string | readonly string[] | undefined>>;

export interface RadioRequestPorts {
  readonly network: Pick<Network, 'connect'>;
  readonly tls?: TlsTrust | undefined;
  readonly siteFilter: Pick<SiteFilter, 'evaluateRadioUrl' | 'getActiveFilterPolicySnapshot'>;
  readonly userAgent: string;
}

/** All that the radio asks of the internet goes through here. */
export function createRadioRequest({
  siteFilter: { evaluateRadioUrl, getActiveFilterPolicySnapshot },
  userAgent,
  ...ports
}: RadioRequestPorts): RadioRequest {
  const get = httpsGet(ports);
  const rules = { evaluateUrl: evaluateRadioUrl, getActiveFilterPolicySnapshot };
  return async ({ url, headers, ...asked }) => {
    if (screenFilterRequest({ url, type: 'other' }, rules) !== true) {
      refuse('blocked-by-site-filter', 'blocked by the session filter');
    }
    const answer = await get(url, { ...asked, headers: { 'User-Agent': userAgent, ...headers } });
    return { statusCode: answer.statusCode ?? 0, headers: answer.headersDistinct, body: answer };
  };
}

/** The empty text when it was sent several times, so that none of them is believed. */
export function headerValue(headers: RadioHeaders, name: string): string | undefined {
  const value = headers[name];
  if (value === undefined || typeof value === 'string') return value;
  return value.length === 1 ? value[0] : '';
}
