import { oneOf } from '../../../../shared/strict-read.ts';

/** What a provider may name in the terms of its sign-in protocol; any other error is "other". */
export const PROVIDER_ERROR_NAMES = Object.freeze([
  'invalid_request',
  'invalid_grant',
  'invalid_client',
  'invalid_scope',
  'invalid_token',
  'invalid_resource',
  'unauthorized_client',
  'unsupported_grant_type',
  'unsupported_response_type',
  'access_denied',
  'consent_required',
  'interaction_required',
  'login_required',
  'server_error',
  'temporarily_unavailable',
  // Google's own, for programs installed on a computer.
  'admin_policy_enforced',
  'org_internal',
  'deleted_client',
  'redirect_uri_mismatch',
  'disallowed_useragent',
] as const);

export type ProviderError = (typeof PROVIDER_ERROR_NAMES)[number] | 'other';

const isNamed = oneOf(PROVIDER_ERROR_NAMES);

export function providerErrorOf(value: unknown): ProviderError {
  return isNamed(value) ? value : 'other';
}
