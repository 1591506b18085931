import type { Page } from '../../platform/pages.ts';
import { guarded } from '../../shared/guarded.ts';
import { settledStep } from '../../shared/timers.ts';
import { type CaptureKind, recordsSound } from './capture-messages.ts';
import type { IdleLockHost } from './idle-lock-ports.ts';

/** A page that records says so again within this time, else its report lapses. */
const IDLE_HOLD_REPORT_TTL_MS = 60_000;

interface CaptureReport {
  readonly kinds: readonly CaptureKind[];
  readonly page: Page;
}

/** `page-gone`: nothing can be saved any more. */
export type ReportEnd = 'over' | 'page-gone';

/**
 * What the page records now. While it stands, the computer stays awake for sound and the page runs
 * at full speed though nobody sees it.
 */
export function standingReport(
  { clock, log, keepComputerAwake }: Pick<IdleLockHost, 'clock' | 'log' | 'keepComputerAwake'>,
  /** It ended without the hold having asked for it. */
  onEnd: (end: ReportEnd) => void,
) {
  const watched = new WeakSet<Page>();
  let report: CaptureReport | null = null;
  const lapse = settledStep(clock, IDLE_HOLD_REPORT_TTL_MS, () => onEnd('over'));
  let letSleep: (() => void) | null = null;
  let unthrottled: Page | null = null;

  /** Asked again at every report, so that what failed once is tried anew. */
  function applyEffects() {
    keepAwake(report !== null && recordsSound(report.kinds));
    const page = report?.page ?? null;
    if (unthrottled !== page) throttleAgain();
    if (page !== null && unthrottled === null) {
      try {
        page.setBackgroundThrottling(false);
        unthrottled = page;
      } catch {
        log('local-shell idle lock: LOCAL_IDLE_HOLD_THROTTLING_UNCHANGED');
      }
    }
  }

  function keepAwake(wanted: boolean) {
    if (!wanted) {
      const release = letSleep;
      letSleep = null;
      if (release) guarded(log, 'local-shell idle lock release the blocker', release);
    } else if (letSleep === null) {
      try {
        letSleep = keepComputerAwake();
      } catch {
        log('local-shell idle lock: LOCAL_IDLE_HOLD_BLOCKER_UNAVAILABLE');
      }
    }
  }

  function throttleAgain() {
    const page = unthrottled;
    unthrottled = null;
    if (!page) return;
    guarded(log, 'local-shell idle lock restore the throttling', () => {
      if (!page.isDestroyed()) page.setBackgroundThrottling(true);
    });
  }

  function watch(page: Page) {
    if (watched.has(page)) return;
    watched.add(page);
    const ends = (end: ReportEnd) => () => {
      if (report?.page === page) onEnd(end);
    };
    page.on('did-start-navigation', ends('over'));
    page.on('process-gone', ends('page-gone'));
    page.on('destroyed', ends('page-gone'));
  }

  function drop() {
    lapse.cancel();
    report = null;
    applyEffects();
  }

  return Object.freeze({
    current: () => report,
    applyEffects,
    /** Takes the place of what stood before; the kinds are never merged. */
    take(next: CaptureReport) {
      watch(next.page);
      report = next;
      lapse.later();
      applyEffects();
    },
    drop,
  });
}
