import type { ServerResponse } from 'node:http';
import { PROVIDER_ERROR_NAMES } from '../../src/main/local/connections/providers/provider-errors.ts';
import { type Guarded, oneOf, record, text } from '../../src/shared/strict-read.ts';
import { writeEndlessly, writeJson } from '../http.ts';

const route = oneOf(['authorize', 'token', 'revoke', 'profile']);
export type ProviderRoute = Guarded<typeof route>;

/** What the providers do wrong at the next request of a route, whichever of them it reaches. */
const FAULTS = [
  // Such as "invalid_grant", "consent_required" or "admin_policy_enforced".
  record({ do: oneOf(['refuse']), route, error: oneOf([...PROVIDER_ERROR_NAMES, 'other']) }),
  // The wait is in seconds or a date; left out, none is named.
  record({ do: oneOf(['overload']), route, status: oneOf([429, 503]) }, { retryAfter: text(40) }),
  record({ do: oneOf(['answer-wrongly', 'answer-endlessly', 'stay-silent']), route }),
] as const;
export type ProviderFault = Guarded<(typeof FAULTS)[number]>;

const endGrants = record({ do: oneOf(['end-grants']) });
export type ProviderCommand = ProviderFault | Guarded<typeof endGrants>;

/** Null for a slip of the pen, which is told. */
export function readProviderCommand(body: unknown): ProviderCommand | null {
  return [...FAULTS, endGrants].some(form => form(body)) ? (body as ProviderCommand) : null;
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
