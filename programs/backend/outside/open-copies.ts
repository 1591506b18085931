import { randomUUID } from 'node:crypto';
import { isWorkingCopyFileName } from '../../../src/main/local/cloud-files/working-copy-names.ts';
import { guardedAsync } from '../../../src/shared/guarded.ts';
import { WATCH_LIST_MAX_ENTRIES } from '../../../src/shared/open-copies.ts';
import { documentName, sanitizeIpcFilename } from '../../../src/shared/safe-file-name.ts';
import type { Clock } from '../../../src/shared/timers.ts';
import { type FileStore, withFile } from '../../shared/files/file-store.ts';
import type { KeptFiles } from '../files/kept-files.ts';
import { storedList } from '../files/stored-list.ts';
import type { ShellFiles } from '../main-side/shell-files.ts';
import { bringBack, digestOf, digestOfFile } from './bring-back.ts';
import { areCopyRecords, type CopyRecord } from './copy-record.ts';
import { type FileSight, randomName, type WorkingFolders } from './working-folders.ts';

export interface LaidOpen {
  readonly copy: CopyRecord;
  /** Else a program may have it from before. */
  readonly isNew: boolean;
}

interface OpenCopiesPorts {
  readonly shell: Pick<ShellFiles, 'ask'>;
  readonly files: FileStore;
  /** Beside the copies: a restored workspace must not take them for what they were long ago. */
  readonly records: FileStore;
  readonly keptFiles: Pick<KeptFiles, 'all' | 'keep'>;
  readonly folders: WorkingFolders;
  readonly clock: Clock;
  /** For how many seconds the computer has been running. */
  readonly uptime: () => number;
}

/** What is known of a copy since it last changed. */
interface Watched {
  /** Null when no file lies there. */
  readonly sight: FileSight | null;
  readonly since: number;
  /** The workspace has what it holds. */
  isKept: boolean;
  hasFailed: boolean;
  isReleased: boolean;
  /** Since when no program shows that it has the copy open. */
  freeSince: number | null;
}

/** The file that holds the records. */
const RECORDS = '6c1f0c1e-3f0a-4b57-9a53-0f6d6f5a1c9b';
/** A copy that was changed stands still so long before it is read. */
const STILL_MS = 3_000;
/** An editor may let go for a moment while it saves. */
const FREE_MS = 60_000;
/** One that broke down leaves its mark, which looks like that of one that has yet to save. */
const LEFT_MARK_MS = 60 * 60_000;
/** Nor is every file that an editor makes meant to stay. */
const STRANGER_MS = 10_000;

/** The copies that lie open for other programs. Nothing here may run beside anything else of it. */
export function openCopies(ports: OpenCopiesPorts) {
  const { shell, files, keptFiles, folders, clock } = ports;
  const records = storedList(ports.records, RECORDS, areCopyRecords, { mayBeginAnew: true });
  const watched = new Map<string, Watched>();
  const uptime = () => Math.floor(ports.uptime());
  const hasRestartedSince = (copy: CopyRecord) => uptime() < copy.uptime;
  /** An editor that the computer's end stopped has left its mark behind. */
  const isMarked = (copy: CopyRecord) =>
    folders.isHeld(copy.folder, hasRestartedSince(copy) ? clock.now() - uptime() * 1000 : 0);

  type Changed = (copy: Pick<CopyRecord, 'copyId'>, members: Partial<CopyRecord>) => Promise<void>;
  const withMembers =
    (...[{ copyId }, members]: Parameters<Changed>) =>
    (all: readonly CopyRecord[]) =>
      all.map(one => (one.copyId === copyId ? { ...one, ...members } : one));
  const change: Changed = (copy, members) => records.change(withMembers(copy, members));
  /** For what was seen or done already: a full disk must not keep a copy lying open. */
  const note: Changed = async (copy, members) => {
    await records.note(withMembers(copy, members));
  };

  /** What changed at a time yet to come did so before the person set the clock back. */
  const isWithin = (ms: number, changedAt: number) => Math.abs(clock.now() - changedAt) < ms;

  async function look(copy: CopyRecord): Promise<Watched> {
    const sight = await folders.look(copy);
    const before = watched.get(copy.copyId);
    if (before && before.sight?.signature === sight?.signature) return before;
    const now: Watched = {
      sight,
      since: clock.elapsed(),
      isKept: sight === null,
      hasFailed: false,
      isReleased: false,
      freeSince: null,
    };
    watched.set(copy.copyId, now);
    return now;
  }

  /** Answers how long the copy has yet to stand still. */
  async function compareOne(copy: CopyRecord): Promise<number> {
    // The longer the time that is noted, the surer the computer's next start shows.
    if (uptime() > 2 * copy.uptime) await note(copy, { uptime: uptime() });
    const seen = await look(copy);
    if (seen.sight && !seen.isKept) {
      // The wall clock knows of changes that nobody saw, but the person may have set it.
      const unchangedMs = clock.now() - seen.sight.changedAt;
      const stillMs = Math.max(unchangedMs, clock.elapsed() - seen.since);
      if (stillMs < STILL_MS) return Math.min(STILL_MS, STILL_MS - stillMs);
      await keep(copy, seen, seen.sight);
    }
    if (await isFree(copy, seen)) await takeAway(copy, seen);
    return 0;
  }

  async function keep(copy: CopyRecord, seen: Watched, sight: FileSight) {
    // A full disk, or an editor that saves again: the next comparison tries anew.
    seen.hasFailed = true;
    const isLeft = () => isFree(copy, seen);
    const { now } = clock;
    await bringBack(copy, sight, { files, keptFiles, folders, note: change, isLeft, now });
    seen.hasFailed = false;
    seen.isKept = true;
  }

  /** Whether surely no program has the copy open. */
  async function isFree(copy: CopyRecord, seen: Watched): Promise<boolean> {
    if (seen.sight === null) {
      // An editor that broke down may yet restore what it had open, and save that.
      const goneMs = clock.elapsed() - seen.since;
      return goneMs >= LEFT_MARK_MS || (goneMs >= FREE_MS && !(await isMarked(copy)));
    }
    if (seen.isReleased) return true;
    const held = await isHeld(copy);
    if (held !== false) {
      seen.freeSince = null;
      if (held && !copy.wasHeld) await note(copy, { wasHeld: true });
      return false;
    }
    if (hasRestartedSince(copy)) return true;
    seen.freeSince ??= clock.elapsed();
    // Many editors never show it: their copy stays until the computer or the person says more.
    return copy.wasHeld && clock.elapsed() - seen.freeSince >= FREE_MS;
  }

  /** Whether a program shows that it has the copy open; null when nobody could look. */
  async function isHeld(copy: CopyRecord): Promise<boolean | null> {
    if (await isMarked(copy)) return true;
    if (!isWorkingCopyFileName(copy.name)) return false;
    const answer = await shell.ask('probe-working-copy', askedOf(copy));
    return answer.ok ? answer.held === true : null;
  }

  /**
   * Only the content at first: an editor that ends with a last save finds the folder. It goes soon
   * after, since no update is installed as long as documents seem to lie open.
   */
  async function takeAway(copy: CopyRecord, { sight }: Watched) {
    if (sight === null) return drop(copy);
    if (!(await folders.remove(copy, sight))) return;
    await look(copy);
    await note(copy, { uptime: uptime(), wasHeld: false, isParted: false });
    await shell.ask('close-working-copy', { copyId: copy.copyId });
  }

  async function drop(copy: CopyRecord) {
    const known = (await records.all()).filter(({ folder }) => folder === copy.folder);
    const isNew = (changedAt: number) => isWithin(FREE_MS, changedAt);
    // What has the name of a copy comes back in its place.
    const isTaken = (name: string) =>
      known.some(other => other.name.toLowerCase() === name.toLowerCase());
    // What is saved into a folder without a record would come back as another document.
    if (!(await folders.removeFolder(copy.folder, isNew, isTaken))) return;
    await records.note(all => all.filter(({ copyId }) => copyId !== copy.copyId));
    watched.delete(copy.copyId);
  }

  /** What the person saved beside a document, and what a restored workspace does not know of. */
  async function adoptStrangers() {
    const known = await records.all();
    const isKnown = new Set(known.map(pathOf));
    for (const place of await folders.documents()) {
      if (isKnown.has(pathOf(place))) continue;
      const sight = await folders.look(place);
      if (!sight || isWithin(STRANGER_MS, sight.changedAt)) continue;
      const beside = await Promise.all(
        known.filter(({ folder }) => folder === place.folder).map(look),
      );
      // No program will show that it has this one, once it let go of the document.
      const wasHeld = beside.length > 0 && beside.every(({ sight }) => sight === null);
      await addRecord({ ...place, fileId: randomUUID(), base: null, wasHeld });
    }
  }

  async function addRecord(
    members: Pick<CopyRecord, 'fileId' | 'folder' | 'name' | 'base' | 'wasHeld'>,
  ) {
    const made: CopyRecord = {
      ...members,
      copyId: randomUUID(),
      coming: null,
      isParted: false,
      uptime: uptime(),
    };
    await records.change(all => [...all, made]);
    return made;
  }

  /** The main side watches so many; older ones come back as surely, only not at once. */
  async function makeRoom({ copyId }: CopyRecord) {
    const others = (await records.all()).filter(other => other.copyId !== copyId);
    for (const { copyId } of others.slice(0, 1 - WATCH_LIST_MAX_ENTRIES)) {
      await shell.ask('close-working-copy', { copyId });
    }
  }

  async function copyOut(copy: CopyRecord) {
    const written = await withFile(files, copy.fileId, file => folders.write(copy, file.read()));
    if (written === null) throw new Error('There is no such file.');
  }

  return Object.freeze({
    /**
     * Brings back what was changed and takes away what nobody needs. Answers how soon a copy that
     * is changing now should be looked at again, or null.
     */
    async compare() {
      await guardedAsync(console.error, 'outside: what lies beside', adoptStrangers);
      const waits: number[] = [];
      for (const copy of await records.all()) {
        const wait = await guardedAsync(console.error, 'outside: a comparison', () =>
          compareOne(copy),
        );
        if (wait) waits.push(wait);
      }
      return waits.length > 0 ? Math.min(...waits) : null;
    },

    /** Notes which copies a program shows to have by now; answers whether others still wait for one. */
    async seeTaken() {
      let isOneWaiting = false;
      for (const copy of await records.all()) {
        if (copy.wasHeld || !watched.get(copy.copyId)?.sight) continue;
        if (await isHeld(copy)) await note(copy, { wasHeld: true });
        else isOneWaiting = true;
      }
      return isOneWaiting;
    },

    /** Lays a copy of the file open, unless one lies there that has nothing older. */
    async layOpen(fileId: string) {
      const base = await digestOfFile(files, fileId);
      const name = (await keptFiles.all()).find(({ id }) => id === fileId)?.name;
      if (base === null || name === undefined) throw new Error('There is no such file.');
      for (const copy of await records.all()) {
        if (copy.fileId !== fileId || copy.base !== base) continue;
        const { sight, hasFailed } = await look(copy);
        if (!sight || (hasFailed && (await folders.isTorn(copy)))) continue;
        // It waits anew for a program to take it, however free it was.
        await change(copy, { uptime: uptime(), wasHeld: false });
        watched.delete(copy.copyId);
        await look(copy);
        await makeRoom(copy);
        return { copy, isNew: false };
      }
      // Known before it lies there: a copy that nobody knows would come back as another file.
      const place = { folder: randomName(8), name: copyName(name) };
      const copy = await addRecord({ ...place, fileId, base, wasHeld: false });
      try {
        await copyOut(copy);
        await look(copy);
        await makeRoom(copy);
        return { copy, isNew: true };
      } catch (error) {
        await drop(copy);
        throw error;
      }
    },

    /** No program took the new copy, and none will. */
    async takeBack(copy: CopyRecord) {
      const seen = await look(copy);
      if (seen.sight) await keep(copy, seen, seen.sight);
      if (seen.sight === null || (await folders.remove(copy, seen.sight))) await drop(copy);
    },

    /** The person says that no program has the copy open any more. */
    released({ copyId }: CopyRecord) {
      const seen = watched.get(copyId);
      if (seen) seen.isReleased = true;
    },
    /** The computer saw a program let go of the copy. */
    letGo: (copy: Pick<CopyRecord, 'copyId'>) => note(copy, { wasHeld: true }),

    /** The workspace's file was removed. */
    async forget(fileId: string) {
      for (const copy of await records.all()) {
        if (copy.fileId !== fileId) continue;
        const { sight } = await look(copy);
        // What was changed since is not what the person removed.
        const isSame = !sight || (await digestOf(folders.read(copy, sight))) === copy.base;
        if (!isSame || (sight && !(await folders.remove(copy, sight)))) continue;
        // An editor that saves it once more brings it back, whatever it holds.
        await note(copy, { base: null, coming: null });
        await look(copy);
      }
    },

    /** With whether what each holds could not be brought back yet. */
    async all() {
      const open: (CopyRecord & Pick<Watched, 'hasFailed'>)[] = [];
      for (const copy of await records.all()) {
        const { sight, hasFailed } = await look(copy);
        if (sight) open.push({ ...copy, hasFailed });
      }
      return open;
    },
  });
}

export const askedOf = (copy: CopyRecord) => ({
  copyId: copy.copyId,
  relativePath: pathOf(copy),
});

const pathOf = ({ folder, name }: Pick<CopyRecord, 'folder' | 'name'>) => `${folder}/${name}`;

/** The file's own name wherever other programs can take it. */
function copyName(name: string): string {
  const { filename } = sanitizeIpcFilename(documentName(name));
  const [extension = ''] = /\.[^.]*$/.exec(name) ?? [];
  return isWorkingCopyFileName(filename) ? filename : `Document${extension.toLowerCase()}`;
}
