import type { Window } from '../../platform/windows.ts';
import type { LockReason } from '../../shared/contracts/account-messages.ts';
import { guarded, type Log } from '../../shared/guarded.ts';
import { type Clock, within } from '../../shared/timers.ts';
import type { IdleLockHold } from '../idle-lock/idle-lock-hold.ts';
import type { LockCause } from '../local/access/access-snapshot.ts';
import type { WorkspacePage } from '../main-window/workspace-page.ts';
import type { PageDesktop } from '../page-gate/doors/page-desktop.ts';
import type { PageGate } from '../page-gate/page-gate.ts';
import type { PageModule } from '../page-gate/page-modules.ts';
import { type BorderlessMode, placeOf } from '../utils/window-place.ts';
import type { Leave } from '../work-guard/leave.ts';
import type { WorkGuard } from '../work-guard/work-guard.ts';
import type { MainWindowShowing } from './main-window-showing.ts';
import type { PageWindowRegistry } from './page-window-registry.ts';
import type { WindowHolds } from './window-holds.ts';
import type { ShellWindowHooks, WindowPlacement } from './window-ports.ts';

/** A window that is still there by then is taken away without being asked. */
const PAGE_WINDOW_CLOSE_DEADLINE_MS = 2000;
/** How long a page may take to keep its work before it is closed; a lock gives as much. */
const KEEP_BEFORE_CLOSING_MS = 3000;

interface PageTeardownPorts {
  readonly desktop: Pick<PageDesktop, 'windows'>;
  readonly gate: PageGate;
  readonly mainWindow: Pick<WorkspacePage, 'getMainWindow'>;
  readonly registry: PageWindowRegistry;
  readonly showing: MainWindowShowing;
  readonly holds: WindowHolds;
  readonly fullScreen: BorderlessMode;
  readonly downloads: { cancelAll(): void };
  readonly modules: readonly PageModule[];
  readonly workGuard: WorkGuard;
  readonly idleLock: () => IdleLockHold;
  readonly shellWindow: () => ShellWindowHooks | null;
  /** Takes what the pages told the person off the screen. */
  readonly withdrawNotifications: () => void;
  readonly releasePageKeepAwake: () => void;
  readonly clearOwnClipboard: () => void;
  readonly clock: Clock;
  readonly log: Log;
}

export type PageTeardown = ReturnType<typeof pageTeardown>;

/**
 * Takes the workspace's windows off the screen and closes them: at every lock, and before an
 * operation that needs them gone. No failed step stops the others, and nothing is shown meanwhile.
 */
export function pageTeardown(ports: PageTeardownPorts) {
  const { desktop, gate, mainWindow, registry, modules, workGuard, shellWindow } = ports;
  const { clock, log } = ports;
  /** The unlock in which an operation closed the pages. */
  let operationEpoch: number | null = null;
  /** Taken when the workspace went out of sight, for the lock screen of the same lock. */
  let placementOfThisLock: WindowPlacement | null = null;
  /** What a quit took out of sight beside the workspace's own window, in case it is called off. */
  const left = new Set<Window>();
  /** Ends once the pages that were left last have had their time. */
  let kept: Promise<unknown> = Promise.resolve();

  const step = (name: string, run: () => unknown) => guarded(log, `local-shell ${name}`, run);
  const eachModule = (words: string, run: (module: PageModule) => unknown) =>
    modules.map(module => step(`${words} (${module.name})`, () => run(module)));
  const hideViews = (hidden: boolean) =>
    eachModule(hidden ? 'hide views' : 'show views', module => module.hideViews?.(hidden));
  gate.onBrowserViewHoldChange(held => {
    // A lock takes the views away; none comes back before that.
    if (held || !gate.lockInProgress()) hideViews(held);
  });

  function placement(): WindowPlacement {
    const main = mainWindow.getMainWindow();
    const place = main ? placeOf(main, ports.fullScreen) : { bounds: null, fullScreen: false };
    return { ...place, zoomFactor: gate.lastAppliedZoom() };
  }

  /** First of all at every lock and cover: nothing that was on its way may still come up. */
  function clearTheWay() {
    ports.showing.endHandOff();
    step('destroy the over window', () => shellWindow()?.overWindow()?.destroy());
    step('drop the holds', ports.holds.dropAll);
  }

  function refuseWaiting() {
    eachModule('refuse what waits', module => module.refuseWaiting?.());
    step('cancel work approvals', workGuard.withdrawApproval);
  }

  const closeViews = () => eachModule('close views', module => module.closeViews?.());

  /** What pages were given while the workspace was open ends with them. */
  function takeBack() {
    eachModule('forget', module => module.forget?.());
    refuseWaiting();
  }

  function hideAll(windows: readonly Window[]) {
    for (const window of windows) step('hide', window.hide);
  }

  /** For good, with what stands above the pages, which would stand above the lock screen. */
  function hideEverything() {
    const windows = [...registry.pageWindows(), ...registry.otherWindows()];
    hideAll(windows);
    // While they keep their work, nobody hears their music.
    for (const { page } of windows.flatMap(window => [window, ...window.views()])) {
      step('mute', () => page.setMuted(true));
    }
  }

  const lastWords = () => eachModule('last words', module => module.beforeGoing?.());

  /** Every page keeps its work, without asking the person. */
  function keepWork(
    deadlineAtMs = clock.elapsed() + KEEP_BEFORE_CLOSING_MS,
    windows = registry.pageWindows(),
  ): Promise<Leave> {
    eachModule('stop work', module => module.stopWork?.());
    const pages = windows.map(({ page }) => page);
    return workGuard.keepWork(pages, deadlineAtMs);
  }

  /** Out of sight first: nobody waits before a window that does nothing any more. */
  async function leave(mostMs = KEEP_BEFORE_CLOSING_MS): Promise<Leave> {
    ports.showing.endHandOff();
    const pages = registry.pageWindows();
    for (const window of pages) {
      if (window !== mainWindow.getMainWindow() && window.isVisible()) left.add(window);
    }
    hideAll(pages);
    // A quit closes the windows while this runs, and the last words are still on their way.
    const asked = keepWork(clock.elapsed() + mostMs);
    kept = Promise.all([kept, asked, Promise.allSettled(lastWords())]);
    await within(kept, mostMs, { clock });
    return asked;
  }

  function comeBack() {
    for (const window of left) {
      if (registry.stays(window)) step('show after the quit', window.showInactive);
    }
    left.clear();
  }

  async function closeEveryPageWindow(leave: Leave) {
    hideEverything();
    const going = registry.beginClosing(leave);
    const closed = going.map(window => new Promise<void>(resolve => window.on('closed', resolve)));
    for (const { page } of going) step('blank', () => page.load('about:blank').catch(() => {}));
    for (const window of going) step('close', window.close);
    eachModule('close windows', module => module.closeWindows?.());
    closeViews();
    // The views of the next unlock are to be seen.
    if (!gate.browserViewsHeld()) hideViews(false);
    ports.downloads.cancelAll();
    await within(Promise.all(closed), PAGE_WINDOW_CLOSE_DEADLINE_MS, { clock });
    for (const window of going) step('destroy', window.destroy);
  }

  function phaseZeroPlan() {
    try {
      return ports.idleLock().phaseZeroBegins();
    } catch {
      log('local-shell phase 0: LOCAL_IDLE_HOLD_FAILED');
      return { askWindows: true, outcomeAdmitted: false, outcome: null };
    }
  }

  return Object.freeze({
    placement,
    clearTheWay,
    refuseWaiting,
    closeViews,
    keepWork,
    leave,
    comeBack,
    losesTyped: () => modules.some(module => module.losesTyped?.()),
    /** The pages were closed for an operation in this very unlock. */
    closedForOperation: () => operationEpoch !== null && operationEpoch === gate.pageGateEpoch(),

    /** While the workspace is still open, so that its pages can keep their work. */
    async beforeLock(reason: LockReason, deadlineAtMs: number): Promise<void> {
      const { askWindows, outcomeAdmitted, outcome } = phaseZeroPlan();
      gate.beginLockPhaseZero({ outcomeAdmitted });
      if (reason === 'request') {
        clearTheWay();
        const here = placement();
        placementOfThisLock = here;
        step('show the lock window', () => shellWindow()?.showForLock(here));
        hideEverything();
      }
      desktop.windows.insist(deadlineAtMs - clock.elapsed());
      const heard = lastWords();
      // No page is heard while a PIN is typed above it.
      if (askWindows) step('drop the holds', ports.holds.dropAll);
      const kept = keepWork(deadlineAtMs, askWindows ? undefined : []);
      const left = Math.max(0, deadlineAtMs - clock.elapsed());
      await within(Promise.allSettled([...heard, kept, outcome]), left, { clock });
    },

    /** The first thing of every lock, in one go: only the closing of the windows takes longer. */
    lockStarted(cause: LockCause) {
      const endTeardown = gate.beginPageTeardown();
      clearTheWay();
      step('the idle-lock hold', () => ports.idleLock().lockStarted(cause));
      const here = placementOfThisLock ?? placement();
      placementOfThisLock = null;
      // A program that ends shows no lock screen on its way.
      if (cause !== 'stop') step('show the lock window', () => shellWindow()?.showForLock(here));
      void closeEveryPageWindow(workGuard.leaveAtOnce()).finally(endTeardown);
      if (cause !== 'stop') desktop.windows.insist(KEEP_BEFORE_CLOSING_MS);
      step('withdraw notifications', ports.withdrawNotifications);
      step('release keep-awake', ports.releasePageKeepAwake);
      eachModule('lock', module => module.lock?.());
      takeBack();
      step('clipboard', ports.clearOwnClipboard);
      step('message boxes', gate.abortLocalMessageBoxes);
    },

    /** For a backup, a restore or a removal. */
    async closePageWindows(): Promise<void> {
      operationEpoch = gate.pageGateEpoch();
      const endTeardown = gate.beginPageTeardown();
      try {
        const here = placement();
        step('show the card window', () => shellWindow()?.showForOperation(here));
        const closed = closeEveryPageWindow(await leave());
        takeBack();
        step('message boxes', gate.abortLocalMessageBoxes);
        await closed;
      } finally {
        endTeardown();
      }
    },
  });
}
