import type { BundleProperties } from '../utils/bundle-properties.ts';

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
