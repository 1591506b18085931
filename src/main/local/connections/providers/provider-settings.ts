import { MICROSOFT_MAIL_CLIENT_ID } from '../../account/account-build.ts';
import type { ReturnAddressHost } from '../../account/account-settings.ts';
import { withHiddenClientValue } from './google-client-values.ts';
import {
  GOOGLE_ACCOUNTS_ORIGIN,
  GOOGLE_OAUTH_ORIGIN,
  googleAddresses,
  MICROSOFT_GRAPH_ORIGIN,
  MICROSOFT_LOGIN_ORIGIN,
  microsoftAddresses,
  microsoftProfileUrl,
} from './provider-addresses.ts';

/** Where mailboxes or drives are connected, and as which client. */
interface ProviderSettings {
  readonly offered: boolean;
  readonly clientId: string;
  readonly authorizeUrl: string;
  readonly returnAddressHost: ReturnAddressHost;
  /** All that its connections may reach. */
  readonly origins: readonly string[];
}

export interface MicrosoftSettings extends ProviderSettings {
  readonly provider: 'microsoft';
  readonly loginOrigin: string;
  readonly exchangeUrl: string;
  readonly profileUrl: string;
  readonly prompt: 'select_account';
}

export interface GoogleSettings extends ProviderSettings {
  readonly provider: 'google';
  readonly tokenUrl: string;
  readonly revokeUrl: string;
  /** Hidden from listings and copies; empty when there is none. */
  readonly desktopClientSecret: string;
}

/** Gives what stands in place of a pinned value. */
interface SettingsReader {
  originOf(
    setting:
      | 'microsoftLoginOrigin'
      | 'microsoftGraphOrigin'
      | 'googleAccountsOrigin'
      | 'googleOAuthOrigin',
    pinned: string,
  ): string;
  clientIdOf(setting: 'microsoftClientId', pinned: string): string;
  returnAddressHost(): ReturnAddressHost;
}

export function microsoftSettings(
  { originOf, clientIdOf, returnAddressHost }: SettingsReader,
  isSwitchedOn: boolean,
): MicrosoftSettings {
  const loginOrigin = originOf('microsoftLoginOrigin', MICROSOFT_LOGIN_ORIGIN);
  const graphOrigin = originOf('microsoftGraphOrigin', MICROSOFT_GRAPH_ORIGIN);
  const clientId = clientIdOf('microsoftClientId', MICROSOFT_MAIL_CLIENT_ID);
  return {
    provider: 'microsoft',
    offered: isSwitchedOn && clientId !== '',
    clientId,
    loginOrigin,
    ...microsoftAddresses(loginOrigin),
    profileUrl: microsoftProfileUrl(graphOrigin),
    prompt: 'select_account',
    returnAddressHost: returnAddressHost(),
    origins: [loginOrigin, graphOrigin],
  };
}

export interface GoogleClient {
  readonly clientId: string;
  readonly clientValue: string;
  /** The client that the maker registered, which Google takes only together with its value. */
  readonly makersOwn: string;
  readonly isSwitchedOn: boolean;
}

export function googleSettings<More extends object>(
  { originOf, returnAddressHost }: SettingsReader,
  { clientId, clientValue, makersOwn, isSwitchedOn }: GoogleClient,
  more: More,
  furtherOrigins: readonly string[] = [],
): GoogleSettings & More {
  const accountsOrigin = originOf('googleAccountsOrigin', GOOGLE_ACCOUNTS_ORIGIN);
  const oauthOrigin = originOf('googleOAuthOrigin', GOOGLE_OAUTH_ORIGIN);
  const isUsable = clientId !== makersOwn || clientValue !== '';
  const settings = {
    provider: 'google',
    offered: isSwitchedOn && clientId !== '' && isUsable,
    clientId,
    ...googleAddresses(accountsOrigin, oauthOrigin),
    returnAddressHost: returnAddressHost(),
    origins: [accountsOrigin, oauthOrigin, ...furtherOrigins],
    ...more,
  } as const;
  return withHiddenClientValue(settings, clientValue);
}

/** Both providers' together, each once. */
export function allowedOrigins(...providers: readonly ProviderSettings[]): readonly string[] {
  return [...new Set(providers.flatMap(({ origins }) => origins))];
}
