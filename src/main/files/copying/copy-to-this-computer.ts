/*
 * Runs each copy from the page's call to its answer, and later shows or opens what was copied.
 * copy checks the request and registers a Run, copyFor asks for the place and hands the items to
 * copyItems, and finish remembers the location that reveal and open look up. A stop reaches a copy
 * through its Run: the reason is noted, the signal aborted, and endOf turns whatever fails then
 * into the code for the page.
 */
import type { Page } from '../../../platform/pages.ts';
import { refused } from '../../../shared/coded-error.ts';
import {
  COPY_TO_THIS_COMPUTER_LIMITS,
  type CopyToThisComputerFailure,
  type CopyToThisComputerInput,
  type CopyToThisComputerResult,
  isOpenableCopy,
  readCopyToThisComputerInput,
} from '../../../shared/contracts/copy-to-this-computer.ts';
import { KELVORA_LOCAL } from '../../../shared/contracts/page-bridge/local-shell-bridge.ts';
import { safely } from '../../../shared/guarded.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import { onDocumentReplaced } from '../../utils/document-end.ts';
import { tellPage } from '../../utils/tell-page.ts';
import { errnoOf } from '../placing/disk-failures.ts';
import { type ChosenPlace, choosePlace } from './choose-place.ts';
import { copiedLocations } from './copied-locations.ts';
import { CopyEnded } from './copy-ended.ts';
import { type CopyCounts, type CopyItemsPorts, copyItems } from './copy-items.ts';

interface CopyPorts extends Omit<CopyItemsPorts, 'platform' | 'markFromInternet'> {
  readonly desktop: PageDesktop;
  /** A number for each unlock; null while locked. */
  readonly unlockedEpoch: () => number | null;
}

/** The copy of one page. */
interface Run {
  readonly page: Page;
  readonly epoch: number;
  readonly stopper: AbortController;
  /** The first one stays. */
  stopReason: 'cancelled' | 'locked' | null;
}

/**
 * Copies files of the workspace to where the person chooses, one copy at a time for each page. What
 * stands at a name is never replaced, and a copy that ends early leaves only whole files.
 */
export function createCopyToThisComputer(ports: CopyPorts) {
  const { desktop, disk, unlockedEpoch, log } = ports;
  const { outside } = desktop;
  const { platform } = desktop.application;
  const itemPorts: CopyItemsPorts = {
    ...ports,
    platform,
    markFromInternet: desktop.markAsDownload,
  };
  const locations = copiedLocations({ platform, disk });
  const runs = new Map<number, Run>();
  const watched = new WeakSet<Page>();
  let partsFolder: string | null = null;

  function stop(run: Run | undefined, reason: 'cancelled' | 'locked') {
    if (!run) return;
    // The reason is noted before the abort, whose listeners run at once, so that it is there for
    // whatever fails because of it.
    run.stopReason ??= reason;
    run.stopper.abort();
  }

  /** Another document in the window has no business with what this one began. */
  function watch(page: Page) {
    // watch is called for each copy; without this check a page would gain another listener every
    // time.
    if (watched.has(page)) return;
    watched.add(page);
    onDocumentReplaced(page, () => {
      stop(runs.get(page.id), 'cancelled');
      locations.forgetPage(page.id);
    });
  }

  /** Whatever failed once a copy was stopped failed because of that. */
  function endOf(error: unknown, { epoch, stopReason }: Run, saved: number): CopyEnded {
    // A lock outranks a cancel. The epoch is compared as well, which also catches a lock that was
    // followed by an unlock: a copy begun in epoch 4 ends as locked once the number is 5.
    if (stopReason === 'locked' || unlockedEpoch() !== epoch) {
      return new CopyEnded('locked', 'the workspace locked');
    }
    if (stopReason === 'cancelled') {
      // Files placed before the stop remain, so the page is told whether there are any: with saved
      // at 2 the code is 'cancelled_partway', with 0 it is 'cancelled'.
      return new CopyEnded(saved > 0 ? 'cancelled_partway' : 'cancelled', 'the copy was stopped');
    }
    return error instanceof CopyEnded
      ? error
      : new CopyEnded('write_failed', `unexpected (${errnoOf(error)})`);
  }

  function refuse(code: CopyToThisComputerFailure): CopyToThisComputerResult {
    log(`local-files copy ended: ${code} (before the first file)`);
    return refused(code);
  }

  async function copyFor(run: Run, input: CopyToThisComputerInput) {
    const { page, epoch, stopper } = run;
    const { signal: stopped } = stopper;
    const goOn = () => {
      // This throws the signal's own abort error, not a CopyEnded; endOf finds the right code by
      // the run's stop reason.
      stopped.throwIfAborted();
      if (unlockedEpoch() !== epoch) throw new CopyEnded('locked', 'the workspace locked');
    };

    let place: ChosenPlace;
    try {
      const window = desktop.windows.ofPage(page);
      place = await choosePlace({ ...ports, partsFolder }, window, input, stopped);
      // A batch of the full size may be followed by another part, so its folder is kept for the
      // next dialog to open in. A smaller one clears it, and the next dialog starts in the default
      // folder.
      partsFolder =
        input.items.length === COPY_TO_THIS_COMPUTER_LIMITS.itemsMax ? place.root : null;
      goOn();
    } catch (error) {
      return refuse(endOf(error, run, 0).code);
    }

    const { items } = input;
    const counts: CopyCounts = {
      saved: 0,
      skipped: 0,
      blocked: 0,
      refused: 0,
      done: 0,
      last: null,
    };
    // Progress is only a courtesy to the page: an error in telling it must not end the copy.
    const tell = (progress: object) =>
      safely(() => tellPage(page, KELVORA_LOCAL.files.onCopyProgress, progress), undefined);
    try {
      await copyItems(itemPorts, { ...place, items, stopped, goOn, tell }, counts);
    } catch (error) {
      const { saved, done } = counts;
      const { code, message } = endOf(error, run, saved);
      log(`local-files copy ended: ${code} (${message}; saved=${saved}, done=${done})`);
      // The counts go along with the failure, since they also cover the files that were placed
      // before it.
      return { ...refused(code), saved, done };
    }
    return finish(run, place, counts, items.length);
  }

  async function finish(run: Run, { root, name }: ChosenPlace, counts: CopyCounts, total: number) {
    const { saved, skipped, blocked, refused, last } = counts;
    // For a single file this is the path that placeCopy answered, not one put together again from
    // root and name. If nothing was placed, the page still gets the root, but it is not remembered
    // and so cannot be revealed.
    const location = name !== null && last !== null ? last : root;
    const path = saved > 0 ? await disk.realpath(location).catch(() => null) : null;
    // A lock or a new document may come while realpath is awaited, and has then already cleared
    // this page's places. Remembering one now would bring it back.
    if (path !== null && run.stopReason === null) {
      locations.remember(run.page.id, location, { kind: name === null ? 'folder' : 'file', path });
    }
    if (blocked > 0) log(`local-files copy: blocked=${blocked}`);
    if (refused > 0) log(`local-files copy: refused=${refused}`);
    const others = `skipped=${skipped}, blocked=${blocked}, refused=${refused}`;
    log(`local-files copy ended: saved (saved=${saved} of ${total}, ${others})`);
    return {
      ok: true,
      saved,
      skipped,
      blocked,
      ...(refused > 0 && { refused }),
      location,
    } as const;
  }

  return Object.freeze({
    async copy(page: Page, raw: unknown): Promise<CopyToThisComputerResult> {
      const input = readCopyToThisComputerInput(raw);
      if (input === null) return refuse('invalid_input');
      if (runs.has(page.id)) return refuse('busy');
      const epoch = unlockedEpoch();
      if (epoch === null) return refuse('locked');
      const run: Run = { page, epoch, stopper: new AbortController(), stopReason: null };
      // Nothing is awaited between the check for a running copy and this line, so two calls from
      // one page cannot both pass. The entry is removed on every way out; otherwise the page would
      // stay busy.
      runs.set(page.id, run);
      watch(page);
      try {
        return await copyFor(run, input);
      } finally {
        runs.delete(page.id);
      }
    },

    cancel: (pageId: number) => stop(runs.get(pageId), 'cancelled'),

    /** Shows what this page copied, and nothing else of the computer. */
    async reveal(pageId: number, candidate: unknown): Promise<void> {
      const found = await locations.find(pageId, candidate);
      if (found === null) {
        log('local-files reveal refused: not a location this window received');
      } else if (found.kind === 'file') await outside.showInFolder(found.path);
      else await outside.openFile(found.path);
    },

    async open(pageId: number, candidate: unknown): Promise<{ readonly ok: boolean }> {
      const found = await locations.find(pageId, candidate);
      // Folders are refused here, though reveal opens them. The kind is judged by the remembered
      // real path, not by the text that the page sent.
      if (found?.kind !== 'file' || !isOpenableCopy(found.path)) {
        log('local-files open refused: not a copied file of an openable kind');
        return { ok: false };
      }
      // A rejection becomes null, so that the page gets a plain false instead of an error.
      return { ok: (await outside.openFile(found.path).catch(() => null)) === '' };
    },

    /** The workspace locks: nothing copied before can be shown or opened from it any more. */
    stopEveryCopy() {
      // The runs stay in the map until their own copy has wound up and removed them, so a page can
      // still be busy for a moment after this.
      for (const run of runs.values()) stop(run, 'locked');
      locations.forgetAll();
      partsFolder = null;
    },
  });
}
