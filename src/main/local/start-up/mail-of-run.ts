import type { LocalShellOffers } from '../../../shared/contracts/local-shell-contract.ts';
import { fieldsOf, parseJson } from '../../../shared/strict-read.ts';
import type { LocalConfiguration } from '../configuration/configuration.ts';
import { type MailSettings, resolveMailSettings } from '../mail/mail-provider-settings.ts';
import { localProviderOffers } from '../parts/provider-offers.ts';
import { accountOfRun } from './account-of-run.ts';

export interface MailOfRun {
  readonly mailSettings: MailSettings;
  /** What the person may connect on this computer. */
  readonly offers: LocalShellOffers;
}

/**
 * With whom this run connects mailboxes. A development run is told who plays the providers; an
 * installed program never looks.
 */
export function mailOfRun(
  config: Pick<LocalConfiguration, 'development' | 'account'>,
  environment: NodeJS.ProcessEnv,
  platform: NodeJS.Platform,
): MailOfRun {
  const { KELVORA_MAIL_PROVIDERS: played } = environment;
  const given = config.development && played ? parseJson(played) : {};
  const mailSettings = resolveMailSettings(fieldsOf(given), {
    allowLoopbackHttp: config.development,
  });
  const { registerAs } = accountOfRun(config, environment);
  const offeredOn = registerAs ? PLATFORMS[registerAs] : platform;
  return Object.freeze({ mailSettings, offers: localProviderOffers(offeredOn, mailSettings) });
}

const PLATFORMS = Object.freeze({ windows: 'win32', macos: 'darwin' });
