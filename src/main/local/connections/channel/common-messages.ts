import {
  CONNECTION_PROVIDERS,
  type ConnectionProvider,
} from '../../../../shared/contracts/connection-providers.ts';
import {
  type Fields,
  isAnything,
  isBoolean,
  isUuid,
  listOf,
  oneOf,
  type Read,
  readRecord,
  text,
  whole,
} from '../../../../shared/strict-read.ts';
import { isAccessToken } from '../tokens/grant-forms.ts';
import type { ReadBy } from './channel-protocol.ts';

const BRIEF = { answeredMs: 5_000, givenUpMs: 10_000 };
export const WAITS = Object.freeze({
  brief: BRIEF,
  inBrowser: { answeredMs: 540_000, givenUpMs: 600_000 },
  common: {
    list: BRIEF,
    'cancel-connect': BRIEF,
    'access-token': { answeredMs: 20_000, givenUpMs: 30_000 },
    disconnect: { answeredMs: 8_000, givenUpMs: 10_000 },
  },
});

const ACCOUNT = { provider: oneOf(CONNECTION_PROVIDERS), accountId: text(255) };

export const TOKEN_ASK = {
  ...ACCOUNT,
  /** How long the token must still live, at the least. */
  minValidityMs: whole(60_000, 1_800_000),
};
export type TokenAsk = Read<typeof TOKEN_ASK>;

export const readNothing = (own: Fields) => readRecord(own, {});

/** What is asked alike of mailboxes and of drives. */
export type CommonAsks = ReadBy<ReturnType<typeof commonAsks>>;

export function commonAsks(isAccountId: (provider: ConnectionProvider, value: unknown) => boolean) {
  return {
    list: readNothing,
    /** By the backend program's own name for that connect. */
    'cancel-connect': (own: Fields) => readRecord(own, { connectId: isUuid }),
    disconnect(own: Fields) {
      const read = readRecord(own, { ...ACCOUNT, revokeAtProvider: isBoolean });
      if (!read || !isAccountId(read.provider, read.accountId)) return null;
      // Microsoft has no address at which a grant could be revoked.
      return read.provider === 'microsoft' && read.revokeAtProvider ? null : read;
    },
  };
}

export function commonReplies<Facts extends { readonly provider: ConnectionProvider }>(
  readFacts: (value: unknown) => Facts | null,
) {
  return {
    /** No more than one of each provider. */
    list(own: Fields) {
      const accounts = readRecord(own, { accounts: isShortList })?.accounts.map(one =>
        readFacts(one),
      );
      if (!accounts?.every(facts => facts !== null)) return null;
      const providers = new Set(accounts.map(({ provider }) => provider));
      return providers.size === accounts.length ? { accounts: Object.freeze(accounts) } : null;
    },
    'cancel-connect': readNothing,
    disconnect: readNothing,
  };
}

/** A token that holds as long as it was asked for; its scopes are still to be read. */
export function readTokenReply(own: Fields, minValidityMs: number, nowMs: number) {
  const read = readRecord(own, TOKEN);
  if (read === null) return null;
  const validMs = read.expiresAt - nowMs;
  return validMs >= minValidityMs && validMs <= LONGEST_LIFE_MS ? read : null;
}

const LONGEST_LIFE_MS = 86_400_000;
/** The latest moment that a date can hold. */
const LATEST_TIME_MS = 8_640_000_000_000_000;
const isShortList = listOf(isAnything, CONNECTION_PROVIDERS.length);
const TOKEN = {
  accessToken: isAccessToken,
  /** In milliseconds since 1970. */
  expiresAt: whole(0, LATEST_TIME_MS),
  grantedScopes: isAnything,
};
