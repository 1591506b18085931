import { type Outcome, refused } from '../../../../shared/coded-error.ts';
import { sameSecret } from '../../../../shared/secret-bytes.ts';
import {
  type Fields,
  type Guard,
  isFiniteNumber,
  isUuid,
  whole,
} from '../../../../shared/strict-read.ts';
import { httpDateMs } from '../service/account-http.ts';
import { decodeCompactJws } from '../service/encoding.ts';

/**
 * The claims of a token that came over TLS from the pinned address, which is why its signature is
 * not checked here: the account service, to which it is shown, does.
 */
export function claimsOf(idToken: unknown, maxChars = MAX_TOKEN_CHARS): Fields | null {
  return decodeCompactJws(idToken, maxChars)?.payload ?? null;
}

/** For whom an identity token must be made. */
export interface ExpectedToken {
  readonly clientId: string;
  readonly nonce: string;
}

/** The same, of a token that was made for this client in this very round and still holds. */
export function ownClaimsOf(
  idToken: unknown,
  { clientId, nonce }: ExpectedToken,
  nowSeconds: number,
  maxChars?: number,
): Fields | null {
  const claims = claimsOf(idToken, maxChars);
  const isOwn =
    typeof claims?.nonce === 'string' &&
    sameSecret(claims.nonce, nonce) &&
    claims.aud === clientId &&
    isFiniteNumber(claims.exp) &&
    claims.exp > nowSeconds - ID_TOKEN_SKEW_SECONDS;
  return isOwn ? claims : null;
}

/** The computer's clock may be a little wrong. */
const ID_TOKEN_SKEW_SECONDS = 300;

export const MAX_TOKEN_CHARS = 8192;

/** A UUID in either case, as directories write their ids. */
export const isGuid: Guard<string> = (value): value is string =>
  typeof value === 'string' && isUuid(value.toLowerCase());

export type TokenTimes = NonNullable<ReturnType<typeof idTokenTimes>>;

export function idTokenTimes(idToken: unknown) {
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
