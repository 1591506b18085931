import { microsoftAddresses } from '../providers/provider-addresses.ts';
import type { GoogleSettings, MicrosoftSettings } from '../providers/provider-settings.ts';
import type { StoredAccount } from '../stored/stored-account.ts';
import type { TokenKeeperTiming } from './token-keeper.ts';

/** Where grants are renewed, and as which client. */
export interface RenewalSettings {
  readonly microsoft: MicrosoftSettings;
  readonly google: GoogleSettings;
  readonly timing: TokenKeeperTiming;
}

/** What is sent to renew a grant, and the scopes that it should go on covering. */
export interface RenewalRequest {
  readonly url: string;
  readonly form: Readonly<Record<string, string>>;
  readonly scopes: readonly string[];
}

/** Asks for as much as the connection still covers of what it may ask for; null without a grant. */
export function renewalRequestOf(
  { directoryId, grantedScopes, refreshToken }: StoredAccount,
  renewable: readonly string[],
  { microsoft, google }: RenewalSettings,
): RenewalRequest | null {
  if (refreshToken === null) return null;
  const held = grantedScopes.map(scope => scope.toLowerCase());
  const scopes = renewable.filter(scope => held.includes(scope.toLowerCase()));
  const grant = { grant_type: 'refresh_token', refresh_token: refreshToken };
  // A Microsoft account is renewed at its own directory and nowhere else, a personal account too.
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
