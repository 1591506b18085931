import { CONNECTION_PROVIDERS } from '../../../../shared/contracts/connection-providers.ts';
import { distinctListOf, nullable, oneOf, text } from '../../../../shared/strict-read.ts';
import { type AccountFacts, isAccountState } from '../channel/account-facts.ts';
import { isHeldScope, isRefreshToken } from '../tokens/grant-forms.ts';

/** A connected account as its sealed file keeps it, also with scopes that nobody asked for. */
export interface StoredAccount extends AccountFacts {
  /** Null only where the account needs reconnecting. */
  readonly refreshToken: string | null;
}

const someText = text(Number.POSITIVE_INFINITY);

/** In the order in which the members are sealed; most of them are judged as the facts they are. */
export const STORED_IDENTITY = {
  provider: oneOf(CONNECTION_PROVIDERS),
  accountId: someText,
  directoryId: nullable(someText),
};

/** These follow. */
export const storedGrant = (mostScopes: number) => ({
  address: nullable(someText),
  displayName: nullable(someText),
  grantedScopes: distinctListOf(isHeldScope, mostScopes),
  connectedAt: someText,
  state: isAccountState,
  refreshToken: nullable(isRefreshToken),
});

/** The record, frozen, where its grant fits its state. */
export function frozenAccount<Stored extends StoredAccount>(read: Stored | null): Stored | null {
  if (!read || (read.refreshToken === null && read.state !== 'needs-reconnect')) return null;
  return Object.freeze({ ...read, grantedScopes: Object.freeze([...read.grantedScopes]) });
}

/** What the backend program may know of it: never its refresh token. */
export function factsAmong(requested: readonly string[], account: StoredAccount): AccountFacts {
  const { provider, accountId, directoryId, address, displayName, connectedAt, state } = account;
  const grantedScopes = account.grantedScopes.filter(scope => requested.includes(scope));
  return Object.freeze({
    provider,
    accountId,
    directoryId,
    address,
    displayName,
    grantedScopes: Object.freeze(grantedScopes),
    connectedAt,
    state,
  });
}
