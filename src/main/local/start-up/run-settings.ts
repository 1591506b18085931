import { chmodSync, mkdirSync, readFileSync } from 'node:fs';
import type { Application } from '../../../platform/application.ts';
import { BUILD_VALUES } from '../../../shared/build-values.ts';
import { safely } from '../../../shared/guarded.ts';
import { LOCAL_APPLICATION_IDENTITY } from '../../../shared/identity.ts';
import { LOOPBACK_HTTP_BUILT_IN } from '../../../shared/service-origin.ts';
import {
  isLocalApplicationError,
  LocalApplicationError,
} from '../configuration/application-error.ts';
import type { LocalConfiguration } from '../configuration/configuration.ts';
import { readDevelopmentConfig } from '../configuration/development-config.ts';
import { type LocalProfile, localApplicationProfile } from '../configuration/folders.ts';
import { packagedConfig } from '../configuration/packaged-config.ts';
import { type ComputerPlaces, lazyComputerPlaces } from '../removal/local-removal-places.ts';

export interface RunSettings {
  readonly config: LocalConfiguration;
  readonly profile: LocalProfile;
}

/**
 * Settles what this run works with and tells the platform its names and folders. A refused
 * configuration is answered too: the person must still be told, and the log needs its folder.
 */
export function settleRun(app: Application): {
  readonly config: LocalConfiguration | LocalApplicationError;
  readonly profile: LocalProfile;
} {
  const config = configurationOf(app);
  const usable = config instanceof LocalApplicationError ? null : config;
  const profile = usable?.profile ?? localApplicationProfile(computerPlaces(app));
  safely(() => keepApart(profile.userData), undefined);
  const { internalName } = LOCAL_APPLICATION_IDENTITY;
  app.setName(usable?.development ? `${internalName} Dev` : internalName);
  app.setFolder('userData', profile.userData);
  app.setFolder('sessionData', profile.userData);
  app.setFolder('logs', profile.logs);
  // Whom a development run lets play the web; an installed program never looks.
  const { KELVORA_WEB_KEY: key } = process.env;
  if (usable?.development && key) app.switches.append('ignore-certificate-errors-spki-list', key);
  return Object.freeze({ config, profile });
}

/** Whoever can read a file there can lock it too, and so keep the person out. */
function keepApart(profile: string) {
  mkdirSync(profile, { recursive: true, mode: 0o700 });
  chmodSync(profile, 0o700);
}

function configurationOf(app: Application): LocalConfiguration | LocalApplicationError {
  try {
    return (
      readDevelopmentConfig({
        argv: app.args,
        developmentBuild: LOOPBACK_HTTP_BUILT_IN,
        packaged: app.packaged,
        readFile: path => readFileSync(path, 'utf8'),
      }) ??
      packagedConfig({
        resourcesPath: app.resources,
        accountServiceOrigin: BUILD_VALUES.accountServiceOrigin,
      })
    );
  } catch (error) {
    return isLocalApplicationError(error)
      ? error
      : new LocalApplicationError('LOCAL_APP_CONFIG_INVALID');
  }
}

export function computerPlaces(app: Pick<Application, 'platform' | 'folder'>): ComputerPlaces {
  const { LOCALAPPDATA: localAppData } = process.env;
  return lazyComputerPlaces({
    platform: app.platform,
    getPath: name => app.folder(name),
    localAppData,
  });
}
