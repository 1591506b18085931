import { oneOf } from '../../../../shared/strict-read.ts';

/** What the account service refuses with, and the one HTTP status that each code comes with. */
export const SERVICE_REFUSAL_STATUS = Object.freeze({
  'bad-request': 400,
  'body-too-large': 413,
  'unsupported-media-type': 415,
  'not-found': 404,
  'method-not-allowed': 405,
  'sign-in-refused': 401,
  'proof-refused': 401,
  'use-dpop-nonce': 401,
  'session-refused': 401,
  'renewal-refused': 401,
  'account-suspended': 403,
  'account-deleted': 403,
  'device-removed': 403,
  'device-limit-reached': 409,
  'device-key-in-use': 409,
  'signup-incomplete': 403,
  'signup-way-mismatch': 403,
  'statements-off': 403,
  'account-not-confirmed': 403,
  'application-unknown': 403,
  'rate-limited': 429,
  'service-unavailable': 503,
  'edge-refused': 403,
  'fresh-sign-in-required': 403,
  'device-signed-in-later': 409,
  'deletion-waiting': 409,
  'document-not-published': 409,
  'account-not-suspended': 403,
  'signup-code-required': 403,
  'signup-code-refused': 403,
  'signup-identity-removed': 403,
  'recovery-not-needed': 409,
  'device-recently-active': 409,
});

export type ServiceRefusalCode = keyof typeof SERVICE_REFUSAL_STATUS;

const SERVICE_REFUSAL_CODES = Object.freeze(
  Object.keys(SERVICE_REFUSAL_STATUS) as ServiceRefusalCode[],
);
export const isServiceRefusalCode = oneOf(SERVICE_REFUSAL_CODES);

/** What the service refuses with, and what the account client says of itself. */
export type AccountCode =
  | ServiceRefusalCode
  | 'not-signed-in'
  | 'already-signed-in'
  | 'sign-in-needed'
  | 'sign-in-cancelled'
  | 'sign-in-superseded'
  | 'sign-in-timed-out'
  | 'sign-in-failed'
  | 'sign-in-not-fresh'
  | 'sign-in-cannot-be-fresh'
  | 'sign-in-not-confirmed'
  | 'browser-unavailable'
  | 'offline'
  | 'service-unreachable'
  | 'network-busy'
  | 'service-answer-invalid'
  | 'keystore-unavailable'
  | 'keystore-weak'
  | 'keystore-failed-self-check'
  | 'storage-failed'
  | 'invalid-request'
  | 'unsupported-platform'
  | 'closed'
  | 'unexpected-failure'
  | 'sign-in-way-unavailable'
  | 'sign-in-expired'
  | 'sign-in-stale-session';

/** What a "rate-limited" refusal has counted. */
const RATE_LIMIT_KINDS = Object.freeze([
  'short',
  'removals-today',
  'deletion-requests-today',
  'exports-today',
  'sign-ins-this-hour',
  'renewals-this-hour',
  'sign-up-tries-this-hour',
  'way-back-limit',
  'later',
] as const);
export type RateLimitKind = (typeof RATE_LIMIT_KINDS)[number];

/** A wait up to this long is the service's limit of the moment, not one of the route's own. */
const SHORT_LIMIT_SECONDS = 60;

export function rateLimitKindOf(
  longerLimit: RateLimitKind | null,
  retryAfterSeconds: number | null,
): RateLimitKind {
  if (retryAfterSeconds === null) return 'later';
  return retryAfterSeconds <= SHORT_LIMIT_SECONDS ? 'short' : (longerLimit ?? 'later');
}

/** Which computers a notice of each kind names; the others stay null. */
export const NOTICE_SHAPES = Object.freeze({
  'device-added': { removedDevice: false, newDevice: true, actingDevice: false },
  'device-removed-by-recovery': { removedDevice: true, newDevice: true, actingDevice: false },
  'device-removed-by-person': { removedDevice: true, newDevice: false, actingDevice: true },
  'account-deletion-requested': { removedDevice: false, newDevice: false, actingDevice: true },
  'account-deletion-cancelled': { removedDevice: false, newDevice: false, actingDevice: true },
  'account-exported': { removedDevice: false, newDevice: false, actingDevice: true },
});
export type NoticeKind = keyof typeof NOTICE_SHAPES;

/** Without this word the service ends no account. */
export const DELETION_WORD = 'delete-my-account';
