import { safely } from '../../shared/guarded.ts';

const NAME_KEYS = ['CFBundleDisplayName', 'CFBundleName'] as const;
const BINARY_LIST = 'bplist00';
const MOST_NAME = 80;
const ENTITIES: Readonly<Record<string, string>> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&apos;': "'",
};

export interface InstalledAppNamePorts {
  readonly platform: NodeJS.Platform;
  /** What the build calls the program. */
  readonly bakedName: string | null;
  /** What the bundle says of itself on macOS, where a person may have renamed it; it may throw. */
  readonly readPropertyList: () => string;
}

export function resolveInstalledAppName({
  platform,
  bakedName,
  readPropertyList,
}: InstalledAppNamePorts): string | null {
  const list = platform === 'darwin' ? safely(readPropertyList, '') : '';
  const named = list.startsWith(BINARY_LIST) ? [] : NAME_KEYS.map(key => listedText(list, key));
  return [...named, bakedName].map(sanitizeAppName).find(name => name !== null) ?? null;
}

function listedText(list: string, key: string): string | null {
  const found = new RegExp(`<key>\\s*${key}\\s*</key>\\s*<string>([^<]*)</string>`).exec(list);
  return found?.[1]?.replace(/&\w+;/g, entity => ENTITIES[entity] ?? entity) ?? null;
}

/** Null for what nobody could read as a name. */
function sanitizeAppName(name: string | null): string | null {
  const clean = (name ?? '')
    .replace(/[\p{Cc}\p{Cf}]/gu, '')
    .replace(/\s+/g, ' ')
    .trim();
  return clean === '' || clean.length > MOST_NAME ? null : clean;
}
