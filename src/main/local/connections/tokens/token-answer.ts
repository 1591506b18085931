/*
 * Turns the outcome of a token request into tokens or one of three failures: reconnect,
 * unavailable or failed. The status is judged first, then the JSON body, and a member that fails
 * its guard makes the whole answer a failure, so no half-read tokens get out. `approvedScopesOf`
 * is a second step on tokens already read: it compares the scopes asked for with those the
 * provider granted.
 */
import { safely } from '../../../../shared/guarded.ts';
import {
  type Fields,
  type Guard,
  readMembers,
  text,
  whole,
} from '../../../../shared/strict-read.ts';
import {
  httpDateMs,
  jsonObjectOf,
  singleHeader,
  type TransportAnswer,
  type TransportOutcome,
} from '../../account/service/account-http.ts';
import { PROVIDER_ORIGINS } from '../providers/provider-addresses.ts';
import { type ProviderError, providerErrorOf } from '../providers/provider-errors.ts';
import { isAccessToken, isRefreshToken } from './grant-forms.ts';
import { retrySeconds } from './waits.ts';

/** What a provider's token endpoint answered, judged before anything is taken from it. */
export type TokenAnswer = Tokens | TokenFailure;

export type Tokens = NonNullable<ReturnType<typeof readTokens>>;

export type TokenFailure =
  /** The grant is gone: the person must connect again. */
  | { readonly kind: 'reconnect'; readonly error: ProviderError }
  | {
      readonly kind: 'unavailable';
      /** Null when the provider named no wait. */
      readonly retryAfterSeconds: number | null;
      readonly error: ProviderError;
    }
  | { readonly kind: 'failed'; readonly error: ProviderError };

export const MAX_TOKEN_ANSWER_BYTES = 131_072;
export const MAX_ID_TOKEN_CHARS = 16_384;
const MAX_SCOPE_CHARS = 4096;
const MAX_LIFETIME_SECONDS = 86_400;

const RECONNECT_ERRORS: readonly ProviderError[] = [
  'invalid_grant',
  'interaction_required',
  'consent_required',
  'admin_policy_enforced',
];
const UNAVAILABLE_ERRORS: readonly ProviderError[] = ['temporarily_unavailable', 'server_error'];

export function readTokenAnswer(outcome: TransportOutcome, nowMs: number): TokenAnswer {
  // Without an answer the provider has judged nothing, so a later try may work; a disallowed
  // address is the exception, since waiting would not change it.
  if (outcome.kind === 'failed') {
    return outcome.reason === 'address-not-allowed' ? failed('other') : unavailable('other', null);
  }
  const { status } = outcome;
  // Judged before the body is read, because an overloaded server need not send JSON: a 503 with a
  // plain page is still unavailable, not failed.
  if (isOverloaded(outcome)) return unavailable('other', retryAfterOf(outcome, nowMs));
  const body = jsonObjectOf(outcome);
  if (status === 200) return (body && readTokens(body)) ?? failed('other');
  // Error codes count only with 400 and 401; a 403 ends as failed whatever its body says.
  if (body === null || (status !== 400 && status !== 401)) return failed('other');
  const error = providerErrorOf(body.error);
  if (RECONNECT_ERRORS.includes(error)) return { kind: 'reconnect', error };
  return UNAVAILABLE_ERRORS.includes(error)
    ? unavailable(error, retryAfterOf(outcome, nowMs))
    : failed(error);
}

/** The server speaks for itself here, whatever its answer holds. */
export function isOverloaded({ status }: TransportAnswer): boolean {
  return status === 429 || status >= 500;
}

function readTokens(body: Fields) {
  const tokens = readMembers(body, REQUIRED_TOKENS, OPTIONAL_TOKENS);
  return (
    tokens && {
      kind: 'tokens' as const,
      accessToken: tokens.access_token,
      expiresInSeconds: Number(tokens.expires_in),
      refreshToken: tokens.refresh_token ?? null,
      idToken: tokens.id_token ?? null,
      scope: tokens.scope ?? null,
    }
  );
}

const isSeconds = whole(1, MAX_LIFETIME_SECONDS);
const isDigits = text(6, { pattern: /^\d+$/ });
/**
 * The lifetime may come as a number or as digits: "3600" becomes 3600 before the range check,
 * while "0" and 90000 are refused.
 */
const isLifetime: Guard<number | string> = (value): value is number | string =>
  isSeconds(isDigits(value) ? Number(value) : value);

const REQUIRED_TOKENS = {
  token_type: text(6, { pattern: /^bearer$/i }),
  access_token: isAccessToken,
  expires_in: isLifetime,
};
/**
 * Absent and empty scopes differ later: an absent one counts as everything requested, while an
 * empty one, allowed here, grants only what the tokens show.
 */
const OPTIONAL_TOKENS = {
  refresh_token: isRefreshToken,
  id_token: text(MAX_ID_TOKEN_CHARS),
  scope: text(MAX_SCOPE_CHARS, { least: 0 }),
};

function retryAfterOf(answer: TransportAnswer, nowMs: number): number | null {
  return retryAfterSecondsOf(singleHeader(answer, 'retry-after'), nowMs);
}

/** From a number of seconds or a date; null for anything else. */
export function retryAfterSecondsOf(value: string | null, nowMs: number): number | null {
  const given = value?.trim() ?? '';
  // "120" gives 120 and "0" gives 1, since `retrySeconds` keeps the result between 1 and 3600.
  // Eight digits or more go to the date reader instead.
  if (/^\d{1,7}$/.test(given)) return retrySeconds(Number(given) * 1000);
  const until = httpDateMs(given);
  // A date already past gives a negative difference, which becomes a wait of 1 second.
  return until === null ? null : retrySeconds(until - nowMs);
}

/** Which of the requested scopes were granted. A provider that names none granted them all. */
export function approvedScopesOf<Scope extends string>(
  requested: readonly Scope[],
  { scope, refreshToken, idToken }: Pick<Tokens, 'scope' | 'refreshToken' | 'idToken'>,
): readonly Scope[] {
  if (scope === null) return Object.freeze([...requested]);
  // The prefix is cut after lower-casing, so it matches only if it is in lower case itself.
  const granted = new Set(
    unescaped(scope)
      .toLowerCase()
      .split(/\s+/)
      .map(name =>
        name.startsWith(GRAPH_SCOPE_PREFIX) ? name.slice(GRAPH_SCOPE_PREFIX.length) : name,
      ),
  );
  // Seldom named, though the tokens themselves show them.
  if (refreshToken !== null) granted.add('offline_access');
  if (idToken !== null) granted.add('openid');
  // Filtering the request keeps its order and spelling and leaves out scopes granted beyond it.
  return Object.freeze(requested.filter(name => granted.has(name.toLowerCase())));
}

const GRAPH_SCOPE_PREFIX = `${PROVIDER_ORIGINS.microsoftGraphOrigin}/`;

function unescaped(scope: string): string {
  // Decoding throws on a malformed escape such as %ff; the scope as received is then the fallback.
  return /%[\da-f]{2}/i.test(scope) ? safely(() => decodeURIComponent(scope), scope) : scope;
}

function failed(error: ProviderError): TokenFailure {
  return { kind: 'failed', error };
}

function unavailable(error: ProviderError, retryAfterSeconds: number | null): TokenFailure {
  return { kind: 'unavailable', error, retryAfterSeconds };
}
