import { GOOGLE_MAIL_CLIENT_ID } from '../../../shared/build-values.ts';
import { MICROSOFT_PERSONAL_DIRECTORY_ID } from '../../../shared/contracts/connection-providers.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { type Fields, isUuid } from '../../../shared/strict-read.ts';
import { type Ranges, resolveTiming, settingsError } from '../configuration/checked-settings.ts';
import {
  CONNECTION_TIMING_RANGES,
  DEFAULT_CONNECTION_TIMING,
} from '../connections/providers/connection-timing.ts';
import {
  declareKelvoraGoogleClient,
  heldGoogleClientValue,
} from '../connections/providers/google-client-values.ts';
import { pinnedSettings } from '../connections/providers/pinned-settings.ts';
import {
  GOOGLE_ACCOUNTS_ORIGIN,
  microsoftAddresses,
  microsoftIssuer,
} from '../connections/providers/provider-addresses.ts';
import {
  allowedOrigins,
  type GoogleSettings,
  googleSettings,
  type MicrosoftSettings,
  microsoftSettings,
} from '../connections/providers/provider-settings.ts';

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

export type MicrosoftMailSettings = MicrosoftSettings;

export interface GoogleMailSettings extends GoogleSettings {
  readonly issuer: string;
  readonly prompt: 'select_account consent';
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
  const given = pinnedSettings(overrides, {
    names: OVERRIDES,
    allowLoopbackHttp: allowLoopbackHttp === true,
    refuse,
  });
  const microsoft = microsoftSettings(given, true);
  const clientId = given.clientIdOf('googleClientId', GOOGLE_MAIL_CLIENT_ID);
  const clientValue = given.clientIdOf(
    'googleDesktopClientSecret',
    GOOGLE_DESKTOP_CLIENT_SECRET || heldGoogleClientValue(clientId),
  );
  const isSwitchedOn = given.switchOf('googleOffered', GOOGLE_MAIL_OFFERED);
  const google = googleSettings(
    given,
    { clientId, clientValue, makersOwn: GOOGLE_MAIL_CLIENT_ID, isSwitchedOn },
    {
      issuer: given.originOf('googleIssuer', GOOGLE_ISSUER),
      prompt: 'select_account consent' as const,
    },
  );
  return deepFreeze({
    microsoft,
    google,
    contactsOffered: given.switchOf('contactsOffered', LOCAL_CONTACTS_OFFERED),
    timing: resolveTiming(timing, DEFAULT_MAIL_TIMING, TIMING_RANGES, refuse),
    allowedOrigins: allowedOrigins(microsoft, google),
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
