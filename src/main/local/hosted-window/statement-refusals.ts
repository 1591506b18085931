import type { HOSTED_STATEMENT_REFUSALS } from '../../../shared/contracts/hosted-statement.ts';

export type HostedRefusalCode = (typeof HOSTED_STATEMENT_REFUSALS)[number];

/** What the hosting page is told for the codes of the workspace's access and its account. */
const REFUSALS: Readonly<Record<string, HostedRefusalCode>> = Object.freeze({
  LOCAL_ACCESS_NOT_NOW: 'locked',
  LOCAL_ACCESS_LOCKED_MEANWHILE: 'locked',
  LOCAL_ACCESS_AUDIENCE_REFUSED: 'audience-refused',
  LOCAL_ACCOUNT_OTHER_ACCOUNT: 'other-account',
  'sign-in-needed': 'sign-in-needed',
  'not-signed-in': 'sign-in-needed',
  'session-refused': 'sign-in-needed',
  'renewal-refused': 'sign-in-needed',
  'sign-in-refused': 'sign-in-needed',
  'device-removed': 'device-removed',
  'account-suspended': 'account-suspended',
  'account-deleted': 'account-deleted',
  'signup-incomplete': 'signup-incomplete',
  'statements-off': 'switched-off',
  'application-unknown': 'switched-off',
  offline: 'offline',
  'service-unreachable': 'offline',
  'service-unavailable': 'unavailable',
  'service-answer-invalid': 'unavailable',
  'rate-limited': 'busy',
  'network-busy': 'busy',
  'invalid-request': 'request-invalid',
});

/** The cause is for the log, which takes no word that is not in the table. */
export function hostedRefusalOf(code: string): {
  readonly code: HostedRefusalCode;
  readonly cause: string;
} {
  const known = Object.hasOwn(REFUSALS, code) ? REFUSALS[code] : undefined;
  return known ? { code: known, cause: code } : { code: 'failed', cause: 'unknown' };
}
