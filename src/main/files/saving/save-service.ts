/*
 * Carries out saves for pages, one at a time for each page. `handle` picks the step by `op`: a
 * save begins with the dialog and a temporary file, takes slices in order, and is then flushed and
 * placed under its chosen name. The steps share one `Caller` per page id, whose `active` holds the
 * running save and whose `generation` tells code that has been waiting whether the page changed
 * meanwhile. Timers, page changes and bad requests all end a save through `abandon`, which also
 * has the temporary file removed.
 */
import { randomUUID } from 'node:crypto';
import type { FileHandle } from 'node:fs/promises';
import type { Page } from '../../../platform/pages.ts';
import type { Window } from '../../../platform/windows.ts';
import { isUnsupported } from '../../../shared/atomic-file.ts';
import { writeAll } from '../../../shared/block-writer.ts';
import { type Outcome, refused } from '../../../shared/coded-error.ts';
import type { SaveToComputerFailure } from '../../../shared/contracts/save-to-computer.ts';
import type { Log } from '../../../shared/guarded.ts';
import { releaseBuffer } from '../../../shared/release-buffer.ts';
import { type Fields, hasExactly, isPlainRecord } from '../../../shared/strict-read.ts';
import { type Clock, within } from '../../../shared/timers.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import { onDocumentReplaced } from '../../utils/document-end.ts';
import { pathRules } from '../../utils/path-rules.ts';
import { checkTarget, type PlacementRefusal, unsaved } from '../placing/check-target.ts';
import { computerDisk, type Disk } from '../placing/disk.ts';
import { createFailureCode, errnoOf, writeFailureCode } from '../placing/disk-failures.ts';
import { type FinishedFile, filePlacing } from '../placing/place-file.ts';
import { tempRemovals } from '../placing/temp-removals.ts';
import { createTemporaryFile } from '../placing/temporary-files.ts';
import type { TempsJournal } from '../placing/temps-journal.ts';
import { askWhere } from './ask-where.ts';
import { validateChosenPath } from './file-names.ts';
import { readBegin, readSlice, type WantedSave } from './save-requests.ts';
import {
  findSavedPath,
  pathToOpen,
  pathToReveal,
  type SavedPath,
  type SavedPathPorts,
  savedPathOf,
  withNewest,
} from './saved-paths.ts';

interface SaveServicePorts {
  readonly desktop: Pick<PageDesktop, 'application' | 'dialogs' | 'windows'>;
  readonly journal: TempsJournal;
  readonly warn: Log;
  readonly disk?: Disk | undefined;
  readonly clock: Clock;
}

/**
 * `begin` answers with the token and `commit` with the path; an accepted slice carries neither. A
 * refusal gives the page only its code, while the reason goes to the log.
 */
type Answer = Outcome<{ readonly token?: string; readonly path?: string }, SaveToComputerFailure>;

/** A page that has saved something, or wants to. */
interface Caller {
  readonly page: Page;
  /** Rises whenever what the page was may not be what it is. */
  generation: number;
  /** One at a time; the word stands from the first question to the open file. */
  active: Save | 'dialog' | null;
  /**
   * The newest is last. `changed` empties the list, so a new document cannot show or open what an
   * earlier one saved.
   */
  saved: readonly SavedPath[];
}

interface Save extends FinishedFile {
  readonly token: string;
  readonly caller: Caller;
  /**
   * The caller's number from before the dialog opened. `remember` compares it, so that a path is
   * not credited to a later document.
   */
  readonly generation: number;
  readonly size: number;
  /** What a file that replaces another takes over from it. */
  readonly mode: number | null;
  readonly file: FileHandle;
  /**
   * Aborted by `end`. Its signal, kept as `ended`, releases a wait in `whileWanted` and marks the
   * save as over.
   */
  readonly ender: AbortController;
  /**
   * Bytes written so far, and so the one offset that the next slice may have.
   */
  received: number;
  /** The disk is at work for it. */
  busy: boolean;
  stopTimer: () => void;
}

/**
 * Started anew before and after each write, so it bounds a single pause or a single write and not
 * the whole transfer.
 */
const SAVE_TO_COMPUTER_IDLE_TIMEOUT_MS = 60_000;
/**
 * Covers the flush, the mode and the close in `finish`; `commit` stops the timer before the file
 * is placed.
 */
const SAVE_TO_COMPUTER_FINISH_TIMEOUT_MS = 10 * 60_000;
const UNKNOWN_SAVE = unsaved('the save is unknown to this window');
const OVERLAP = unsaved('two operations of one save overlapped');
const ENDED = unsaved('the save ended meanwhile');

/**
 * Brings one document of a page to where the person chooses. It arrives in slices under a temporary
 * name and gets its own only when it is whole, so that the chosen name holds all of it or what it
 * held before. Whatever ends a save before that takes its temporary file away.
 */
export function createSaveToComputerService(ports: SaveServicePorts) {
  const { desktop, journal, warn, disk = computerDisk, clock } = ports;
  const { platform } = desktop.application;
  const { rm, flushFolder } = disk;
  const removals = tempRemovals({ platform, journal, warn, clock, rm, flushFolder });
  const placing = filePlacing({ platform, disk, clock, removals, warn });
  const callers = new Map<number, Caller>();

  const steps: Readonly<Record<string, (page: Page, request: Fields) => Promise<Answer>>> = {
    begin,
    chunk,
    commit,
    // Works during a write too, because `abandon` does not look at `busy`. The answer is the same
    // for an unknown token, which changes nothing.
    async abort(page, { token }) {
      const save = saveOf(page, token);
      if (save) abandon(save, 'the page ended the save');
      return refused('write_failed');
    },
  };

  function refuse({ code, reason }: PlacementRefusal): Answer {
    warn(`refused (${code}): ${reason}`);
    return refused(code);
  }

  async function begin(page: Page, request: Fields): Promise<Answer> {
    const wanted = readBegin(request);
    if (!wanted.ok) return refuse(wanted);
    // An open dialog counts as active as well, so a page cannot stack one dialog on another.
    if (callers.get(page.id)?.active) {
      const reason = 'a save to this computer is already in progress for this window';
      return refuse(unsaved(reason, 'busy'));
    }
    const window = page.isDestroyed() ? null : desktop.windows.ofPage(page);
    if (window === null) return refuse(unsaved('the window is gone'));
    const caller = callers.get(page.id) ?? watch(page);
    // Must be set before the first wait, or a second `begin` could slip in while the dialog is
    // open.
    caller.active = 'dialog';
    try {
      const save = await open(caller, wanted, window);
      if (save === null) return refused('cancelled');
      if ('reason' in save) return refuse(save);
      return { ok: true, token: save.token };
    } finally {
      // Clears only the placeholder. After a success `open` has put the save itself here, and it
      // has to stay for the slices to find it.
      if (caller.active === 'dialog') caller.active = null;
    }
  }

  /** Null: the person chose no place. */
  async function open(
    caller: Caller,
    wanted: WantedSave,
    window: Window,
  ): Promise<Save | PlacementRefusal | null> {
    // Read before the first wait. A page that loads another document is still alive, so only this
    // number shows that it is no longer the one that asked.
    const { generation } = caller;
    const chosen = await askWhere(wanted, window, { desktop, disk });
    if (!chosen.ok) return chosen;
    const { path: target } = chosen;
    if (target === '') return null;
    if (isChanged(caller, generation)) {
      return unsaved('the window changed while the Save dialog was open');
    }
    // The person can enter another name in the dialog, so the extension accepted in the request
    // has to be checked again on the chosen path.
    const misnamed = validateChosenPath(target, wanted.extension, platform);
    if (misnamed !== null) return misnamed;
    const folder = pathRules(platform).dirname(target);
    const found = await checkTarget(folder, target, disk, platform);
    if (!found.ok) return found;

    // A failure becomes a refusal here, where `createFailureCode` can still give it a fitting
    // code; in `handle` it would only count as unexpected.
    const made = await createTemporaryFile(folder, { platform, disk, journal }).catch(
      (error: unknown) => {
        const reason = `the temporary file could not be created (${errnoOf(error)})`;
        return unsaved(reason, createFailureCode(error));
      },
    );
    if ('reason' in made) return made;
    const { path: temporary, file } = made;
    // `changed` cannot clean up yet, because `active` is still the placeholder and not a save. The
    // open file and its name are therefore dealt with on the spot.
    if (isChanged(caller, generation)) {
      await file.close().catch(() => {});
      await removals.remove(temporary);
      return unsaved('the window changed before the save could start');
    }
    const ender = new AbortController();
    const save: Save = {
      ...{ token: randomUUID(), caller, generation, size: wanted.size, file, ender },
      ...{ temporary, folder, target, targetWasAbsent: found.absent, mode: found.mode },
      ended: ender.signal,
      received: 0,
      busy: false,
      // Does nothing until `arm` replaces it; it has to be callable because `arm` stops the
      // previous timer first.
      stopTimer: () => {},
    };
    // In the same step as the last look at the window: whatever changes it next ends the save.
    caller.active = save;
    arm(save, SAVE_TO_COMPUTER_IDLE_TIMEOUT_MS);
    return save;
  }

  async function chunk(page: Page, request: Fields): Promise<Answer> {
    const save = saveOf(page, request.token);
    if (save === null) return refuse(UNKNOWN_SAVE);
    // A second operation during a write ends the whole save, since the offset it would build on is
    // not settled yet.
    if (save.busy) return giveUp(save, OVERLAP);
    const slice = readSlice(request, save);
    if (!slice.ok) return giveUp(save, slice);
    const bytes = new Uint8Array(slice.bytes);
    // Taken before the write, because the buffer is released after it and the count is still
    // needed for `received`.
    const { length } = bytes;
    save.busy = true;
    arm(save, SAVE_TO_COMPUTER_IDLE_TIMEOUT_MS);
    // Its memory goes as soon as the disk has done with it.
    const written = writeAll(save.file, bytes, save.received).finally(() =>
      releaseBuffer(slice.bytes),
    );
    const failed = await whileWanted(save, written, 'a slice could not be written');
    save.busy = false;
    if (failed) return giveUp(save, failed);
    // Advanced only after a successful write: 4 bytes written at offset 8 make it 12, which the
    // next slice must then name.
    save.received += length;
    arm(save, SAVE_TO_COMPUTER_IDLE_TIMEOUT_MS);
    return { ok: true };
  }

  async function commit(page: Page, request: Fields): Promise<Answer> {
    const save = saveOf(page, request.token);
    if (save === null) return refuse(UNKNOWN_SAVE);
    if (save.busy) return giveUp(save, OVERLAP);
    if (!hasExactly(request, ['op', 'token'])) {
      return giveUp(save, unsaved('the commit carries an unknown key'));
    }
    if (save.received !== save.size) return giveUp(save, unsaved('the file is incomplete'));
    // Stays true for the rest of the save, so a slice or a second commit that comes while the file
    // is finished or placed is an overlap and ends the save.
    save.busy = true;
    arm(save, SAVE_TO_COMPUTER_FINISH_TIMEOUT_MS);
    const unfinished = await whileWanted(save, finish(save), 'the file could not be finished');
    if (unfinished) return giveUp(save, unfinished);
    // From here on the file gets its name or does not: no limit may cut that short.
    save.stopTimer();
    const unplaced = await placing.place(save);
    if (unplaced) return giveUp(save, unplaced);
    // `end` and not `abandon`: the file is closed and has its name, so nothing is left to remove.
    // The page may begin another save while `remember` still asks the disk.
    end(save);
    await remember(save);
    return { ok: true, path: save.target };
  }

  // The flush comes before the placing, so that the chosen name is not given to content the system
  // still holds only in memory. The mode is set through the open handle and so must precede the
  // close. With a `mode` of null the file keeps the one it was created with.
  async function finish({ file, mode }: Save): Promise<void> {
    await file.sync();
    if (mode !== null) {
      await file.chmod(mode).catch((error: unknown) => {
        // Some disks know no such bits.
        if (!isUnsupported(error)) throw error;
      });
    }
    await file.close();
  }

  /** A disk that stands still holds no page: what it does after the save has ended is of no interest. */
  async function whileWanted(
    save: Save,
    work: Promise<void>,
    failure: string,
  ): Promise<PlacementRefusal | null> {
    // The wait has no time limit of its own; the timer from `arm` cuts it short by aborting
    // `ended`. A disk error counts only while the save still stands, since after that it may
    // merely come from the file having been closed.
    try {
      await within(work, Number.POSITIVE_INFINITY, { clock, signal: save.ended });
    } catch (error) {
      if (!save.ended.aborted) {
        return unsaved(`${failure} (${errnoOf(error)})`, writeFailureCode(error));
      }
    }
    // Asked after success as well, because the save may have ended while the work was completing.
    return save.ended.aborted ? ENDED : null;
  }

  // Looking up the real path takes time after the save is over, so the generation is compared once
  // more before the path is kept.
  async function remember({ target, caller, generation }: Save): Promise<void> {
    const saved = await savedPathOf(target, { platform, disk });
    if (saved && !isChanged(caller, generation)) caller.saved = withNewest(caller.saved, saved);
  }

  // Null for a token that is not the running save's, and while the dialog is open. Without a save,
  // `active?.token` is undefined and equals a missing token, but what is returned then is
  // `active`, which is null.
  function saveOf(page: Page, token: unknown): Save | null {
    const active = callers.get(page.id)?.active ?? null;
    return active !== 'dialog' && active?.token === token ? active : null;
  }

  // Stops the old timer first, so a save has at most one. The reason is chosen when the timer
  // fires, by what `busy` says at that moment.
  function arm(save: Save, ms: number) {
    save.stopTimer();
    save.stopTimer = clock.after(ms, () =>
      abandon(
        save,
        save.busy ? 'the disk stopped making progress' : 'the page stopped sending the file',
      ),
    );
  }

  // Can run again for a save that was abandoned while it was being placed. By then the caller may
  // hold a newer save or an open dialog, which is why `active` is compared before it is cleared.
  function end(save: Save) {
    save.stopTimer();
    if (save.caller.active === save) save.caller.active = null;
    save.ender.abort();
  }

  // The first cause wins: a timer, a page change and a failed write may all report the same save,
  // and only one of them is logged. Neither the close nor the removal is waited for, so a slow
  // disk does not delay the answer.
  function abandon(save: Save, reason: string) {
    if (save.ended.aborted) return;
    end(save);
    warn(`save abandoned: ${reason}`);
    save.file.close().catch(() => {});
    void removals.remove(save.temporary);
  }

  // Answers with the given code even if the save had already ended; nothing more is logged then.
  function giveUp(save: Save, { code, reason }: PlacementRefusal): Answer {
    abandon(save, reason);
    return refused(code);
  }

  function watch(page: Page): Caller {
    const caller: Caller = { page, generation: 0, active: null, saved: [] };
    callers.set(page.id, caller);
    // A destroyed page leaves the map, yet its caller still goes through `changed`, because `open`
    // or `remember` may be waiting with a direct hold on it.
    onDocumentReplaced(page, reason => {
      if (page.isDestroyed()) callers.delete(page.id);
      changed(caller, reason);
    });
    return caller;
  }

  function isChanged({ page, generation }: Caller, before: number): boolean {
    return page.isDestroyed() || generation !== before;
  }

  // An open dialog is not closed from here. The raised number makes `open` refuse once the dialog
  // returns.
  function changed(caller: Caller, reason: string) {
    caller.generation += 1;
    caller.saved = [];
    if (caller.active !== null && caller.active !== 'dialog') abandon(caller.active, reason);
  }

  // An unknown page or path gives null. For a known one `place` asks the disk anew, since the file
  // may have been moved since it was saved.
  async function find(
    pageId: number,
    candidate: unknown,
    place: (entry: SavedPath, ports: SavedPathPorts) => Promise<string | null>,
  ): Promise<string | null> {
    const entry = findSavedPath(callers.get(pageId)?.saved ?? [], candidate, platform);
    return entry && place(entry, { platform, disk });
  }

  return Object.freeze({
    /** Never rejects. */
    async handle(page: Page, request: unknown): Promise<Answer> {
      if (!isPlainRecord(request)) return refuse(unsaved('the request is not a plain object'));
      const { op } = request;
      // Only own keys count, so an `op` such as `toString` does not reach an inherited function.
      const step = typeof op === 'string' && Object.hasOwn(steps, op) ? steps[op] : undefined;
      if (!step) return refuse(unsaved('the operation is unknown'));
      try {
        // The `await` matters: without it a rejected step would pass the `catch` and reach the
        // caller.
        return await step(page, request);
      } catch (error) {
        return refuse(unsaved(`unexpected failure (${errnoOf(error)})`));
      }
    },
    /** What may be shown in its folder for a page that names this path; null: nothing. */
    savedPathForReveal: (pageId: number, path: unknown) => find(pageId, path, pathToReveal),
    /** What may be opened. */
    savedPathForOpen: (pageId: number, path: unknown) => find(pageId, path, pathToOpen),
    /** At a lock: no save goes on, and nothing saved before can be shown or opened after it. */
    forgetSavedPaths() {
      for (const caller of callers.values()) changed(caller, 'the user changed');
    },
    /** At the end of the run, when nothing is waited for any more. */
    abortAllSync() {
      // Gathered before `end` runs, because `end` clears `active`, and the temporary names are
      // still needed after that.
      const saves = [...callers.values()].flatMap(({ active }) =>
        active === null || active === 'dialog' ? [] : [active],
      );
      saves.forEach(end);
      removals.removeAllNow(saves.map(({ temporary }) => temporary));
    },
  });
}
