/*
 * Describes the two played directories, the maker's own and Microsoft's, as data for one shared
 * implementation. Each door joins the rules for judging a request, including which client admits
 * which ways, with an address segment and a function that shapes the tokens.
 */
import {
  DEFAULT_SCOPES,
  MICROSOFT_SIGN_IN,
  VIMRA_ACCOUNT_DIRECTORY,
} from '../../src/main/local/account/account-build.ts';
import { SIGN_IN_REGISTRATIONS } from '../../src/shared/build-values.ts';
import {
  directoryTokens,
  microsoftIdToken,
  type Person,
  type SignedInAt,
  type TokenSigner,
} from '../sign-in-tokens.ts';
import type { AuthorizationRules } from './authorization-request.ts';

/** In what the played directories differ. */
export interface DirectoryDoor extends AuthorizationRules {
  /** Its tenant, with which its addresses begin. */
  readonly segment: string;
  /**
   * The returned members are spread last into the token answer, so one named scope or expires_in
   * would replace the common value.
   */
  tokens(signer: TokenSigner, person: Person, at: SignedInAt): object;
}

/**
 * Without "as const" the mode would widen to string and no longer fit responseMode.
 */
const ASKING = { prompts: ['login', 'select_account'], responseMode: 'query' } as const;
const { emailClientId, googleClientId, microsoftClientId } = SIGN_IN_REGISTRATIONS;

/** The maker's own directory, through which Google accounts sign in too. */
export const VIMRA_DOOR: DirectoryDoor = {
  ...ASKING,
  title: 'Vimra',
  segment: VIMRA_ACCOUNT_DIRECTORY.tenantId,
  scopes: DEFAULT_SCOPES,
  ways: new Map([
    [emailClientId, ['platform-email']],
    [googleClientId, ['google']],
  ]),
  tokens(signer, person, at) {
    const { accessToken, idToken } = directoryTokens(signer, person, at);
    return { access_token: accessToken, id_token: idToken };
  },
};

export const MICROSOFT_DOOR: DirectoryDoor = {
  ...ASKING,
  title: 'Microsoft',
  segment: MICROSOFT_SIGN_IN.authoritySegment,
  scopes: MICROSOFT_SIGN_IN.scopes,
  ways: new Map([[microsoftClientId, ['microsoft-personal', 'microsoft-work']]]),
  // Gives an ID token without an access token: this door tells who somebody is and opens nothing.
  tokens: (signer, person, at) => ({ id_token: microsoftIdToken(signer, person, at) }),
};
