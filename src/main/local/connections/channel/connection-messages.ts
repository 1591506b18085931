import {
  CONNECTION_PROVIDERS,
  type ConnectionProvider,
} from '../../../../shared/contracts/connection-providers.ts';
import {
  type Fields,
  isAnything,
  isBoolean,
  listOf,
  oneOf,
  readRecord,
  text,
  whole,
} from '../../../../shared/strict-read.ts';
import { isAccessToken } from '../tokens/grant-forms.ts';

/** In what is asked alike of mailboxes and of drives. */
export const CONNECTION_LIMITS = Object.freeze({
  accountIdMaxChars: 255,
  scopeMaxChars: 256,
  asksInFlightMax: 8,
  minValidityMinMs: 60_000,
  minValidityMaxMs: 1_800_000,
  accessTokenLifetimeMaxMs: 86_400_000,
  retryAfterMaxSeconds: 3_600,
});

/** The latest moment that a date can hold. */
const LATEST_TIME_MS = 8_640_000_000_000_000;

const ACCOUNT = {
  provider: oneOf(CONNECTION_PROVIDERS),
  accountId: text(CONNECTION_LIMITS.accountIdMaxChars),
};

export const TOKEN_ASK = {
  ...ACCOUNT,
  minValidityMs: whole(CONNECTION_LIMITS.minValidityMinMs, CONNECTION_LIMITS.minValidityMaxMs),
};

export function readDisconnectAsk(
  own: Fields,
  isAccountId: (provider: ConnectionProvider, value: unknown) => boolean,
) {
  const read = readRecord(own, { ...ACCOUNT, revokeAtProvider: isBoolean });
  if (!read || !isAccountId(read.provider, read.accountId)) return null;
  // Microsoft has no address at which a grant could be revoked.
  return read.provider === 'microsoft' && read.revokeAtProvider ? null : read;
}

/** No more than one of each provider. */
export function readAccountsReply<Facts extends { readonly provider: ConnectionProvider }>(
  own: Fields,
  readFacts: (value: unknown) => Facts | null,
): { readonly accounts: readonly Facts[] } | null {
  const accounts = readRecord(own, { accounts: isShortList })?.accounts.map(one => readFacts(one));
  if (!accounts?.every(facts => facts !== null)) return null;
  const providers = new Set(accounts.map(({ provider }) => provider));
  return providers.size === accounts.length ? { accounts: Object.freeze(accounts) } : null;
}

/** A token that holds as long as it was asked for; its scopes are still to be read. */
export function readTokenReply(own: Fields, minValidityMs: number, nowMs: number) {
  const read = readRecord(own, TOKEN);
  if (read === null) return null;
  const validMs = read.expiresAt - nowMs;
  const holds = validMs >= minValidityMs && validMs <= CONNECTION_LIMITS.accessTokenLifetimeMaxMs;
  return holds ? read : null;
}

const isShortList = listOf(isAnything, CONNECTION_PROVIDERS.length);
const TOKEN = {
  accessToken: isAccessToken,
  expiresAt: whole(0, LATEST_TIME_MS),
  grantedScopes: isAnything,
};
