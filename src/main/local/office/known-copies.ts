import { join } from 'node:path';
import { WATCH_LIST_MAX_ENTRIES } from '../../../shared/open-copies.ts';
import { serialQueue } from '../../../shared/queues.ts';
import { sha256Hex } from '../../../shared/sha256.ts';
import type { CopiesLog } from './copies-log.ts';
import { folderAndName } from './copy-paths.ts';
import type { CopyWatch } from './copy-watch.ts';
import type { WatchMemory } from './copy-watch-state.ts';
import { findListedCopyName, readWatchList, writeWatchList } from './watch-list.ts';

export interface KnownCopy {
  /** The backend program may come to name the same file by another id. */
  copyId: string;
  readonly relativePath: string;
  /** Null while it is paused. */
  watch: CopyWatch | null;
  /** What the watch knows, or knew when it was paused. */
  memory: () => WatchMemory;
}

/** The copies that were opened and not closed since, also by an earlier run. */
export type KnownCopies = ReturnType<typeof knownCopies>;

interface KnownCopiesPorts {
  readonly root: string;
  readonly listDirectory: string;
  readonly log: CopiesLog;
}

export const NOTHING_KNOWN: WatchMemory = Object.freeze({
  reported: null,
  mayRelease: false,
  emptied: false,
});

export function knownCopies({ root, listDirectory, log }: KnownCopiesPorts) {
  const copies = new Set<KnownCopy>();
  const writes = serialQueue();
  let restored = false;

  const find = (is: (copy: KnownCopy) => boolean) => [...copies].find(is);
  const at = (relativePath: string) => find(copy => copy.relativePath === relativePath);
  const named = (copyId: string) => find(copy => copy.copyId === copyId);
  const isFull = () => copies.size >= WATCH_LIST_MAX_ENTRIES;

  function add(copyId: string, relativePath: string, memory: WatchMemory): KnownCopy {
    const copy: KnownCopy = { copyId, relativePath, watch: null, memory: () => memory };
    copies.add(copy);
    return copy;
  }

  function drop(copy: KnownCopy) {
    copy.watch?.stop();
    copies.delete(copy);
  }

  function save() {
    // Before that the list still holds what the last run left, and nobody has read it.
    if (!restored) return;
    const listed = [...copies]
      .filter(copy => !copy.memory().emptied)
      .map(({ copyId, relativePath }) => {
        const [folder, name] = folderAndName(relativePath);
        return { copyId, folder, nameSha256: sha256Hex(name) };
      });
    writes
      .run(() => writeWatchList(listDirectory, listed))
      .catch(() => log({ event: 'list-not-written' }));
  }

  async function restore() {
    if (restored) return;
    const list = await readWatchList(listDirectory);
    if (list === null) log({ event: 'list-unreadable' });
    for (const entry of list ?? []) {
      const name = await findListedCopyName(join(root, entry.folder), entry);
      // Asked only now: meanwhile the same copy may have been opened again.
      const isTaken = find(
        ({ copyId, relativePath }) =>
          copyId === entry.copyId || folderAndName(relativePath)[0] === entry.folder,
      );
      if (name === null || isTaken || isFull()) continue;
      add(entry.copyId, `${entry.folder}/${name}`, NOTHING_KNOWN);
    }
    restored = true;
  }

  return Object.freeze({
    all: () => [...copies],
    has: (copy: KnownCopy) => copies.has(copy),
    isFull,
    /** How many are watched now. */
    watched: () => [...copies].filter(({ watch }) => watch !== null).length,
    at,
    named,
    add,
    /** Whoever has the id now is the copy at this path, if there is one. */
    rekey(copyId: string, relativePath: string) {
      const copy = at(relativePath);
      const other = named(copyId);
      if (copy === other) return;
      if (other) drop(other);
      if (copy) copy.copyId = copyId;
      save();
    },
    drop,
    /** Keeps the list of them for the next start. */
    save,
    /** Brings back those of the last run; the first call counts. */
    restore,
    saved: () => writes.run(() => {}),
  });
}
