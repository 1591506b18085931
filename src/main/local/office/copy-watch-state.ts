import { isHolderLockName, isSaveInProgressName } from '../../../shared/open-copies.ts';
import { type CopySignature, type Look, sameLook, sameSignature } from './copy-look.ts';
import type { ReleaseTestResult } from './copy-release.ts';

export type CopyNotice = 'saved' | 'released' | 'gone';

export const WORKING_COPY_TIMING = Object.freeze({
  /** From one look to the next. */
  pollMs: 2_000,
  /** A changed copy stands still so long before it counts as saved. */
  saveStillMs: 3_000,
  /** The folder is still so long before the editor is asked whether it let go. */
  releaseStillMs: 60_000,
  releaseRetestMs: 60_000,
  /** A copy is away so long, with nothing else going on, before it counts as gone. */
  goneStillMs: 10_000,
  /** An editor's save comes as several events. */
  eventSettleMs: 250,
});
export type WorkingCopyTiming = Readonly<Record<keyof typeof WORKING_COPY_TIMING, number>>;

/** What a watch knows, to go on from after a pause. */
export interface WatchMemory {
  /** The state of the copy that was told last, or from which the watch began. */
  readonly reported: CopySignature | null;
  /** A save was told, so that the end of the editing is worth telling. */
  readonly mayRelease: boolean;
  /** The copy left its folder after it was released: only a new save there says something. */
  readonly emptied: boolean;
}

export interface WatchStart {
  readonly baseline: CopySignature | null;
  readonly mayRelease: boolean;
  readonly emptied?: boolean;
}

export interface WatchStep {
  readonly tell: readonly CopyNotice[];
  /** The editor is to be asked now whether it let the copy go. */
  readonly releaseTest: boolean;
  readonly ended: boolean;
}

/** Decides what looks at a copy's folder mean; it touches nothing and knows no time of its own. */
export type CopyWatchState = ReturnType<typeof copyWatchState>;

interface CopyWatchStateOptions {
  readonly platform: NodeJS.Platform;
  readonly timing?: WorkingCopyTiming;
  readonly start: WatchStart;
  readonly now: number;
}

const QUIET = step({});
const ENDED = step({ ended: true });

export function copyWatchState({
  platform,
  timing = WORKING_COPY_TIMING,
  start,
  now: startedAt,
}: CopyWatchStateOptions) {
  let { baseline: reported, mayRelease } = start;
  let emptied = start.emptied === true;
  let pending: { readonly signature: CopySignature; readonly since: number } | null = null;
  let previous: Look | null = null;
  let lastChangeAt = startedAt;
  let absentSince: number | null = null;
  let releaseTold = false;
  let releaseTestAt: number | null = null;
  let ended = false;

  function absent({ folder, names, overfull }: Look, now: number): WatchStep {
    pending = null;
    if (releaseTold || emptied) {
      ended = folder === 'missing';
      emptied = true;
      releaseTold = false;
      return ended ? ENDED : QUIET;
    }
    absentSince ??= now;
    const still = Math.min(now - absentSince, now - lastChangeAt) >= timing.goneStillMs;
    if (!still || overfull || names.some(isSaveInProgressName)) return QUIET;
    ended = true;
    return step({ tell: ['gone'], ended });
  }

  /** Whether the copy has changed and then stood still. */
  function isSaved(copy: CopySignature, now: number): boolean {
    if (sameSignature(copy, reported)) {
      pending = null;
      return false;
    }
    if (!pending || !sameSignature(copy, pending.signature)) {
      pending = { signature: copy, since: now };
      return false;
    }
    if (now - pending.since < timing.saveStillMs) return false;
    reported = copy;
    pending = null;
    mayRelease = true;
    emptied = false;
    releaseTestAt = null;
    return true;
  }

  function isReleaseDue({ names, overfull }: Look, now: number): boolean {
    return (
      // Only there an open file refuses a second writer.
      platform === 'win32' &&
      mayRelease &&
      !emptied &&
      !releaseTold &&
      pending === null &&
      !overfull &&
      !names.some(isHolderLockName) &&
      now - lastChangeAt >= timing.releaseStillMs &&
      (releaseTestAt === null || now - releaseTestAt >= timing.releaseRetestMs)
    );
  }

  return Object.freeze({
    /** Something happened in the folder. */
    activity(now: number) {
      if (!ended) lastChangeAt = now;
    },
    look(look: Look, now: number) {
      if (ended) return ENDED;
      const isChanged = previous === null || !sameLook(look, previous);
      previous = look;
      if (isChanged) lastChangeAt = now;
      if (look.copy === null) return absent(look, now);
      absentSince = null;
      if (isChanged) releaseTold = false;
      const tell: readonly CopyNotice[] = isSaved(look.copy, now) ? ['saved'] : [];
      return step({ tell, releaseTest: isReleaseDue(look, now) });
    },
    releaseTested(result: ReleaseTestResult, now: number) {
      if (ended) return ENDED;
      releaseTestAt = now;
      if (result !== 'released' || platform !== 'win32') return QUIET;
      releaseTold = true;
      return step({ tell: ['released'] });
    },
    memory: () => Object.freeze({ reported, mayRelease, emptied }),
    get hasEnded() {
      return ended;
    },
  });
}

function step({ tell = [], releaseTest = false, ended = false }: Partial<WatchStep>): WatchStep {
  return Object.freeze({ tell, releaseTest, ended });
}
