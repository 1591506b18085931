import type { InterfaceLanguage } from '../../../../shared/interface-language.ts';
import type { SignInPrompt } from '../account-settings.ts';

/** Where one door's sign-in page lies, and as whom it is asked. */
export interface SignInPage {
  readonly authorizeUrl: string;
  readonly clientId: string;
  readonly scopes: readonly string[];
  readonly domainHint?: string | null | undefined;
}

/** Made anew for each round through the browser. */
export interface AskedValues {
  readonly redirectUri: string;
  readonly state: string;
  readonly nonce: string;
  readonly codeChallenge: string;
}

interface AuthorizationValues extends AskedValues {
  /** Who is known already isn't asked to choose. */
  readonly prompt: SignInPrompt | null;
  readonly loginHint?: string | null | undefined;
  /** Of the sign-in page; left out, the browser's own holds. */
  readonly language: InterfaceLanguage | null;
}

/** The address that the browser opens to ask the person to sign in. */
export function authorizationUrl(page: SignInPage, values: AuthorizationValues): string {
  const query = new URLSearchParams({
    client_id: page.clientId,
    response_type: 'code',
    response_mode: 'query',
    redirect_uri: values.redirectUri,
    scope: page.scopes.join(' '),
    state: values.state,
    nonce: values.nonce,
    code_challenge: values.codeChallenge,
    code_challenge_method: 'S256',
    ...(values.prompt && { prompt: values.prompt }),
    ...(values.loginHint && { login_hint: values.loginHint }),
    ...(page.domainHint && { domain_hint: page.domainHint }),
    ...(values.language && { mkt: values.language }),
  });
  return `${page.authorizeUrl}?${query}`;
}

/** Nothing but the pinned page is ever opened to take a person's credentials. */
export function isPinnedAuthorizationAddress(authorizeUrl: string, address: string): boolean {
  if (!URL.canParse(address)) return false;
  const page = new URL(address);
  page.search = '';
  return page.href === authorizeUrl;
}
