/*
 * Remembers in memory where copies went, so that a page's later request can be checked against it.
 * remember stores a place under a key made from the shown path, together with the page's id; find
 * looks that key up and then asks the disk whether the place is still what it was. A path that a
 * second page copies to belongs to that page from then on.
 */
import { keepNewest } from '../../utils/keep-newest.ts';
import { isAbsolutePath, lexicalPathKey } from '../../utils/path-rules.ts';
import type { CopyDisk } from './copy-disk.ts';

const COPY_REGISTRY_LIMIT = 64;

interface CopiedLocation {
  readonly kind: 'file' | 'folder';
  /** Without links on the way. */
  readonly path: string;
}

/** Where copies went: a page may ask for these places again, and for no others. */
export function copiedLocations({
  platform,
  disk,
}: {
  readonly platform: NodeJS.Platform;
  readonly disk: Pick<CopyDisk, 'realpath' | 'lstat'>;
}) {
  const locations = new Map<string, CopiedLocation & { readonly pageId: number }>();
  return Object.freeze({
    remember(pageId: number, shown: string, location: CopiedLocation): void {
      const key = lexicalPathKey(shown, platform);
      // A Map keeps a key that is set again at its old position. Deleting it first moves it to the
      // end, so that it counts as the newest when the limit is applied.
      locations.delete(key);
      locations.set(key, { ...location, pageId });
      keepNewest(locations, COPY_REGISTRY_LIMIT);
    },
    /** Null unless this page got it and the same thing still stands there. */
    async find(pageId: number, candidate: unknown): Promise<CopiedLocation | null> {
      if (!isAbsolutePath(candidate, platform)) return null;
      const location = locations.get(lexicalPathKey(candidate, platform));
      if (location?.pageId !== pageId) return null;
      try {
        const { kind, path } = location;
        // The real path from the time of the copy must come out again. If a folder on the way has
        // since become a link to elsewhere, the two differ and the place is not given.
        if ((await disk.realpath(candidate)) !== path) return null;
        const found = await disk.lstat(path);
        return (kind === 'file' ? found.isFile() : found.isDirectory()) ? location : null;
      } catch {
        return null;
      }
    },
    forgetPage(pageId: number): void {
      for (const [key, location] of locations) {
        if (location.pageId === pageId) locations.delete(key);
      }
    },
    forgetAll: () => locations.clear(),
  });
}
