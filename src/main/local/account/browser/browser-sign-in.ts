import { refused } from '../../../../shared/coded-error.ts';
import { randomText } from '../../../../shared/secret-bytes.ts';
import { type Fields, text } from '../../../../shared/strict-read.ts';
import { systemClock } from '../../../../shared/timers.ts';
import { DOOR_F_PROMPT } from '../account-build.ts';
import type { AccountSettings, DoorFClient } from '../account-settings.ts';
import { isThumbprint } from '../service/text-forms.ts';
import { deviceKeyNonce } from './device-key-nonce.ts';
import { isGuid, ownClaimsOf } from './id-token.ts';
import type { BrowserSignInResult } from './sign-in-results.ts';
import { type BrowserSignInOptions, signInThrough } from './sign-in-round.ts';

export interface DirectorySignInOptions extends BrowserSignInOptions {
  /** Of this computer's key, to which the sign-in is tied. */
  readonly deviceThumbprint: string;
  /** For a Google or Apple account; absent, the directory's own sign-in with an e-mail address. */
  readonly client?: DoorFClient | undefined;
  /** The account service's clock, where it is known: the computer's own may be wrong by hours. */
  readonly now?: (() => number) | undefined;
}

/** Signs the person in at the maker's directory. */
export async function runBrowserSignIn(
  options: DirectorySignInOptions,
): Promise<BrowserSignInResult> {
  const { settings, deviceThumbprint, client, clock = systemClock, now = clock.now } = options;
  const clientId = client?.clientId ?? settings.clientId;
  // The directory cannot make another provider ask again.
  const cannotBeFresh = client !== undefined && options.authentication === 'fresh';
  if (cannotBeFresh || !isThumbprint(deviceThumbprint)) return refused('sign-in-failed');
  const page = {
    authorizeUrl: settings.authorizeUrl,
    clientId,
    scopes: settings.scopes,
    domainHint: client?.domainHint,
  };

  function begin() {
    const nonceSalt = randomText();
    const nonce = deviceKeyNonce(deviceThumbprint, nonceSalt);
    return { nonce, read };

    function read({ token_type: type, access_token: accessToken, id_token: idToken }: Fields) {
      const isBearer = typeof type === 'string' && type.toLowerCase() === 'bearer';
      if (!isBearer || !isAccessToken(accessToken)) return refused('sign-in-failed');
      const nowSeconds = Math.floor(now() / 1000);
      return idTokenMatches(idToken, settings, nonce, nowSeconds, clientId)
        ? ({ ok: true, accessToken, idToken, nonceSalt } as const)
        : refused('sign-in-not-confirmed');
    }
  }

  const door = { page, tokenUrl: settings.tokenUrl, prompt: client && DOOR_F_PROMPT, begin };
  return signInThrough(door, options);
}

const isAccessToken = text(8192, { pattern: /^[\w-]*\.[\w-]*\.[\w-]*$/ });

/** The directory's word that this person signed in, for this program, in this very round. */
function idTokenMatches(
  idToken: unknown,
  { platformIssuer, tenantId }: Pick<AccountSettings, 'platformIssuer' | 'tenantId'>,
  nonce: string,
  nowSeconds: number,
  clientId: string,
): idToken is string {
  const claims = ownClaimsOf(idToken, { clientId, nonce }, nowSeconds);
  return claims?.iss === platformIssuer && claims.tid === tenantId && isGuid(claims.oid);
}
