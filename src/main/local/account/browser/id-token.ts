import { type Outcome, refused } from '../../../../shared/coded-error.ts';
import { type Fields, isFiniteNumber, text, whole } from '../../../../shared/strict-read.ts';
import { httpDateMs } from '../service/account-http.ts';
import { decodeCompactJws } from '../service/encoding.ts';

/**
 * The claims of a token that came over TLS from the pinned address, which is why its signature is
 * not checked here: the account service, to which it is shown, does.
 */
export function claimsOf(idToken: unknown): Fields | null {
  return isTokenText(idToken)
    ? (decodeCompactJws(idToken, MAX_TOKEN_CHARS)?.payload ?? null)
    : null;
}

export const MAX_TOKEN_CHARS = 8192;
export const isTokenText = text(MAX_TOKEN_CHARS, { pattern: /^[\w.-]+$/ });

export interface TokenTimes {
  readonly issuedAtSeconds: number;
  readonly expiresAtSeconds: number;
}

export function idTokenTimes(idToken: unknown): TokenTimes | null {
  const { iat, exp } = claimsOf(idToken) ?? {};
  return isInstant(iat) && isInstant(exp) ? { issuedAtSeconds: iat, expiresAtSeconds: exp } : null;
}

const isInstant = whole(0, 100_000_000_000);

/**
 * Whether the person entered their credentials for this very sign-in, judged by the directory's
 * clock alone: the computer's own may be wrong by hours. Null where the directory doesn't say.
 */
export function freshAuthentication(
  idToken: string,
  answerDate: string | null,
  elapsedSeconds: number,
): Outcome<{ authTime: number | null }, 'sign-in-failed' | 'sign-in-not-fresh'> {
  const claims = claimsOf(idToken);
  if (claims === null) return refused('sign-in-failed');
  const { auth_time: authTime } = claims;
  if (authTime === undefined) return { ok: true, authTime: null };
  const answeredMs = httpDateMs(answerDate ?? '');
  if (!isFiniteNumber(authTime) || answeredMs === null) return refused('sign-in-failed');
  const answeredAt = answeredMs / 1000;
  const openedAt = answeredAt - Math.max(0, elapsedSeconds);
  const fresh =
    authTime >= openedAt - FRESH_SLACK_SECONDS && authTime <= answeredAt + FRESH_SLACK_SECONDS;
  return fresh ? { ok: true, authTime } : refused('sign-in-not-fresh');
}

const FRESH_SLACK_SECONDS = 60;
