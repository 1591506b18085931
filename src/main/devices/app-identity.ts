import { APP_IDENTITY_CHANNELS } from '../../shared/contracts/shell-service-channels.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import { localBuildTimeValue } from '../utils/build-names.ts';
import type { BundleProperties } from '../utils/bundle-properties.ts';
import { resolveInstalledAppName } from './installed-app-name.ts';

/** Answers what a page's bridge reads before the page begins; null for any page but the workspace's own. */
export function registerAppIdentityIpc(
  { desktop: { channels, application }, isTrustedPageSender }: PageModuleGround,
  bundle: BundleProperties,
): PageModule {
  const installedName = resolveInstalledAppName({
    platform: application.platform,
    bakedName: localBuildTimeValue('DESKTOP_APP_NAME'),
    bundle,
  });
  channels.answerRead(APP_IDENTITY_CHANNELS.installedName, event =>
    isTrustedPageSender(event) ? installedName : null,
  );
  // This edition opens no links of a scheme of its own.
  channels.answerRead(APP_IDENTITY_CHANNELS.deepLinkScheme, () => null);
  return Object.freeze({ name: 'app identity' });
}
