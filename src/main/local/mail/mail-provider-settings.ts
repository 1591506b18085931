import { GOOGLE_MAIL_CLIENT_ID } from '../../../shared/build-values.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { MICROSOFT_MAIL_CLIENT_ID } from '../account/account-build.ts';
import { type Ranges, refusingSettings, resolveTiming } from '../configuration/checked-settings.ts';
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

declareKelvoraGoogleClient(GOOGLE_MAIL_CLIENT_ID);
export const GOOGLE_ISSUER = PROVIDER_ORIGINS.googleAccountsOrigin;

/** Where mailboxes are connected, and as which client; checked once and never changed. */
export type MailSettings = ReturnType<typeof resolveMailSettings>;
export type GoogleMailSettings = MailSettings['google'];

export const DEFAULT_MAIL_TIMING = Object.freeze({
  ...DEFAULT_CONNECTION_TIMING,
  activityPollMs: 15_000,
});
const TIMING_RANGES: Ranges<keyof typeof DEFAULT_MAIL_TIMING> = Object.freeze({
  ...CONNECTION_TIMING_RANGES,
  activityPollMs: [50, 300_000],
});

const refuse = refusingSettings('MailSettingsError', 'LOCAL_MAIL_SETTING_INVALID', 'mail');

const PINNED = deepFreeze({
  origins: { ...PROVIDER_ORIGINS, googleIssuer: GOOGLE_ISSUER },
  clients: {
    microsoftClientId: MICROSOFT_MAIL_CLIENT_ID,
    googleClientId: GOOGLE_MAIL_CLIENT_ID,
    /** It comes with the packaged program, in a file of its own. */
    googleDesktopClientSecret: '',
  },
  switches: { googleOffered: true, contactsOffered: false },
});

/** What a development run or a test gives in place of the pinned values. */
export type MailSettingsOverrides = PinnedOverrides<typeof PINNED>;

/** The first setting out of form is the one that the error names. */
export function resolveMailSettings(
  overrides: MailSettingsOverrides = {},
  { allowLoopbackHttp, timing }: SettingsContext = {},
) {
  const given = pinnedSettings(PINNED, overrides, { allowLoopbackHttp, refuse });
  const { googleClientId: clientId, googleIssuer: issuer } = given;
  const microsoft = microsoftSettings(given, true);
  const google = googleSettings(
    given,
    {
      clientId,
      clientValue: given.googleDesktopClientSecret,
      makersOwn: GOOGLE_MAIL_CLIENT_ID,
      isSwitchedOn: given.googleOffered,
    },
    { issuer, prompt: 'select_account consent' as const },
  );
  return deepFreeze({
    microsoft,
    google,
    contactsOffered: given.contactsOffered,
    timing: resolveTiming(timing, DEFAULT_MAIL_TIMING, TIMING_RANGES, refuse),
    /** All that the mail connections may reach. */
    allowedOrigins: allowedOrigins(microsoft, google),
  } as const);
}
