import { fieldsOf, parseJson } from '../../../shared/strict-read.ts';
import { resolveFilesSettings } from '../cloud-files/files-provider-settings.ts';
import type { LocalConfiguration } from '../configuration/configuration.ts';
import { resolveMailSettings } from '../mail/mail-provider-settings.ts';
import { localProviderOffers } from '../parts/provider-offers.ts';
import { accountOfRun } from './account-of-run.ts';

/**
 * With whom this run connects mailboxes and drives. A development run is told who plays the
 * providers; an installed program never looks.
 */
export function connectionsOfRun(
  config: Pick<LocalConfiguration, 'development' | 'account'>,
  environment: NodeJS.ProcessEnv,
  platform: NodeJS.Platform,
) {
  const { KELVORA_PROVIDERS: given } = environment;
  const played = fieldsOf(config.development && given ? parseJson(given) : {});
  const context = { allowLoopbackHttp: config.development };
  const mailSettings = resolveMailSettings(fieldsOf(played.mail), context);
  const filesSettings = resolveFilesSettings(fieldsOf(played.files), context);
  const { registerAs } = accountOfRun(config, environment);
  // Its own system, unless development gives it another.
  const passesFor = registerAs ? PLATFORMS[registerAs] : platform;
  const offers = localProviderOffers(passesFor, mailSettings, filesSettings);
  return Object.freeze({ mailSettings, filesSettings, passesFor, offers });
}

const PLATFORMS = Object.freeze({ windows: 'win32', macos: 'darwin' });
