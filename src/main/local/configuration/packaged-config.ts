import { join } from 'node:path';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { LocalApplicationError } from './application-error.ts';
import type { LocalConfiguration, LocalLayout } from './configuration.ts';
import { readPath, readSetting, shortText } from './configuration-reading.ts';

/** The configuration of an installed application, which follows from where it lies. */
export function packagedConfig({
  resourcesPath,
  accountServiceOrigin,
}: {
  readonly resourcesPath: string;
  /** What the build was given. */
  readonly accountServiceOrigin: string | null | undefined;
}): LocalConfiguration {
  const resources = readPath(resourcesPath, 'resourcesPath');
  if (!accountServiceOrigin) throw new LocalApplicationError('LOCAL_APP_ACCOUNT_SERVICE_UNSET');
  return deepFreeze({
    development: false,
    layout: packagedLayout(join(resources, 'local')),
    profile: null,
    account: {
      serviceOrigin: readSetting(accountServiceOrigin, shortText(), 'account.serviceOrigin'),
    },
    allowLoopbackHttp: false,
    language: null,
  });
}

function packagedLayout(local: string): LocalLayout {
  const backend = join(local, 'backend');
  const windows = join(local, 'windows');
  return {
    engineEntry: join(backend, 'src/local/engine/engine-host-main.js'),
    backendEntry: join(backend, 'src/local/bootstrap/local-backend-main.js'),
    pageServerEntry: join(local, 'local-page-server.js'),
    pagesAppDirectory: join(local, 'pages/frontend'),
    templateDir: join(local, 'template'),
    // Beside the backend, so that the engine's packages are found from there.
    engineModule: join(backend, 'engine-for-shell.js'),
    migrationsRoot: backend,
    windowsDirectory: windows,
    windowBridgeScript: join(windows, 'window-bridge.js'),
  };
}
