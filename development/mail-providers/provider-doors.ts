/*
 * Describes, per mail provider, how the program's mail client may ask for authorization and which
 * ID token it gets in return. The table is keyed by provider, with one client each. Scopes come
 * from the program's own LOCAL_MAIL_SCOPES, so the played providers follow when those change.
 */
import { MICROSOFT_MAIL_CLIENT_ID } from '../../src/main/local/account/account-build.ts';
import type { AccountWay } from '../../src/main/local/account/service/account-ways.ts';
import {
  LOCAL_MAIL_SCOPES,
  type MailProvider,
} from '../../src/main/local/mail/mail-channel-protocol.ts';
import { GOOGLE_MAIL_CLIENT_ID } from '../../src/shared/build-values.ts';
import type { AuthorizationRules } from '../sign-in-directories/authorization-request.ts';
import {
  microsoftIdToken,
  type Person,
  type SignedInAt,
  type TokenSigner,
} from '../sign-in-tokens.ts';

/** In what the played providers differ. */
export interface ProviderDoor extends AuthorizationRules {
  readonly clientId: string;
  idToken(signer: TokenSigner, person: Person, at: SignedInAt, origin: string): string;
}

/** With it Google knows the program again. */
export const GOOGLE_CLIENT_VALUE = 'played-google-client-value';

const MICROSOFT_WAYS: readonly AccountWay[] = ['microsoft-personal', 'microsoft-work'];

/**
 * Filled while the module loads. MICROSOFT_WAYS must therefore stand above it, whereas scopesOf is
 * a hoisted function and may stand below.
 */
export const PROVIDER_DOORS: Readonly<Record<MailProvider, ProviderDoor>> = {
  microsoft: {
    title: 'Microsoft',
    clientId: MICROSOFT_MAIL_CLIENT_ID,
    ways: new Map([[MICROSOFT_MAIL_CLIENT_ID, MICROSOFT_WAYS]]),
    prompts: ['select_account'],
    responseMode: 'query',
    ...scopesOf('microsoft'),
    idToken: microsoftIdToken,
  },
  google: {
    title: 'Google',
    clientId: GOOGLE_MAIL_CLIENT_ID,
    ways: new Map([[GOOGLE_MAIL_CLIENT_ID, ['google']]]),
    prompts: ['select_account consent'],
    responseMode: '',
    ...scopesOf('google'),
    idToken(signer, { subject, email, name }, { nonce, nowSeconds }, origin) {
      const domain = email.split('@')[1];
      return signer.sign({
        iss: origin,
        aud: GOOGLE_MAIL_CLIENT_ID,
        sub: subject,
        nonce,
        iat: nowSeconds,
        exp: nowSeconds + 3600,
        email,
        email_verified: true,
        name,
        // All but Google's own addresses belong to an organisation here.
        ...(domain !== 'gmail.com' && { hd: domain }),
      });
    },
  },
};

/**
 * The requested scopes keep their order under the name scopes, and those of the four services are
 * joined into one optional list.
 */
function scopesOf(provider: MailProvider) {
  const { requested: scopes, mail, calendar, contacts, colleagues } = LOCAL_MAIL_SCOPES[provider];
  return { scopes, optional: [...mail, ...calendar, ...contacts, ...colleagues] };
}
