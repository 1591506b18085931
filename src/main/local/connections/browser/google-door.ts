/*
 * Builds the part of a browser door that is the same for each Google connection; the caller still
 * has to add `address`.
 */
import type { GoogleSettings } from '../providers/provider-settings.ts';
import type { BrowserDoor } from './browser-round.ts';

/** How Google is asked, for a mailbox as for a drive. */
export function googleDoor({
  clientId,
  desktopClientSecret,
  authorizeUrl,
  tokenUrl,
  returnAddressHost,
}: GoogleSettings): Omit<BrowserDoor, 'address'> {
  return {
    authorizeUrl,
    exchangeUrl: tokenUrl,
    returnAddressHost,
    // Where `desktopClientSecret` is falsy, the spread adds nothing and the form has no
    // `client_secret`.
    form: ({ code, redirectUri, verifier }) => ({
      client_id: clientId,
      code,
      code_verifier: verifier,
      grant_type: 'authorization_code',
      redirect_uri: redirectUri,
      ...(desktopClientSecret && { client_secret: desktopClientSecret }),
    }),
  };
}
