/*
 * Works out which of two connection providers this build offers on this computer, separately for
 * mail and for files, with a reason for each one it does not offer. The settings come from the two
 * resolvers unless a caller passes its own. Each provider is judged by itself, and the combined
 * answer is frozen throughout.
 */
import type { ConnectionProvider } from '../../../shared/contracts/connection-providers.ts';
import type {
  LocalShellOffers,
  NotOfferedReason,
  ProviderOffer,
} from '../../../shared/contracts/local-shell-contract.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { resolveFilesSettings } from '../cloud-files/files-provider-settings.ts';
import { resolveMailSettings } from '../mail/mail-provider-settings.ts';

/** What the build says of one provider; without a client id it never registered there. */
interface ProviderSettings {
  readonly clientId: string;
  readonly offered: boolean;
}
type ProvidersSettings = Readonly<Record<ConnectionProvider, ProviderSettings>>;

const OFFERING_PLATFORMS: readonly string[] = ['win32', 'darwin'];

export function providerOffer(settings: ProviderSettings, platform: string): ProviderOffer {
  // The first check that fails names the reason, so the order matters: on 'linux' even a provider
  // without a client id answers 'not-on-this-platform', and 'switched-off' is said only of a
  // registered one.
  if (!OFFERING_PLATFORMS.includes(platform)) return notOffered('not-on-this-platform');
  if (settings.clientId === '') return notOffered('not-registered');
  return settings.offered ? Object.freeze({ offered: true }) : notOffered('switched-off');
}

function notOffered(reason: NotOfferedReason): ProviderOffer {
  return Object.freeze({ offered: false, reason });
}

/** What this build offers on this computer. */
export function localProviderOffers(
  platform: string = process.platform,
  mail: ProvidersSettings = resolveMailSettings(),
  files: ProvidersSettings = resolveFilesSettings(),
): LocalShellOffers {
  const offers = ({ microsoft, google }: ProvidersSettings) => ({
    microsoft: providerOffer(microsoft, platform),
    google: providerOffer(google, platform),
  });
  return deepFreeze({ mail: offers(mail), files: offers(files) });
}
