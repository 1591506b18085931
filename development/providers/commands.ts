import type { ServerResponse } from 'node:http';
import {
  PROVIDER_ERROR_NAMES,
  type ProviderError,
} from '../../src/main/local/connections/providers/provider-errors.ts';
import { oneOf, record, text } from '../../src/shared/strict-read.ts';
import { writeEndlessly, writeJson } from '../http.ts';

const ROUTES = ['authorize', 'token', 'revoke', 'profile'] as const;
export type ProviderRoute = (typeof ROUTES)[number];

/** What the providers do wrong at the next request of a route, whichever of them it reaches. */
export type ProviderFault =
  /** Such as "invalid_grant", "consent_required" or "admin_policy_enforced". */
  | { readonly do: 'refuse'; readonly route: ProviderRoute; readonly error: ProviderError }
  | {
      readonly do: 'overload';
      readonly route: ProviderRoute;
      readonly status: 429 | 503;
      /** Seconds or a date; left out, no wait is named. */
      readonly retryAfter?: string;
    }
  | { readonly do: (typeof DUMB)[number]; readonly route: ProviderRoute };

const DUMB = ['answer-wrongly', 'answer-endlessly', 'stay-silent'] as const;

export type ProviderCommand = ProviderFault | { readonly do: 'end-grants' };

const route = oneOf(ROUTES);
const FORMS = [
  record({ do: oneOf(['refuse']), route, error: oneOf([...PROVIDER_ERROR_NAMES, 'other']) }),
  record({ do: oneOf(['overload']), route, status: oneOf([429, 503]) }, { retryAfter: text(40) }),
  record({ do: oneOf(DUMB), route }),
  record({ do: oneOf(['end-grants']) }),
];

/** Null for a slip of the pen, which is told. */
export function readProviderCommand(body: unknown): ProviderCommand | null {
  return FORMS.some(form => form(body)) ? (body as ProviderCommand) : null;
}

/** What comes in place of an answer; nothing at all where the provider stays silent. */
export function misbehave(response: ServerResponse, fault: ProviderFault) {
  if (fault.do === 'refuse') {
    writeJson(response, 400, { error: fault.error });
  } else if (fault.do === 'overload') {
    const { status, retryAfter } = fault;
    if (retryAfter !== undefined) response.setHeader('retry-after', retryAfter);
    writeJson(response, status, {});
  } else if (fault.do === 'answer-wrongly') {
    response.setHeader('content-type', 'text/html');
    response.end('<p>Sign in to this network first.</p>');
  } else if (fault.do === 'answer-endlessly') {
    response.setHeader('content-type', 'application/json');
    writeEndlessly(response);
  }
}
