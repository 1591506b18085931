import { GOOGLE_DRIVE_CLIENT_ID, GOOGLE_MAIL_CLIENT_ID } from '../../../shared/build-values.ts';
import { MICROSOFT_PERSONAL_DIRECTORY_ID } from '../../../shared/contracts/connection-providers.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { isUuid } from '../../../shared/strict-read.ts';
import { MICROSOFT_MAIL_CLIENT_ID } from '../account/account-build.ts';
import { resolveTiming, settingsError } from '../configuration/checked-settings.ts';
import {
  CONNECTION_TIMING_RANGES,
  DEFAULT_CONNECTION_TIMING,
} from '../connections/providers/connection-timing.ts';
import {
  declareKelvoraGoogleClient,
  heldGoogleClientValue,
} from '../connections/providers/google-client-values.ts';
import {
  type PinnedOverrides,
  pinnedSettings,
  type SettingsContext,
} from '../connections/providers/pinned-settings.ts';
import {
  microsoftAddresses,
  PROVIDER_ORIGINS,
} from '../connections/providers/provider-addresses.ts';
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

const PINNED = deepFreeze({
  origins: { ...PROVIDER_ORIGINS, googleDriveApiOrigin: 'https://www.googleapis.com' },
  clients: {
    microsoftClientId: MICROSOFT_MAIL_CLIENT_ID,
    googleDriveClientId: GOOGLE_DRIVE_CLIENT_ID,
    /** It comes with the packaged program, in a file of its own. */
    googleDriveDesktopClientSecret: '',
    googleMailClientId: GOOGLE_MAIL_CLIENT_ID,
  },
  switches: { onedriveOffered: true, googleDriveOffered: true },
});

/** What a development run or a test gives in place of the pinned values. */
export type FilesSettingsOverrides = PinnedOverrides<typeof PINNED>;

/** The first setting out of form is the one that the error names. */
export function resolveFilesSettings(
  overrides: FilesSettingsOverrides = {},
  { allowLoopbackHttp, timing }: SettingsContext = {},
): FilesSettings {
  const given = pinnedSettings(PINNED, overrides, { allowLoopbackHttp, refuse });
  const { googleDriveClientId: clientId, googleDriveApiOrigin: driveOrigin } = given;
  // With one client for both, whoever allows the workspace their files would allow it their mail.
  if (clientId !== '' && clientId === given.googleMailClientId) refuse('googleDriveClientId');
  const microsoft = microsoftSettings(given, given.onedriveOffered);
  const google = googleSettings(
    given,
    {
      clientId,
      clientValue: given.googleDriveDesktopClientSecret || heldGoogleClientValue(clientId),
      makersOwn: GOOGLE_DRIVE_CLIENT_ID,
      isSwitchedOn: given.googleDriveOffered,
    },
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
