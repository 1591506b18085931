/*
 * Starts, pauses and resumes the watches of the known copies, whose `watch` and `memory` fields
 * carry the state between these steps. A running watch passes its notices to `heard`; when it ends
 * by itself, the copy is dropped and the list saved. Pausing swaps the live memory for a fixed
 * one, and resuming looks at the disk again before a new watch goes on from there. Resumes run
 * through one queue, which `settled` also waits on.
 */
import { join } from 'node:path';
import { serialQueue } from '../../../shared/queues.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { CopiesLog } from './copies-log.ts';
import { sameSignature, signatureOf } from './copy-look.ts';
import {
  folderAndName,
  isAbsence,
  type ProvenCopy,
  proveWorkingCopy,
  proveWorkingRoot,
} from './copy-paths.ts';
import { releaseTest } from './copy-release.ts';
import { copyWatch } from './copy-watch.ts';
import { type CopyNotice, copyWatchState, type WatchStart } from './copy-watch-state.ts';
import type { KnownCopies, KnownCopy } from './known-copies.ts';

/**
 * Less than a proven copy, since the place of an emptied copy is worked out without a file being
 * there.
 */
type Place = Pick<ProvenCopy, 'folder' | 'file'>;

/** The known copies, each watched as long as the workspace is open. */
export type CopyWatches = ReturnType<typeof copyWatches>;

interface CopyWatchesPorts {
  readonly root: string;
  readonly platform: NodeJS.Platform;
  readonly clock: Clock;
  readonly copies: KnownCopies;
  readonly isOpen: () => boolean;
  readonly heard: (copy: KnownCopy, notice: CopyNotice) => void;
  readonly log: CopiesLog;
}

export function copyWatches(ports: CopyWatchesPorts) {
  const { root, platform, clock, copies, isOpen, heard, log } = ports;
  const resumes = serialQueue();

  function start(copy: KnownCopy, place: Place, from: WatchStart) {
    const state = copyWatchState({ platform, start: from, now: clock.elapsed() });
    // From here on the memory is read live from the state, until `pause` replaces it with a fixed
    // value.
    copy.memory = state.memory;
    copy.watch = copyWatch({
      folder: place.folder,
      file: place.file,
      state,
      clock,
      tell: notice => heard(copy, notice),
      releaseTest: () => testRelease(copy),
      ended() {
        // Dropped before the count is taken, so that the ended watch is no longer in it.
        copies.drop(copy);
        log({ event: 'watch-ended', count: copies.watched() });
        copies.save();
      },
    });
    copy.watch.start();
    log({ event: 'watching', count: copies.watched() });
  }

  // Proves the path afresh for each test, as the file may have gone since the watch began. An
  // absence answers 'gone', any other failed proof 'failed'.
  async function testRelease({ relativePath }: KnownCopy) {
    const proof = await proveWorkingCopy(root, relativePath);
    if (proof.ok) return releaseTest(proof.copy.file);
    return isAbsence(proof.code) ? 'gone' : 'failed';
  }

  // The default is read before the watch is stopped. A caller that passes a memory of its own
  // overrides what the watch knew.
  function pause(copy: KnownCopy, memory = copy.memory()) {
    copy.watch?.stop();
    copy.watch = null;
    copy.memory = () => memory;
  }

  async function resumeAll() {
    if (!isOpen()) return;
    await copies.restore();
    let count = 0;
    for (const copy of copies.all()) {
      // Closing midway ends the loop without log or save; copies not yet reached stay paused with
      // their memory.
      if (!isOpen()) return;
      if (await resume(copy)) count += 1;
    }
    log({ event: 'resumed', count });
    copies.save();
  }

  /** A lock, a close or an open that comes meanwhile has the last word. */
  async function resume(copy: KnownCopy): Promise<boolean> {
    // Asked before and after the wait in `findPaused`: meanwhile the copy may have been dropped or
    // started by an open, and a second start would replace a watch that still runs.
    const mayResume = () => isOpen() && copies.has(copy) && copy.watch === null;
    if (!mayResume()) return false;
    const found = await findPaused(copy);
    if (!mayResume()) return false;
    if (found) start(copy, found.place, found.from);
    else copies.drop(copy);
    return found !== null;
  }

  async function findPaused({ relativePath, memory }: KnownCopy) {
    const kept = memory();
    const proof = await proveWorkingCopy(root, relativePath);
    // An unproven copy is given up, except one that was known as emptied and is still missing: its
    // watch goes on at the same place, with the last reported signature as baseline.
    if (!proof.ok) {
      const place =
        kept.emptied && proof.code === 'copy-missing' ? await emptied(relativePath) : null;
      return place && { place, from: { ...kept, baseline: kept.reported } };
    }
    const baseline = await signatureOf(proof.copy.file);
    if (!baseline) return null;
    // What was saved meanwhile, the backend program finds by itself: it compares all copies then.
    const isUnchanged = !kept.emptied && sameSignature(kept.reported, baseline);
    // A kept `mayRelease` of true survives only an unchanged file; if the signature differs from
    // the reported one, the new watch starts with false.
    return { place: proof.copy, from: { baseline, mayRelease: isUnchanged && kept.mayRelease } };
  }

  async function emptied(relativePath: string): Promise<Place | null> {
    const top = await proveWorkingRoot(root);
    if (!top.ok) return null;
    const [folderName, name] = folderAndName(relativePath);
    const folder = join(top.root, folderName);
    return { folder, file: join(folder, name) };
  }

  function forgetEmptied() {
    const emptied = copies.all().filter(copy => copy.watch === null && copy.memory().emptied);
    for (const copy of emptied) copies.drop(copy);
    if (emptied.length > 0) copies.save();
  }

  return Object.freeze({
    start,
    /** Goes on later from what the watch knows, or from what is given. */
    pause,
    pauseAll(reason: 'lock' | 'cover') {
      const watched = copies.all().filter(({ watch }) => watch !== null);
      for (const copy of watched) pause(copy);
      if (reason === 'lock') forgetEmptied();
      // Counts after the forgetting: of three watched copies with one emptied, a lock logs 2 and a
      // cover logs 3.
      const count = watched.filter(copies.has).length;
      log({ event: 'paused', count, code: reason === 'cover' ? 'covered' : undefined });
      copies.save();
    },
    forgetEmptied,
    /** Watches all again that still stand where they stood. */
    resumeAll() {
      // Inside this method the name means the function above, not the method itself.
      void resumes.run(resumeAll).catch(() => {});
    },
    /** Once what is being resumed has ended. */
    settled: () => resumes.run(() => {}),
  });
}
