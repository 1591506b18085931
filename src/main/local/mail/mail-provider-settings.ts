import { GOOGLE_MAIL_CLIENT_ID } from '../../../shared/build-values.ts';
import { MICROSOFT_PERSONAL_DIRECTORY_ID } from '../../../shared/contracts/connection-providers.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { type Fields, isUuid } from '../../../shared/strict-read.ts';
import { MICROSOFT_MAIL_CLIENT_ID } from '../account/account-build.ts';
import type { ReturnAddressHost } from '../account/account-settings.ts';
import { type Ranges, resolveTiming, settingsError } from '../configuration/checked-settings.ts';
import {
  CONNECTION_TIMING_RANGES,
  DEFAULT_CONNECTION_TIMING,
} from '../connections/providers/connection-timing.ts';
import {
  declareKelvoraGoogleClient,
  heldGoogleClientValue,
  withHiddenClientValue,
} from '../connections/providers/google-client-values.ts';
import { pinnedSettings } from '../connections/providers/pinned-settings.ts';
import {
  GOOGLE_ACCOUNTS_ORIGIN,
  GOOGLE_OAUTH_ORIGIN,
  googleAddresses,
  MICROSOFT_GRAPH_ORIGIN,
  MICROSOFT_LOGIN_ORIGIN,
  microsoftAddresses,
  microsoftIssuer,
  microsoftProfileUrl,
} from '../connections/providers/provider-addresses.ts';

declareKelvoraGoogleClient(GOOGLE_MAIL_CLIENT_ID);
const GOOGLE_MAIL_OFFERED = true;
const LOCAL_CONTACTS_OFFERED = false;
/** The value comes with the packaged program, in a file of its own. */
const GOOGLE_DESKTOP_CLIENT_SECRET = '';
export const GOOGLE_ISSUER = GOOGLE_ACCOUNTS_ORIGIN;

/** Where mailboxes are connected, and as which client; checked once and never changed. */
export interface MailSettings {
  readonly microsoft: MicrosoftMailSettings;
  readonly google: GoogleMailSettings;
  readonly contactsOffered: boolean;
  readonly timing: MailTiming;
  /** All that the mail connections may reach. */
  readonly allowedOrigins: readonly string[];
}

interface ProviderMailSettings {
  readonly offered: boolean;
  readonly clientId: string;
  readonly authorizeUrl: string;
  readonly returnAddressHost: ReturnAddressHost;
  readonly origins: readonly string[];
}

export interface MicrosoftMailSettings extends ProviderMailSettings {
  readonly provider: 'microsoft';
  readonly loginOrigin: string;
  readonly exchangeUrl: string;
  readonly graphOrigin: string;
  readonly profileUrl: string;
  readonly prompt: 'select_account';
}

export interface GoogleMailSettings extends ProviderMailSettings {
  readonly provider: 'google';
  readonly tokenUrl: string;
  readonly revokeUrl: string;
  readonly issuer: string;
  readonly prompt: 'select_account consent';
  /** Hidden from listings and copies; empty when there is none. */
  readonly desktopClientSecret: string;
}

export const DEFAULT_MAIL_TIMING = Object.freeze({
  ...DEFAULT_CONNECTION_TIMING,
  activityPollMs: 15_000,
});
export type MailTiming = Readonly<Record<keyof typeof DEFAULT_MAIL_TIMING, number>>;

const TIMING_RANGES: Ranges<keyof MailTiming> = Object.freeze({
  ...CONNECTION_TIMING_RANGES,
  activityPollMs: [50, 300_000],
});

class MailSettingsError extends settingsError(
  'MailSettingsError',
  'LOCAL_MAIL_SETTING_INVALID',
  'mail',
) {}

const OVERRIDES = Object.freeze([
  'microsoftLoginOrigin',
  'microsoftGraphOrigin',
  'microsoftClientId',
  'googleAccountsOrigin',
  'googleOAuthOrigin',
  'googleIssuer',
  'googleClientId',
  'googleDesktopClientSecret',
  'googleOffered',
  'contactsOffered',
  'returnAddressHost',
] as const);

/** What a development run or a test gives in place of the pinned values. */
export type MailSettingsOverrides = Partial<Record<(typeof OVERRIDES)[number], unknown>>;

export interface MailSettingsContext {
  readonly allowLoopbackHttp?: boolean | undefined;
  readonly timing?: Fields | undefined;
}

/** The first setting out of form is the one that the error names. */
export function resolveMailSettings(
  overrides: MailSettingsOverrides = {},
  { allowLoopbackHttp, timing }: MailSettingsContext = {},
): MailSettings {
  const { originOf, clientIdOf, switchOf, returnAddressHost } = pinnedSettings(overrides, {
    names: OVERRIDES,
    allowLoopbackHttp: allowLoopbackHttp === true,
    refuse,
  });
  const loginOrigin = originOf('microsoftLoginOrigin', MICROSOFT_LOGIN_ORIGIN);
  const graphOrigin = originOf('microsoftGraphOrigin', MICROSOFT_GRAPH_ORIGIN);
  const accountsOrigin = originOf('googleAccountsOrigin', GOOGLE_ACCOUNTS_ORIGIN);
  const oauthOrigin = originOf('googleOAuthOrigin', GOOGLE_OAUTH_ORIGIN);
  const issuer = originOf('googleIssuer', GOOGLE_ISSUER);
  const microsoftClientId = clientIdOf('microsoftClientId', MICROSOFT_MAIL_CLIENT_ID);
  const googleClientId = clientIdOf('googleClientId', GOOGLE_MAIL_CLIENT_ID);
  const googleClientValue = clientIdOf(
    'googleDesktopClientSecret',
    GOOGLE_DESKTOP_CLIENT_SECRET || heldGoogleClientValue(googleClientId),
  );
  const googleSwitch = switchOf('googleOffered', GOOGLE_MAIL_OFFERED);
  const contactsOffered = switchOf('contactsOffered', LOCAL_CONTACTS_OFFERED);
  const host = returnAddressHost();

  const microsoft: MicrosoftMailSettings = {
    provider: 'microsoft',
    offered: microsoftClientId !== '',
    clientId: microsoftClientId,
    loginOrigin,
    ...microsoftAddresses(loginOrigin),
    graphOrigin,
    profileUrl: microsoftProfileUrl(graphOrigin),
    prompt: 'select_account',
    returnAddressHost: host,
    origins: [loginOrigin, graphOrigin],
  };
  // Google takes the maker's own client only together with its second value.
  const isUsable = googleClientId !== GOOGLE_MAIL_CLIENT_ID || googleClientValue !== '';
  const google = withHiddenClientValue(
    {
      provider: 'google',
      offered: googleSwitch && googleClientId !== '' && isUsable,
      clientId: googleClientId,
      ...googleAddresses(accountsOrigin, oauthOrigin),
      issuer,
      prompt: 'select_account consent',
      returnAddressHost: host,
      origins: [accountsOrigin, oauthOrigin],
    } as const,
    googleClientValue,
  );
  return deepFreeze({
    microsoft,
    google,
    contactsOffered,
    timing: resolveTiming(timing, DEFAULT_MAIL_TIMING, TIMING_RANGES, refuse),
    allowedOrigins: [...new Set([...microsoft.origins, ...google.origins])],
  });
}

/** Where a connection bound to a work account is asked for: at its own directory alone. */
export function microsoftDirectoryAddresses(
  { loginOrigin }: Pick<MicrosoftMailSettings, 'loginOrigin'>,
  directoryId: string,
) {
  if (!isUuid(directoryId) || directoryId === MICROSOFT_PERSONAL_DIRECTORY_ID)
    refuse('directoryId');
  return microsoftAddresses(loginOrigin, directoryId);
}

export function microsoftIssuerFor(
  { loginOrigin }: Pick<MicrosoftMailSettings, 'loginOrigin'>,
  directoryId: string,
): string {
  return microsoftIssuer(loginOrigin, directoryId);
}

function refuse(setting: string): never {
  throw new MailSettingsError(setting);
}
