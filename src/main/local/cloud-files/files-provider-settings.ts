import { GOOGLE_DRIVE_CLIENT_ID, GOOGLE_MAIL_CLIENT_ID } from '../../../shared/build-values.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { MICROSOFT_MAIL_CLIENT_ID } from '../account/account-build.ts';
import { refusingSettings, resolveTiming } from '../configuration/checked-settings.ts';
import { declareKelvoraGoogleClient } from '../connections/providers/google-client-values.ts';
import { PROVIDER_ORIGINS } from '../connections/providers/provider-addresses.ts';
import {
  allowedOrigins,
  CONNECTION_TIMING_RANGES,
  DEFAULT_CONNECTION_TIMING,
  googleSettings,
  microsoftSettings,
  type PinnedOverrides,
  pinnedSettings,
  type SettingsContext,
} from '../connections/providers/provider-settings.ts';

declareKelvoraGoogleClient(GOOGLE_DRIVE_CLIENT_ID);
const ABOUT_FIELDS = encodeURIComponent('user(permissionId,emailAddress,displayName)');

/** Where drives are connected, and as which client; checked once and never changed. */
export type FilesSettings = ReturnType<typeof resolveFilesSettings>;
export type GoogleDriveSettings = FilesSettings['google'];

const refuse = refusingSettings('FilesSettingsError', 'LOCAL_FILES_SETTING_INVALID', 'files');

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
) {
  const given = pinnedSettings(PINNED, overrides, { allowLoopbackHttp, refuse });
  const { googleDriveClientId: clientId, googleDriveApiOrigin: driveOrigin } = given;
  // With one client for both, whoever allows the workspace their files would allow it their mail.
  if (clientId !== '' && clientId === given.googleMailClientId) refuse('googleDriveClientId');
  const microsoft = microsoftSettings(given, given.onedriveOffered);
  const google = googleSettings(
    given,
    {
      clientId,
      clientValue: given.googleDriveDesktopClientSecret,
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
    /** All that the drive connections may reach. */
    allowedOrigins: allowedOrigins(microsoft, google),
  } as const);
}
