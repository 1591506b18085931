import { MICROSOFT_PERSONAL_DIRECTORY_ID } from '../../../../shared/contracts/connection-providers.ts';
import { isUuid } from '../../../../shared/strict-read.ts';
import { MICROSOFT_SIGN_IN } from '../../account/account-build.ts';

/** Where the providers of mailboxes and drives are reached. */
export const PROVIDER_ORIGINS = Object.freeze({
  microsoftLoginOrigin: MICROSOFT_SIGN_IN.loginOrigin,
  microsoftGraphOrigin: 'https://graph.microsoft.com',
  googleAccountsOrigin: 'https://accounts.google.com',
  googleOAuthOrigin: 'https://oauth2.googleapis.com',
});

/** At one directory, or at "common" for the accounts of all. */
export function microsoftAddresses(
  loginOrigin: string,
  directory: string = MICROSOFT_SIGN_IN.authoritySegment,
) {
  const base = `${loginOrigin}/${directory}/oauth2/v2.0`;
  return Object.freeze({ authorizeUrl: `${base}/authorize`, exchangeUrl: `${base}/token` });
}

/** Where a connection bound to a work account is asked for; null for what is no such directory. */
export function workDirectoryAddresses(
  { loginOrigin }: { readonly loginOrigin: string },
  directoryId: string | null,
) {
  const isOfWork = isUuid(directoryId) && directoryId !== MICROSOFT_PERSONAL_DIRECTORY_ID;
  return isOfWork ? microsoftAddresses(loginOrigin, directoryId) : null;
}

/** Who signs the identity tokens of a directory's accounts. */
export function microsoftIssuer(loginOrigin: string, directory: string): string {
  return `${loginOrigin}/${directory}/v2.0`;
}

export function microsoftProfileUrl(graphOrigin: string): string {
  return `${graphOrigin}/v1.0/me?$select=id,displayName,mail,userPrincipalName`;
}

export function googleAddresses(accountsOrigin: string, oauthOrigin: string) {
  return Object.freeze({
    authorizeUrl: `${accountsOrigin}/o/oauth2/v2/auth`,
    tokenUrl: `${oauthOrigin}/token`,
    revokeUrl: `${oauthOrigin}/revoke`,
  });
}
