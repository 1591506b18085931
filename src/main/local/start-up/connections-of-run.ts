import type { LocalShellOffers } from '../../../shared/contracts/local-shell-contract.ts';
import { fieldsOf, parseJson } from '../../../shared/strict-read.ts';
import {
  type FilesSettings,
  resolveFilesSettings,
} from '../cloud-files/files-provider-settings.ts';
import type { LocalConfiguration } from '../configuration/configuration.ts';
import { type MailSettings, resolveMailSettings } from '../mail/mail-provider-settings.ts';
import { localProviderOffers } from '../parts/provider-offers.ts';
import { accountOfRun } from './account-of-run.ts';

export interface ConnectionsOfRun {
  readonly mailSettings: MailSettings;
  readonly filesSettings: FilesSettings;
  /** The system for which this run passes: its own, unless development gives it another. */
  readonly passesFor: NodeJS.Platform;
  /** What the person may connect on this computer. */
  readonly offers: LocalShellOffers;
}

/**
 * With whom this run connects mailboxes and drives. A development run is told who plays the
 * providers; an installed program never looks.
 */
export function connectionsOfRun(
  config: Pick<LocalConfiguration, 'development' | 'account'>,
  environment: NodeJS.ProcessEnv,
  platform: NodeJS.Platform,
): ConnectionsOfRun {
  const { KELVORA_PROVIDERS: given } = environment;
  const played = fieldsOf(config.development && given ? parseJson(given) : {});
  const context = { allowLoopbackHttp: config.development };
  const mailSettings = resolveMailSettings(fieldsOf(played.mail), context);
  const filesSettings = resolveFilesSettings(fieldsOf(played.files), context);
  const { registerAs } = accountOfRun(config, environment);
  const passesFor = registerAs ? PLATFORMS[registerAs] : platform;
  const offers = localProviderOffers(passesFor, mailSettings, filesSettings);
  return Object.freeze({ mailSettings, filesSettings, passesFor, offers });
}

const PLATFORMS = Object.freeze({ windows: 'win32', macos: 'darwin' });
