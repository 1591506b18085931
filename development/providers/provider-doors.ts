/*
 * Describes each client of the program to the played providers: what it may ask for, how it proves
 * itself and which ID token it receives. Microsoft has a single client for mail and files
 * together, while Google has one for mail and another for Drive. The scopes are taken from the
 * program's own lists, so a change there reaches these doors too.
 */
import { MICROSOFT_MAIL_CLIENT_ID } from '../../src/main/local/account/account-build.ts';
import type { AccountWay } from '../../src/main/local/account/service/account-ways.ts';
import { LOCAL_FILES_SCOPES } from '../../src/main/local/cloud-files/files-channel-protocol.ts';
import { LOCAL_MAIL_SCOPES } from '../../src/main/local/mail/mail-channel-protocol.ts';
import { GOOGLE_DRIVE_CLIENT_ID, GOOGLE_MAIL_CLIENT_ID } from '../../src/shared/build-values.ts';
import type { ConnectionProvider } from '../../src/shared/contracts/connection-providers.ts';
import type { AuthorizationRules } from '../sign-in-directories/authorization-request.ts';
import {
  microsoftIdToken,
  type Person,
  type SignedInAt,
  type TokenSigner,
} from '../sign-in-tokens.ts';
import { DRIVE_FILES } from './drive-files.ts';

/** How one of the program's clients is let in at the provider that knows it. */
interface ProviderDoor extends AuthorizationRules {
  readonly provider: ConnectionProvider;
  readonly clientId: string;
  /** With it Google knows the program again. */
  readonly clientValue: string | null;
  /** Null where files are picked: nobody is told who the person is. */
  idToken(signer: TokenSigner, person: Person, at: SignedInAt, origin: string): string | null;
}

export const GOOGLE_CLIENT_VALUE = 'played-google-client-value';

const MICROSOFT_WAYS: readonly AccountWay[] = ['microsoft-personal', 'microsoft-work'];

/**
 * Mail and files share this client, so its scopes and its optional ones are each joined from both
 * lists.
 */
const microsoft: ProviderDoor = {
  provider: 'microsoft',
  title: 'Microsoft',
  clientId: MICROSOFT_MAIL_CLIENT_ID,
  clientValue: null,
  ways: new Map([[MICROSOFT_MAIL_CLIENT_ID, MICROSOFT_WAYS]]),
  prompts: ['select_account'],
  responseMode: 'query',
  scopes: [...LOCAL_MAIL_SCOPES.microsoft.requested, ...LOCAL_FILES_SCOPES.microsoft.requested],
  optional: [...mailServices('microsoft'), ...LOCAL_FILES_SCOPES.microsoft.needed.shared],
  idToken: microsoftIdToken,
};

/**
 * Named for the mail client alone, because the provider 'google' also stands on the Drive door.
 */
const gmail: ProviderDoor = {
  provider: 'google',
  title: 'Google',
  clientId: GOOGLE_MAIL_CLIENT_ID,
  clientValue: GOOGLE_CLIENT_VALUE,
  ways: new Map([[GOOGLE_MAIL_CLIENT_ID, ['google']]]),
  prompts: ['select_account consent'],
  responseMode: '',
  scopes: LOCAL_MAIL_SCOPES.google.requested,
  optional: mailServices('google'),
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
};

const googleDrive: ProviderDoor = {
  provider: 'google',
  title: 'Google Drive',
  clientId: GOOGLE_DRIVE_CLIENT_ID,
  clientValue: GOOGLE_CLIENT_VALUE,
  ways: new Map([[GOOGLE_DRIVE_CLIENT_ID, ['google']]]),
  prompts: ['consent'],
  responseMode: '',
  scopes: LOCAL_FILES_SCOPES.google.requested,
  files: DRIVE_FILES,
  // The null tells whoever answers the token request that there is no ID token to hand over, so it
  // has to be handled before the value is used as text.
  idToken: () => null,
};

/**
 * Two entries carry the provider 'google', so a search by provider alone would stop at the mail
 * door. The clientId tells the two apart.
 */
export const PROVIDER_DOORS = Object.freeze([microsoft, gmail, googleDrive]);

/**
 * Joins the scopes of the four services into one flat list. Being a hoisted function, it can
 * already be called by the constants above while the module loads.
 */
function mailServices(provider: ConnectionProvider): readonly string[] {
  const { mail, calendar, contacts, colleagues } = LOCAL_MAIL_SCOPES[provider];
  return [...mail, ...calendar, ...contacts, ...colleagues];
}
