import { OPEN_SAVED_TO_COMPUTER_EXTENSIONS } from '../../../shared/contracts/save-to-computer.ts';
import { isAbsolutePath, lexicalPathKey, pathRules } from '../../utils/path-rules.ts';
import type { Disk } from '../placing/disk.ts';

/** What one window saved, so that it may show or open just that. */
export interface SavedPath {
  readonly key: string;
  /** As the page knows it. */
  readonly path: string;
  /** Where it truly lay when it was saved, free of links. */
  readonly canonical: string;
  readonly folder: string;
}

export interface SavedPathPorts {
  readonly platform: NodeJS.Platform;
  readonly disk: Pick<Disk, 'lstat' | 'realpath'>;
}

const SAVE_TO_COMPUTER_REVEAL_LIMIT = 64;

/** Null: the file is gone again. */
export async function savedPathOf(
  path: string,
  { platform, disk }: SavedPathPorts,
): Promise<SavedPath | null> {
  const folder = pathRules(platform).dirname(path);
  try {
    return {
      key: lexicalPathKey(path, platform),
      path,
      canonical: await disk.realpath(path),
      folder: await disk.realpath(folder),
    };
  } catch {
    return null;
  }
}

export function withNewest(saved: readonly SavedPath[], newest: SavedPath): readonly SavedPath[] {
  const others = saved.filter(({ key }) => key !== newest.key);
  return [...others, newest].slice(-SAVE_TO_COMPUTER_REVEAL_LIMIT);
}

export function findSavedPath(
  saved: readonly SavedPath[],
  candidate: unknown,
  platform: NodeJS.Platform,
): SavedPath | null {
  if (!isAbsolutePath(candidate, platform)) return null;
  const key = lexicalPathKey(candidate, platform);
  return saved.find(entry => entry.key === key) ?? null;
}

/** Null unless it is a document that can be opened and still lies where it was saved. */
export async function pathToOpen(entry: SavedPath, { disk }: SavedPathPorts) {
  const { path, canonical } = entry;
  const isDocument = OPEN_SAVED_TO_COMPUTER_EXTENSIONS.some(ending =>
    canonical.toLowerCase().endsWith(ending),
  );
  if (!isDocument) return null;
  try {
    const isThere = (await disk.realpath(path)) === canonical;
    return isThere && (await disk.lstat(canonical)).isFile() ? canonical : null;
  } catch {
    return null;
  }
}

/** The file; its folder, once the file has gone elsewhere; null without either. */
export async function pathToReveal({ path, canonical, folder }: SavedPath, ports: SavedPathPorts) {
  const { disk } = ports;
  if ((await disk.realpath(path).catch(() => null)) === canonical) return canonical;
  const isFolder = await disk.lstat(folder).then(
    found => found.isDirectory(),
    () => false,
  );
  return isFolder ? folder : null;
}
