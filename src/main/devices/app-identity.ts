import { identity } from '../../shared/contracts/page-bridge/service-families.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import { localBuildTimeValue } from '../utils/build-names.ts';
import type { BundleProperties } from '../utils/bundle-properties.ts';
import { resolveInstalledAppName } from './installed-app-name.ts';

/** Answers what a page's bridge reads before the page begins; null for any page but the workspace's own. */
export function registerAppIdentityIpc(
  { desktop: { channels, application } }: PageModuleGround,
  bundle: BundleProperties,
): PageModule {
  const installedName = resolveInstalledAppName({
    platform: application.platform,
    bakedName: localBuildTimeValue('DESKTOP_APP_NAME'),
    bundle,
  });
  channels.answer(identity.appName, () => installedName);
  // This edition opens no links of a scheme of its own.
  channels.answer(identity.deepLinkScheme, () => null);
  return Object.freeze({ name: 'app identity' });
}
