import { GOOGLE_DRIVE_CLIENT_ID, GOOGLE_MAIL_CLIENT_ID } from '../../../shared/build-values.ts';
import { MICROSOFT_PERSONAL_DIRECTORY_ID } from '../../../shared/contracts/connection-providers.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { type Fields, isUuid } from '../../../shared/strict-read.ts';
import { resolveTiming, settingsError } from '../configuration/checked-settings.ts';
import {
  CONNECTION_TIMING_RANGES,
  DEFAULT_CONNECTION_TIMING,
} from '../connections/providers/connection-timing.ts';
import {
  declareKelvoraGoogleClient,
  heldGoogleClientValue,
} from '../connections/providers/google-client-values.ts';
import { pinnedSettings } from '../connections/providers/pinned-settings.ts';
import { microsoftAddresses } from '../connections/providers/provider-addresses.ts';
import {
  allowedOrigins,
  type GoogleSettings,
  googleSettings,
  type MicrosoftSettings,
  microsoftSettings,
} from '../connections/providers/provider-settings.ts';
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

export type OneDriveSettings = MicrosoftSettings;

export interface GoogleDriveSettings extends GoogleSettings {
  readonly aboutUrl: string;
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
  const given = pinnedSettings(overrides, {
    names: OVERRIDES,
    allowLoopbackHttp: allowLoopbackHttp === true,
    refuse,
  });
  const microsoft = microsoftSettings(given, given.switchOf('onedriveOffered', ONEDRIVE_OFFERED));
  const clientId = given.clientIdOf('googleDriveClientId', GOOGLE_DRIVE_CLIENT_ID);
  const clientValue = given.clientIdOf(
    'googleDriveDesktopClientSecret',
    GOOGLE_DRIVE_DESKTOP_CLIENT_SECRET || heldGoogleClientValue(clientId),
  );
  // With one client for both, whoever allows the workspace their files would allow it their mail.
  const mailClientId = given.clientIdOf('googleMailClientId', GOOGLE_MAIL_CLIENT_ID);
  if (clientId !== '' && clientId === mailClientId) refuse('googleDriveClientId');
  const isSwitchedOn = given.switchOf('googleDriveOffered', GOOGLE_DRIVE_OFFERED);
  const driveOrigin = given.originOf('googleDriveApiOrigin', GOOGLE_DRIVE_API_ORIGIN);
  const google = googleSettings(
    given,
    { clientId, clientValue, makersOwn: GOOGLE_DRIVE_CLIENT_ID, isSwitchedOn },
    { aboutUrl: `${driveOrigin}/drive/v3/about?fields=${ABOUT_FIELDS}` },
    [driveOrigin],
  );
  return deepFreeze({
    microsoft,
    google,
    timing: resolveTiming(timing, DEFAULT_CONNECTION_TIMING, CONNECTION_TIMING_RANGES, refuse),
    allowedOrigins: allowedOrigins(microsoft, google),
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
