import { identity } from '../../shared/contracts/page-bridge/service-families.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import { localBuildTimeValue } from '../utils/build-names.ts';
import type { BundleProperties } from '../utils/bundle-properties.ts';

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

const NAME_KEYS = ['CFBundleDisplayName', 'CFBundleName'] as const;
const MOST_NAME = 80;

interface InstalledAppNamePorts {
  readonly platform: NodeJS.Platform;
  /** What the build calls the program. */
  readonly bakedName: string | null;
  /** On macOS a person may have renamed it. */
  readonly bundle: Pick<BundleProperties, 'textOf'>;
}

export function resolveInstalledAppName({
  platform,
  bakedName,
  bundle,
}: InstalledAppNamePorts): string | null {
  const named = platform === 'darwin' ? NAME_KEYS.map(bundle.textOf) : [];
  return [...named, bakedName].map(sanitizeAppName).find(name => name !== null) ?? null;
}

/** Null for what nobody could read as a name. */
function sanitizeAppName(name: string | null): string | null {
  const clean = (name ?? '')
    .replace(/[\p{Cc}\p{Cf}]/gu, '')
    .replace(/\s+/g, ' ')
    .trim();
  return clean === '' || clean.length > MOST_NAME ? null : clean;
}
