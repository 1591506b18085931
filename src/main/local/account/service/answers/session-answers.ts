/*
 * Turns the bodies of the service's answers about sessions and sign-in nonces into frozen, typed
 * values, or into null when a body does not fit. The tables of guards serve twice: readRecord
 * checks a body against them at run time, and the session types are derived from them, so a
 * changed guard changes the type too. Session fields that the service may leave out get a default,
 * so callers need not handle their absence.
 */
import {
  isBoolean,
  isUuid,
  nullable,
  type Read,
  readRecord,
  whole,
} from '../../../../../shared/strict-read.ts';
import { isAccountWayText } from '../account-ways.ts';
import {
  isAccountSessionToken,
  isRenewalHandle,
  isServiceInstant,
  SIGN_IN_NONCE_PATTERN,
} from '../text-forms.ts';

const CREDENTIALS = {
  sessionToken: isAccountSessionToken,
  /** In seconds. */
  sessionExpiresIn: whole(1, 86_400),
  renewalHandle: isRenewalHandle,
  renewalExpiresAt: isServiceInstant,
};
/** So long the same handle may be presented once more; 0 is not at all. */
const REPEAT = { renewalRepeatSeconds: whole(0, 3600) };
export type SessionCredentials = Required<Read<typeof CREDENTIALS, typeof REPEAT>>;

const STARTED = {
  ...CREDENTIALS,
  accountId: isUuid,
  deviceId: isUuid,
  deletionDueAt: nullable(isServiceInstant),
};
const PERHAPS_SAID = {
  ...REPEAT,
  signupCompletedVia: nullable(isAccountWayText),
  /** A new account that counts only once the person has said yes to it. */
  provisional: isBoolean,
};
export type StartedSession = Required<Read<typeof STARTED, typeof PERHAPS_SAID>>;

export function parseCredentials(body: unknown): SessionCredentials | null {
  const read = readRecord(body, CREDENTIALS, REPEAT);
  // The default stands before the spread, so a value that was read replaces it: a body without the
  // field yields 0, one that says 30 yields 30.
  return read && Object.freeze({ renewalRepeatSeconds: 0, ...read });
}

export function parseStartedSession(body: unknown): StartedSession | null {
  const read = readRecord(body, STARTED, PERHAPS_SAID);
  const absent = { renewalRepeatSeconds: 0, signupCompletedVia: null, provisional: false };
  return read && Object.freeze({ ...absent, ...read });
}

export type SignInNonce = NonNullable<ReturnType<typeof parseSignInNonce>>;

export function parseSignInNonce(body: unknown) {
  const read = readRecord(body, {
    nonce: (value): value is string =>
      typeof value === 'string' && SIGN_IN_NONCE_PATTERN.test(value),
    expiresIn: whole(1, 600),
  });
  if (read === null) return null;
  // The time of issue is the pattern's first group, so it comes out of the nonce's own text and
  // not from another field of the body.
  const [, issuedAt] = SIGN_IN_NONCE_PATTERN.exec(read.nonce) ?? [];
  return Object.freeze({ ...read, issuedAtSeconds: Number(issuedAt) });
}
