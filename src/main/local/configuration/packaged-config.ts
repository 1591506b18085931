/*
 * Builds the configuration of an installed application from its resources folder and the account
 * service origin it is given. No file is read at run time, as the layout is imported as JSON.
 * Settings that only development may change are fixed here.
 */
import { join } from 'node:path';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { recordOf } from '../../../shared/record-of.ts';
import { LocalApplicationError } from './application-error.ts';
import { LAYOUT_PARTS, type LocalConfiguration } from './configuration.ts';
import { readPath, readSetting, shortText } from './configuration-reading.ts';
import INSTALLED_LAYOUT from './installed-layout.json' with { type: 'json' };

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
  // Checked before the form, so an origin that was never set gets its own code, while a malformed
  // one is refused as `account.serviceOrigin`.
  if (!accountServiceOrigin) throw new LocalApplicationError('LOCAL_APP_ACCOUNT_SERVICE_UNSET');
  return deepFreeze({
    development: false,
    layout: recordOf(LAYOUT_PARTS, part => join(resources, 'local', INSTALLED_LAYOUT[part])),
    profile: null,
    account: {
      serviceOrigin: readSetting(accountServiceOrigin, shortText(), 'account.serviceOrigin'),
    },
    allowLoopbackHttp: false,
    language: null,
  });
}
