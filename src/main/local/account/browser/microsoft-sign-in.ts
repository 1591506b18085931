import { refused } from '../../../../shared/coded-error.ts';
import { type Fields, isUuid, text } from '../../../../shared/strict-read.ts';
import type { DoorM } from '../account-settings.ts';
import { SIGN_IN_NONCE_PATTERN } from '../service/text-forms.ts';
import { idTokenTimes, ownClaimsOf, type TokenTimes } from './id-token.ts';
import type { MicrosoftSignInResult } from './sign-in-results.ts';
import { type BrowserSignInOptions, signInThrough } from './sign-in-round.ts';

export interface MicrosoftSignInOptions extends BrowserSignInOptions {
  /** The account service's own, asked for just before with a proof of this computer's key. */
  readonly nonce: string;
  /** The account service's clock: it is the one that judges the token's life. */
  readonly now: () => number;
}

/** Signs the person in with a Microsoft account, at Microsoft itself. */
export async function runMicrosoftSignIn(
  options: MicrosoftSignInOptions,
): Promise<MicrosoftSignInResult> {
  const { nonce, now } = options;
  const { doorM } = options.settings;
  if (doorM === null || !SIGN_IN_NONCE_PATTERN.test(nonce)) return refused('sign-in-failed');
  const { authorizeUrl, clientId, scopes, tokenUrl } = doorM;
  const page = { authorizeUrl, clientId, scopes };

  const read = ({ id_token: idToken }: Fields) => {
    const times = microsoftIdTokenFacts(idToken, doorM, nonce, Math.floor(now() / 1000));
    if (times === null || typeof idToken !== 'string') return refused('sign-in-not-confirmed');
    return { ok: true, idToken, ...times } as const;
  };

  return signInThrough({ page, tokenUrl, begin: () => ({ nonce, read }) }, options);
}

/** The times of a token in which Microsoft says who signed in here just now; null on any doubt. */
function microsoftIdTokenFacts(
  idToken: unknown,
  { issuerTemplate, clientId }: Pick<DoorM, 'issuerTemplate' | 'clientId'>,
  nonce: string,
  serviceNowSeconds: number,
): TokenTimes | null {
  const claims = ownClaimsOf(idToken, { clientId, nonce }, serviceNowSeconds);
  const times = idTokenTimes(idToken);
  if (claims === null || times === null) return null;
  const { tid } = claims;
  const holds =
    isUuid(tid) &&
    claims.iss === issuerTemplate.replace('{tenantid}', tid) &&
    claims.ver === '2.0' &&
    isUuid(claims.oid) &&
    isTokenId(claims.uti) &&
    times.expiresAtSeconds > serviceNowSeconds;
  return holds ? times : null;
}

const isTokenId = text(64, { least: 8, pattern: /^[\w-]+$/ });
