import type { ReturnAddressHost } from '../../account/account-settings.ts';
import { heldGoogleClientValue, withHiddenClientValue } from './google-client-values.ts';
import {
  googleAddresses,
  microsoftAddresses,
  microsoftProfileUrl,
  type PROVIDER_ORIGINS,
} from './provider-addresses.ts';

/** What this run goes by, pinned or given in its place. */
interface ResolvedValues extends Readonly<Record<keyof typeof PROVIDER_ORIGINS, string>> {
  readonly returnAddressHost: ReturnAddressHost;
}

export type MicrosoftSettings = ReturnType<typeof microsoftSettings>;

/** Where mailboxes or drives are connected at Microsoft, and as which client. */
export function microsoftSettings(
  {
    microsoftLoginOrigin: loginOrigin,
    microsoftGraphOrigin: graphOrigin,
    microsoftClientId: clientId,
    returnAddressHost,
  }: ResolvedValues & { readonly microsoftClientId: string },
  isSwitchedOn: boolean,
) {
  return {
    provider: 'microsoft',
    offered: isSwitchedOn && clientId !== '',
    clientId,
    loginOrigin,
    ...microsoftAddresses(loginOrigin),
    profileUrl: microsoftProfileUrl(graphOrigin),
    prompt: 'select_account',
    returnAddressHost,
    /** All that its connections may reach. */
    origins: [loginOrigin, graphOrigin],
  } as const;
}

interface GoogleClient {
  readonly clientId: string;
  /** In place of the one that comes with the packaged program; the empty text for that one. */
  readonly clientValue: string;
  /** The client that the maker registered, which Google takes only together with its value. */
  readonly makersOwn: string;
  readonly isSwitchedOn: boolean;
}

export type GoogleSettings = ReturnType<typeof googleSettings<object>>;

export function googleSettings<More extends object>(
  {
    googleAccountsOrigin: accountsOrigin,
    googleOAuthOrigin: oauthOrigin,
    returnAddressHost,
  }: ResolvedValues,
  { clientId, clientValue: given, makersOwn, isSwitchedOn }: GoogleClient,
  more: More,
  furtherOrigins: readonly string[] = [],
) {
  const clientValue = given || heldGoogleClientValue(clientId);
  const isUsable = clientId !== makersOwn || clientValue !== '';
  const settings = {
    provider: 'google',
    offered: isSwitchedOn && clientId !== '' && isUsable,
    clientId,
    ...googleAddresses(accountsOrigin, oauthOrigin),
    returnAddressHost,
    origins: [accountsOrigin, oauthOrigin, ...furtherOrigins],
    ...more,
  } as const;
  return withHiddenClientValue(settings, clientValue);
}

/** Both providers' together, each once. */
export function allowedOrigins(
  ...providers: readonly { readonly origins: readonly string[] }[]
): readonly string[] {
  return [...new Set(providers.flatMap(({ origins }) => origins))];
}
