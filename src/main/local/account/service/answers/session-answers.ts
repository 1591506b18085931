import {
  isBoolean,
  isUuid,
  nullable,
  readRecord,
  whole,
} from '../../../../../shared/strict-read.ts';
import type { SessionCredentials, SignInNonce, StartedSession } from '../account-service.ts';
import { isAccountWayText } from '../account-ways.ts';
import {
  isAccountSessionToken,
  isRenewalHandle,
  isServiceInstant,
  SIGN_IN_NONCE_PATTERN,
} from '../text-forms.ts';

const CREDENTIALS = {
  sessionToken: isAccountSessionToken,
  sessionExpiresIn: whole(1, 86_400),
  renewalHandle: isRenewalHandle,
  renewalExpiresAt: isServiceInstant,
};
const REPEAT = { renewalRepeatSeconds: whole(0, 3600) };

export function parseCredentials(body: unknown): SessionCredentials | null {
  const read = readRecord(body, CREDENTIALS, REPEAT);
  return read && Object.freeze({ renewalRepeatSeconds: 0, ...read });
}

export function parseStartedSession(body: unknown): StartedSession | null {
  const read = readRecord(
    body,
    {
      ...CREDENTIALS,
      accountId: isUuid,
      deviceId: isUuid,
      deletionDueAt: nullable(isServiceInstant),
    },
    { ...REPEAT, signupCompletedVia: nullable(isAccountWayText), provisional: isBoolean },
  );
  const absent = { renewalRepeatSeconds: 0, signupCompletedVia: null, provisional: false };
  return read && Object.freeze({ ...absent, ...read });
}

export function parseSignInNonce(body: unknown): SignInNonce | null {
  const read = readRecord(body, {
    nonce: (value): value is string =>
      typeof value === 'string' && SIGN_IN_NONCE_PATTERN.test(value),
    expiresIn: whole(1, 600),
  });
  if (read === null) return null;
  const [, issuedAt] = SIGN_IN_NONCE_PATTERN.exec(read.nonce) ?? [];
  return Object.freeze({ ...read, issuedAtSeconds: Number(issuedAt) });
}
