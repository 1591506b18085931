import type { Page } from '../../platform/pages.ts';
import type { Window } from '../../platform/windows.ts';
import { errorName, type Outcome, refused } from '../../shared/coded-error.ts';
import type { LockReason } from '../../shared/contracts/account-messages.ts';
import { safely } from '../../shared/guarded.ts';
import { listenerList } from '../../shared/listeners.ts';
import { isFiniteNumber } from '../../shared/strict-read.ts';
import { settledStep } from '../../shared/timers.ts';
import { askToSave } from './ask-to-save.ts';
import { goesOnCovered, readIdleLockOutcome, readIdleLockReport } from './capture-messages.ts';
import { type Cover, createCover, isLive } from './cover.ts';
import {
  coverBoundAt,
  formatCoverTime,
  IDLE_LOCK_HOLD_MAX_SECONDS,
  savingBeginsAt,
} from './cover-bound.ts';
import { type FirstCount, firstCount } from './first-count.ts';
import { HOLD_EVENTS, type HoldEvent, type HoldMove, type HoldPhase } from './hold-events.ts';
import type { CoverReason, HoldState, IdleLockHost, UncoverAnswer } from './idle-lock-ports.ts';
import { recordingNotice } from './recording-notice.ts';
import { type ReportEnd, standingReport } from './standing-report.ts';

const COVER_REASONS: readonly CoverReason[] = ['idle', 'request', 'close', 'os-lock'];
/** From the end of the saving to the lock. */
const LOCK_AFTER_PASS_MS = 20_000;
/** Before a question that asks the other pages anew, nobody waits for a film still on its way in. */
const REST_BEFORE_QUESTION_MS = 1000;
/** So soon after a pass, with nobody there since, the pages have nothing new to keep. */
const PASS_SKIP_MS = 60_000;
/** The lock that a close causes comes within this time. */
const CLOSE_COVER_WINDOW_MS = 10_000;

/** A lock that wants to go ahead; the first of its reasons that may cover counts. */
interface AskedLock {
  readonly reasons: readonly CoverReason[];
  readonly idleSeconds: number;
  readonly limitSeconds: number;
}

/** The pages are being asked to save. */
interface Pass {
  readonly outcome: FirstCount;
  readonly over: Promise<void>;
  /** A lock came first: the pages answer nobody any more, and nobody waits for them. */
  overtake(): void;
}

interface PassOptions {
  readonly thenLocks: boolean;
  /** As long as a pass may take when absent. */
  readonly restMs?: number;
}

export type IdleLockHold = ReturnType<typeof createIdleLockHold>;

/**
 * Keeps a lock from cutting a recording: while the workspace's page records, its windows are
 * covered instead, until the PIN is typed or the page had its time to save.
 */
export function createIdleLockHold(host: IdleLockHost) {
  const { gate, clock, log, coverReasons = COVER_REASONS, coverExtension = false } = host;
  const tell = (code: string) => log(`local-shell idle lock: ${code}`);
  const listeners = listenerList<[state: HoldState]>(error =>
    log(`local-shell idle lock a state listener failed: ${errorName(error)}`),
  );
  const notice = recordingNotice(host.marker, log);
  const report = standingReport(host, endReport);

  let cover: Cover | null = null;
  let covers = 0;
  let pass: Pass | null = null;
  /** When the last pass ended; null after a lock, and once the page records again. */
  let passEndedAt: number | null = null;
  let phaseZeroOutcome: FirstCount | null = null;
  let isLockDue = false;
  const dueLock = settledStep(clock, LOCK_AFTER_PASS_MS, () => {
    host.lock().catch(() => tell('LOCAL_COVER_LOCK_FAILED'));
  });
  let cancelBound = () => {};
  let closeAllowedAt: number | null = null;
  let isLocking = false;

  function phase(): HoldPhase {
    if (pass !== null) return 'passing';
    if (isLockDue) return 'lock-due';
    if (cover !== null) return 'covered';
    return report.current() ? 'reported' : 'quiet';
  }

  const moves: Readonly<Record<HoldMove, (lock: AskedLock | null) => boolean>> = {
    hold: () => true,
    cover: lock => lock !== null && beginCover(lock),
    'cover-or-save': lock => moves.cover(lock) || moves['save-and-lock'](lock),
    'cover-at-close'() {
      if (cardFor('close') === null) return false;
      closeAllowedAt = clock.elapsed();
      return true;
    },
    'save-and-lock'() {
      // Nobody is there to answer them, and a page waits for what they began.
      gate.closePageFileDialogs();
      void save({ thenLocks: true });
      return true;
    },
    'lock-unsaved'() {
      // Most of it was kept while it ran.
      notice.note('recordingMaybeNotSaved');
      lockSoon();
      cover?.showSaving();
      return true;
    },
  };

  /** True: the lock that asks does not go ahead now. */
  function happen(event: HoldEvent, lock: AskedLock | null = null): boolean {
    const row: Partial<Record<HoldPhase, HoldMove>> = HOLD_EVENTS[event];
    const move = row[phase()];
    return move !== undefined && moves[move](lock);
  }

  function state(): HoldState {
    return Object.freeze({
      covered: cover !== null,
      cover: cover?.number ?? null,
      boundAt: cover?.boundAt ?? null,
      boundTime: cover?.boundTime ?? null,
      saving: cover !== null && phase() !== 'covered',
    });
  }

  const changed = () => listeners.tell(state());

  function endReport(end: ReportEnd) {
    if (report.current() === null) return;
    report.drop();
    happen(end === 'page-gone' ? 'recordingPageGone' : 'recordingOver');
    changed();
  }

  const recordsForCover = () => goesOnCovered(report.current()?.kinds ?? []);

  /** Null: no cover is possible for this reason now. */
  function cardFor(reason: CoverReason) {
    if (!coverReasons.includes(reason) || !recordsForCover()) return null;
    if (gate.openPageDialogs() > 0 || !isLive(host.mainWindow())) return null;
    return safely(host.card, null);
  }

  function beginCover({ reasons, idleSeconds, limitSeconds }: AskedLock): boolean {
    const card = reasons.map(cardFor).find(found => found !== null);
    if (!card || gate.pageGateEpoch() === null) return false;
    covers += 1;
    const boundAt = coverBoundAt(clock.now(), idleSeconds, limitSeconds);
    const boundTime = formatCoverTime(boundAt, host.language());
    const onCardLost = () => {
      if (happen('cardLost')) tell('LOCAL_COVER_CARD_LOST');
    };
    cover = createCover({ host, card, number: covers, boundAt, boundTime, onCardLost });
    gate.beginCoverMode();
    // The idle time alone would not end it: somebody may use the computer behind the cover.
    const left = savingBeginsAt(boundAt) - clock.now();
    cancelBound = clock.after(left, () => void happen('coverTimeOver'));
    notice.coverBegan();
    cover.begin();
    report.applyEffects();
    changed();
    return true;
  }

  function takeCover(): Cover | null {
    const taken = cover;
    cover = null;
    cancelBound();
    gate.endCoverMode();
    return taken;
  }

  /** Lets the pages save what they record; who asks while they do waits for the same end. */
  function save({ thenLocks, restMs = Number.POSITIVE_INFINITY }: PassOptions): Promise<void> {
    if (pass !== null) return pass.over;
    const epoch = gate.pageGateEpoch();
    if (epoch === null) return Promise.resolve();
    const release = gate.beginIdleLockPass();
    const outcome = firstCount();
    const overtaken = new AbortController();
    const saved = askToSave({
      pages: safely(host.pageWindows, []).map(({ page }) => page),
      askToPreserve: host.askToPreserve,
      outcome: outcome.came,
      restMs,
      clock,
      signal: overtaken.signal,
    });
    const over = saved.then(failed => {
      // The lock has said already what became of the recording.
      if (overtaken.signal.aborted) return;
      release();
      pass = null;
      // A page may have saved its recording, and still be busy with something else.
      if (gate.pageGateEpoch() === epoch) passEnded(failed ?? outcome.value(), thenLocks);
    });
    pass = {
      outcome,
      over,
      overtake() {
        release();
        overtaken.abort();
      },
    };
    cover?.showSaving();
    changed();
    return over;
  }

  function passEnded(failed: number | null, thenLocks: boolean) {
    passEndedAt = clock.elapsed();
    if (thenLocks || cover !== null) lockSoon();
    if (failed === null) notice.note('recordingMaybeNotSaved');
    else if (failed > 0) notice.note('recordingNotSaved');
    else notice.saved('recordingSaved');
    // What the page reports from now on is another recording.
    if (failed !== null) report.drop();
    changed();
  }

  function lockSoon() {
    isLockDue = true;
    dueLock.later();
  }

  function passIsFresh(): boolean {
    if (passEndedAt === null) return false;
    const age = clock.elapsed() - passEndedAt;
    // One second more, since the idle time comes in whole seconds.
    return age < PASS_SKIP_MS && safely(() => host.idleSeconds() * 1000 + 1000 >= age, false);
  }

  /** Whether a lock that comes now cuts a recording of which nothing else was noted. */
  function isCutByLock(): boolean {
    const isReported = report.current() !== null;
    if (phase() === 'passing') return isReported || cover !== null;
    return isReported && passEndedAt === null && (cover === null || phase() === 'covered');
  }

  function isMainPage(page: Page): boolean {
    const window = safely(host.mainWindow, null);
    return isLive(window) && window.page === page && !page.isDestroyed();
  }

  /** What fails here must never keep the workspace open. */
  function orLock(code: string, decide: () => boolean): boolean {
    try {
      return decide();
    } catch {
      tell(code);
      return false;
    }
  }

  return Object.freeze({
    /** Asked at every idle check past the limit; true holds the lock back until the next one. */
    idleLockWaits: (idleSeconds: number, limitSeconds: number) =>
      orLock('LOCAL_IDLE_HOLD_FAILED', () => {
        if (!isFiniteNumber(idleSeconds) || !isFiniteNumber(limitSeconds)) return false;
        if (gate.lockUnderWay()) return false;
        if (idleSeconds >= limitSeconds + IDLE_LOCK_HOLD_MAX_SECONDS) happen('coverTimeOver');
        return happen('idleLimitReached', { reasons: ['idle'], idleSeconds, limitSeconds });
      }),

    /** True: the workspace was covered in place of this lock. Without a limit it never is. */
    lockCovers: (reason: LockReason, idleSeconds: number, limitSeconds: number | null) =>
      orLock('LOCAL_LOCK_COVER_FAILED', () => {
        const closedAt = closeAllowedAt;
        closeAllowedAt = null;
        if (!coverExtension || isLocking || gate.lockUnderWay()) return false;
        if (!isFiniteNumber(idleSeconds) || !isIdleLimit(limitSeconds)) return false;
        const lock = { idleSeconds, limitSeconds };
        if (reason === 'os-lock') {
          const mayCover = coverReasons.includes(reason) && recordsForCover();
          return mayCover && happen('screenLocked', { ...lock, reasons: [reason] });
        }
        if (reason !== 'request') return false;
        const isClose = closedAt !== null && clock.elapsed() - closedAt <= CLOSE_COVER_WINDOW_MS;
        const reasons: readonly CoverReason[] = isClose ? ['close', reason] : [reason];
        return happen('lockAsked', { ...lock, reasons });
      }),

    /** True: the lock that closing the window causes will cover, so nothing needs to be asked. */
    closeCovers: () =>
      orLock('LOCAL_CLOSE_COVER_FAILED', () => {
        closeAllowedAt = null;
        if (!coverExtension || isLocking || gate.lockUnderWay()) return false;
        return isIdleLimit(host.limitSeconds()) && happen('closeAsked');
      }),

    /** What the page records now, in the page's own words. */
    report(message: unknown, sender: Page) {
      const kinds = isMainPage(sender) ? readIdleLockReport(message) : null;
      if (kinds === null) {
        tell('LOCAL_IDLE_HOLD_REPORT_REFUSED');
      } else if (kinds.length === 0) {
        endReport('over');
      } else {
        report.take({ kinds, page: sender });
        passEndedAt = null;
        if (!recordsForCover()) happen('recordingOver');
        changed();
      }
    },
    /** How many recordings the page could not save, in the page's own words. */
    outcome(message: unknown, sender: Page) {
      const failed = isMainPage(sender) ? readIdleLockOutcome(message) : null;
      if (failed === null) tell('LOCAL_IDLE_HOLD_OUTCOME_REFUSED');
      else (pass?.outcome ?? phaseZeroOutcome)?.give(failed);
    },
    recordingReported: () => report.current() !== null,

    covered: () => cover !== null && gate.coverModeActive(),
    state,
    onChange: listeners.add,

    /** The proof gets a test of whether its PIN still counts for this cover. */
    async uncoverWithPin(
      number: number,
      proof: (coverStillOpen: () => boolean) => Promise<Outcome>,
    ): Promise<UncoverAnswer> {
      const isOpen = () =>
        cover?.number === number && phase() === 'covered' && gate.coverModeActive();
      if (!isOpen()) return { uncovered: false, code: 'LOCAL_COVER_NOT_OPEN' };
      const proved = await proof(isOpen).catch(() => refused('LOCAL_COVER_PROOF_FAILED'));
      if (!proved.ok) {
        const { ok: _, ...refusal } = proved;
        return { uncovered: false, ...refusal };
      }
      if (!isOpen()) return { uncovered: false, code: 'LOCAL_ACCESS_LOCKED_MEANWHILE' };
      takeCover()?.uncover();
      notice.coverEnded();
      changed();
      return { uncovered: true };
    },
    /** The person stops the recording from the card: the page saves, then the workspace locks. */
    async stopAndLock() {
      const epoch = gate.pageGateEpoch();
      if (epoch === null) return;
      if (report.current() !== null || cover !== null) await save({ thenLocks: false });
      if (gate.pageGateEpoch() !== epoch) return;
      isLocking = true;
      try {
        await host.lock();
      } finally {
        isLocking = false;
      }
    },
    /** The same before a close or quit, which locks by itself. */
    passBeforeClosing: () =>
      // Behind a cover no question follows.
      save({ thenLocks: false, ...(cover === null && { restMs: REST_BEFORE_QUESTION_MS }) }),

    /** The person stopped the recording for something else, and knows. */
    noLockFollows: notice.forgetSaved,

    phaseZeroBegins() {
      const askWindows = !passIsFresh();
      phaseZeroOutcome = askWindows && report.current() !== null ? firstCount() : null;
      return Object.freeze({
        askWindows,
        outcomeAdmitted: phaseZeroOutcome !== null,
        /** Resolves once the page told how many recordings it could not save; null: nothing to wait for. */
        outcome: phaseZeroOutcome?.came ?? null,
      });
    },
    /** Told first of all at every lock and at the program's stop. */
    lockStarted(cause: 'lock' | 'stop') {
      const isCut = cause === 'lock' && isCutByLock();
      const failed = pass?.outcome.value() ?? phaseZeroOutcome?.value();
      takeCover()?.drop();
      pass?.overtake();
      pass = null;
      passEndedAt = null;
      phaseZeroOutcome = null;
      report.drop();
      dueLock.cancel();
      isLockDue = false;
      if (isCut && failed === 0) notice.saved(null);
      else if (isCut) notice.note(failed ? 'recordingNotSaved' : 'recordingMaybeNotSaved');
      changed();
    },

    /** `show`: the window was to be seen, and is once the cover ends. */
    windowMadeWhileCovered: (window: Window, { show }: { readonly show: boolean }) =>
      cover?.windowMade(window, show),
    // Only once the step that makes it is over does the page exist whole.
    pageMadeWhileCovered: (page: Page) => queueMicrotask(() => cover?.pageMade(page)),

    /** What became of a recording, told once after the next unlock. */
    takeRecordingNotice: () =>
      cover !== null || gate.pageGateEpoch() === null ? null : notice.take(),
    dispose() {
      dueLock.cancel();
      cancelBound();
      report.drop();
      listeners.clear();
    },
  });
}

function isIdleLimit(seconds: number | null): seconds is number {
  return isFiniteNumber(seconds) && seconds > 0;
}
