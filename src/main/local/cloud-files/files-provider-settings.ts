import { GOOGLE_DRIVE_CLIENT_ID, GOOGLE_MAIL_CLIENT_ID } from '../../../shared/build-values.ts';
import { MICROSOFT_PERSONAL_DIRECTORY_ID } from '../../../shared/contracts/connection-providers.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { type Fields, isUuid } from '../../../shared/strict-read.ts';
import { MICROSOFT_MAIL_CLIENT_ID } from '../account/account-build.ts';
import type { ReturnAddressHost } from '../account/account-settings.ts';
import { resolveTiming, settingsError } from '../configuration/checked-settings.ts';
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
  microsoftProfileUrl,
} from '../connections/providers/provider-addresses.ts';
import type { TokenKeeperTiming } from '../connections/tokens/token-keeper.ts';
import type { FilesConnectGrant } from './files-channel-protocol.ts';

declareKelvoraGoogleClient(GOOGLE_DRIVE_CLIENT_ID);
const ONEDRIVE_OFFERED = true;
const GOOGLE_DRIVE_OFFERED = true;
/** The value comes with the packaged program, in a file of its own. */
const GOOGLE_DRIVE_DESKTOP_CLIENT_SECRET = '';
const GOOGLE_DRIVE_API_ORIGIN = 'https://www.googleapis.com';
const ABOUT_FIELDS = encodeURIComponent('user(permissionId,emailAddress,displayName)');

/** Where drives are connected, and as which client; checked once and never changed. */
export interface FilesSettings {
  readonly microsoft: OneDriveSettings;
  readonly google: GoogleDriveSettings;
  readonly timing: TokenKeeperTiming;
  /** All that the drive connections may reach. */
  readonly allowedOrigins: readonly string[];
}

interface DriveSettings {
  readonly offered: boolean;
  readonly clientId: string;
  readonly authorizeUrl: string;
  readonly returnAddressHost: ReturnAddressHost;
  readonly origins: readonly string[];
}

export interface OneDriveSettings extends DriveSettings {
  readonly provider: 'microsoft';
  readonly loginOrigin: string;
  readonly exchangeUrl: string;
  readonly profileUrl: string;
  readonly prompt: 'select_account';
}

export interface GoogleDriveSettings extends DriveSettings {
  readonly provider: 'google';
  readonly tokenUrl: string;
  readonly revokeUrl: string;
  readonly aboutUrl: string;
  /** Hidden from listings and copies; empty when there is none. */
  readonly desktopClientSecret: string;
}

class FilesSettingsError extends settingsError(
  'FilesSettingsError',
  'LOCAL_FILES_SETTING_INVALID',
  'files',
) {}

const OVERRIDES = Object.freeze([
  'microsoftLoginOrigin',
  'microsoftGraphOrigin',
  'googleAccountsOrigin',
  'googleOAuthOrigin',
  'googleDriveApiOrigin',
  'microsoftClientId',
  'googleDriveClientId',
  'googleDriveDesktopClientSecret',
  'googleMailClientId',
  'onedriveOffered',
  'googleDriveOffered',
  'returnAddressHost',
] as const);

/** What a development run or a test gives in place of the pinned values. */
export type FilesSettingsOverrides = Partial<Record<(typeof OVERRIDES)[number], unknown>>;

export interface FilesSettingsContext {
  readonly allowLoopbackHttp?: boolean | undefined;
  readonly timing?: Fields | undefined;
}

/** The first setting out of form is the one that the error names. */
export function resolveFilesSettings(
  overrides: FilesSettingsOverrides = {},
  { allowLoopbackHttp, timing }: FilesSettingsContext = {},
): FilesSettings {
  const { originOf, clientIdOf, switchOf, returnAddressHost } = pinnedSettings(overrides, {
    names: OVERRIDES,
    allowLoopbackHttp: allowLoopbackHttp === true,
    refuse,
  });
  const loginOrigin = originOf('microsoftLoginOrigin', MICROSOFT_LOGIN_ORIGIN);
  const graphOrigin = originOf('microsoftGraphOrigin', MICROSOFT_GRAPH_ORIGIN);
  const accountsOrigin = originOf('googleAccountsOrigin', GOOGLE_ACCOUNTS_ORIGIN);
  const oauthOrigin = originOf('googleOAuthOrigin', GOOGLE_OAUTH_ORIGIN);
  const driveOrigin = originOf('googleDriveApiOrigin', GOOGLE_DRIVE_API_ORIGIN);
  const microsoftClientId = clientIdOf('microsoftClientId', MICROSOFT_MAIL_CLIENT_ID);
  const googleClientId = clientIdOf('googleDriveClientId', GOOGLE_DRIVE_CLIENT_ID);
  const googleClientValue = clientIdOf(
    'googleDriveDesktopClientSecret',
    GOOGLE_DRIVE_DESKTOP_CLIENT_SECRET || heldGoogleClientValue(googleClientId),
  );
  // With one client for both, whoever allows the workspace their files would allow it their mail.
  const mailClientId = clientIdOf('googleMailClientId', GOOGLE_MAIL_CLIENT_ID);
  if (googleClientId !== '' && googleClientId === mailClientId) refuse('googleDriveClientId');
  const oneDriveSwitch = switchOf('onedriveOffered', ONEDRIVE_OFFERED);
  const googleSwitch = switchOf('googleDriveOffered', GOOGLE_DRIVE_OFFERED);
  const host = returnAddressHost();

  const microsoft: OneDriveSettings = {
    provider: 'microsoft',
    offered: oneDriveSwitch && microsoftClientId !== '',
    clientId: microsoftClientId,
    loginOrigin,
    ...microsoftAddresses(loginOrigin),
    profileUrl: microsoftProfileUrl(graphOrigin),
    prompt: 'select_account',
    returnAddressHost: host,
    origins: [loginOrigin, graphOrigin],
  };
  // Google takes the maker's own client only together with its second value.
  const isUsable = googleClientId !== GOOGLE_DRIVE_CLIENT_ID || googleClientValue !== '';
  const google = withHiddenClientValue(
    {
      provider: 'google',
      offered: googleSwitch && googleClientId !== '' && isUsable,
      clientId: googleClientId,
      ...googleAddresses(accountsOrigin, oauthOrigin),
      aboutUrl: `${driveOrigin}/drive/v3/about?fields=${ABOUT_FIELDS}`,
      returnAddressHost: host,
      origins: [accountsOrigin, oauthOrigin, driveOrigin],
    } as const,
    googleClientValue,
  );
  return deepFreeze({
    microsoft,
    google,
    timing: resolveTiming(timing, DEFAULT_CONNECTION_TIMING, CONNECTION_TIMING_RANGES, refuse),
    allowedOrigins: [...new Set([...microsoft.origins, ...google.origins])],
  });
}

/**
 * Anybody may let the workspace at their own files. Shared ones are asked for at the directory of
 * the work account that is connected; null where there is none.
 */
export function oneDriveStepAddresses(
  settings: Pick<OneDriveSettings, 'loginOrigin' | 'authorizeUrl' | 'exchangeUrl'>,
  grant: FilesConnectGrant,
  directoryId: string | null,
): Pick<OneDriveSettings, 'authorizeUrl' | 'exchangeUrl'> | null {
  if (grant === 'own') return settings;
  const isWorkDirectory = isUuid(directoryId) && directoryId !== MICROSOFT_PERSONAL_DIRECTORY_ID;
  return isWorkDirectory ? microsoftAddresses(settings.loginOrigin, directoryId) : null;
}

function refuse(setting: string): never {
  throw new FilesSettingsError(setting);
}
