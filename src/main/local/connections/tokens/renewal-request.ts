import { microsoftAddresses } from '../providers/provider-addresses.ts';
import type { RenewalRequest } from './renew-grant.ts';
import type { KeptConnection } from './token-keeper.ts';

export interface RenewedConnection extends KeptConnection {
  /** Of a Microsoft account: it is renewed there and nowhere else, a personal account too. */
  readonly directoryId: string | null;
}

/** Where grants are renewed, and as which client. */
export interface RenewalDoors {
  readonly microsoft: { readonly loginOrigin: string; readonly clientId: string };
  readonly google: {
    readonly tokenUrl: string;
    readonly clientId: string;
    readonly desktopClientSecret: string;
  };
}

/** Asks for as much as the connection still covers of what it may ask for; null without a grant. */
export function renewalRequestOf(
  { directoryId, grantedScopes, refreshToken }: RenewedConnection,
  requested: readonly string[],
  { microsoft, google }: RenewalDoors,
): RenewalRequest | null {
  if (refreshToken === null) return null;
  const held = grantedScopes.map(scope => scope.toLowerCase());
  const scopes = requested.filter(scope => held.includes(scope.toLowerCase()));
  const grant = { grant_type: 'refresh_token', refresh_token: refreshToken };
  if (directoryId !== null) {
    const { exchangeUrl: url } = microsoftAddresses(microsoft.loginOrigin, directoryId);
    const form = { client_id: microsoft.clientId, ...grant, scope: scopes.join(' ') };
    return { url, form, scopes };
  }
  const { tokenUrl: url, clientId: client_id, desktopClientSecret: client_secret } = google;
  // Google goes on granting what the refresh token stands for.
  const form = { client_id, ...grant, ...(client_secret !== '' && { client_secret }) };
  return { url, form, scopes };
}
