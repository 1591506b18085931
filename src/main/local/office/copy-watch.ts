import { safely } from '../../../shared/guarded.ts';
import { type Clock, systemClock } from '../../../shared/timers.ts';
import { type CopyFiles, copyFiles, takeLook } from './copy-look.ts';
import type { ReleaseTestResult } from './copy-release.ts';
import {
  type CopyNotice,
  type CopyWatchState,
  type WatchStep,
  WORKING_COPY_TIMING,
  type WorkingCopyTiming,
} from './copy-watch-state.ts';

/** Looks at one working copy again and again and tells what its state makes of it. */
export type CopyWatch = ReturnType<typeof copyWatch>;

interface CopyWatchOptions {
  readonly folder: string;
  readonly file: string;
  readonly state: CopyWatchState;
  readonly files?: CopyFiles;
  readonly timing?: WorkingCopyTiming;
  /** The state's times are those that have elapsed: the person may set the clock. */
  readonly clock?: Clock;
  readonly tell: (notice: CopyNotice) => void;
  readonly releaseTest: () => Promise<ReleaseTestResult>;
  /** The state found an end; a stop is none. */
  readonly ended: () => void;
}

/** What the system can no longer watch, it may be able to watch later. */
const WATCHER_REOPEN_MS = 30_000;

export function copyWatch({
  folder,
  file,
  state,
  files = copyFiles,
  timing = WORKING_COPY_TIMING,
  clock = systemClock,
  tell,
  releaseTest,
  ended,
}: CopyWatchOptions) {
  let watcher: { close(): void } | null = null;
  let watcherTriedAt = Number.NEGATIVE_INFINITY;
  let next: { readonly at: number; readonly cancel: () => void } | null = null;
  let looking = false;
  let again = false;
  let stopped = false;

  function openWatcher() {
    if (watcher || stopped) return;
    watcherTriedAt = clock.elapsed();
    watcher = safely(() => files.watch(folder, heard, closeWatcher), null);
  }
  function closeWatcher() {
    const closing = watcher;
    watcher = null;
    safely(() => closing?.close(), undefined);
  }
  function heard() {
    if (stopped) return;
    state.activity(clock.elapsed());
    lookIn(timing.eventSettleMs);
  }

  /** A look that is due sooner stays: else a folder that never rests would never be looked at. */
  function lookIn(ms: number) {
    const at = clock.elapsed() + ms;
    if (stopped || (next && next.at <= at)) return;
    next?.cancel();
    next = { at, cancel: clock.after(ms, lookNow) };
  }

  async function lookNow() {
    next = null;
    again = looking;
    if (looking) return;
    looking = true;
    try {
      do {
        again = false;
        await pass();
      } while (again && !stopped);
    } catch {
      // The next look may find out more.
    } finally {
      looking = false;
    }
    lookIn(timing.pollMs);
  }

  async function pass() {
    const look = await takeLook(folder, file, files);
    if (stopped) return;
    if (look.folder === 'missing') closeWatcher();
    else if (clock.elapsed() - watcherTriedAt >= WATCHER_REOPEN_MS) openWatcher();
    const step = state.look(look, clock.elapsed());
    deliver(step);
    if (step.ended || !step.releaseTest || stopped) return;
    const result = await releaseTest().catch(() => 'failed' as const);
    if (!stopped) deliver(state.releaseTested(result, clock.elapsed()));
  }

  function deliver(step: WatchStep) {
    for (const notice of step.tell) {
      if (!stopped) safely(() => tell(notice), undefined);
    }
    if (!step.ended || stopped) return;
    stop();
    ended();
  }

  function stop() {
    stopped = true;
    closeWatcher();
    next?.cancel();
    next = null;
  }

  return Object.freeze({
    start() {
      openWatcher();
      lookIn(0);
    },
    /** For good; what is under way is told to nobody. */
    stop,
  });
}
