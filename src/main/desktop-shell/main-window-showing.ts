import type { Window } from '../../platform/windows.ts';
import { errorName } from '../../shared/coded-error.ts';
import { guarded, type Log } from '../../shared/guarded.ts';
import { listenerList } from '../../shared/listeners.ts';
import { together } from '../../shared/queues.ts';
import type { Clock } from '../../shared/timers.ts';
import type { MainWindowMaker } from '../main-window/main-window.ts';
import type { PageGate } from '../page-gate/page-gate.ts';
import { isLocalPageUrl } from '../utils/local-page.ts';
import { showAndFocus, showMinimized } from '../utils/show-and-focus.ts';
import { type BorderlessMode, placeOf, takePlace } from '../utils/window-place.ts';
import type { Leave } from '../work-guard/leave.ts';
import type { RunningRecording, WorkGuard } from '../work-guard/work-guard.ts';
import type { ShellWindowHooks } from './window-ports.ts';

interface MainWindowShowingPorts {
  readonly gate: Pick<
    PageGate,
    'coverModeActive' | 'pageGateEpoch' | 'pageWindowMayBeMade' | 'pageTeardownInProgress'
  >;
  readonly mainWindow: MainWindowMaker;
  readonly fullScreen: BorderlessMode;
  readonly shellWindow: () => ShellWindowHooks | null;
  /** An operation closed the pages in this very unlock. */
  readonly closedForOperation: () => boolean;
  /** Ends before every load of the workspace's page. */
  readonly setLanguage: () => Promise<void>;
  readonly workGuard: Pick<WorkGuard, 'whenDone' | 'leaveAtOnce'>;
  readonly recording: () => RunningRecording;
  readonly clock: Pick<Clock, 'after'>;
  readonly log: Log;
}

/** A page that has not come by then is loaded anew; the next time it has twice as long. */
const PAGE_COMES_WITHIN_MS = 15_000;

interface ReloadOptions {
  readonly staysHidden?: boolean;
  readonly leave?: Leave;
}

export type MainWindowShowing = ReturnType<typeof mainWindowShowing>;

/** Brings the open workspace on the screen. A lock that comes at any wait wins. */
export function mainWindowShowing(ports: MainWindowShowingPorts) {
  const { gate, mainWindow, fullScreen, shellWindow, clock, log } = ports;
  const made = listenerList<[window: Window]>();
  const shown = listenerList();
  /** The unlock for which a window is being made. */
  let makingIn: number | null = null;
  /** It is loaded anew once nothing runs in it any more. */
  let waitsForReload: Window | null = null;
  /** The window that is still to be shown, and how to give it up. */
  let handOff: { readonly window: Window; readonly end: () => void } | null = null;

  function isCovered(asked: 'show' | 'reload'): boolean {
    if (!gate.coverModeActive()) return false;
    log(`local-shell ${asked} while covered: LOCAL_MAIN_WINDOW_COVERED`);
    return true;
  }

  /** False too while the pages close for an operation: it shows the workspace again at its end. */
  function mayShow(): boolean {
    const closes = ports.closedForOperation() && gate.pageTeardownInProgress();
    return gate.pageWindowMayBeMade() && !gate.coverModeActive() && !closes;
  }

  /** Answers whether the workspace is still open as it was when the answer was asked for. */
  function sameUnlock(): () => boolean {
    const epoch = gate.pageGateEpoch();
    return () => epoch !== null && gate.pageGateEpoch() === epoch && mayShow();
  }

  async function make() {
    const epoch = gate.pageGateEpoch();
    const mayGoOn = sameUnlock();
    makingIn = epoch;
    await ports.setLanguage();
    // A card has taken its place meanwhile, behind which no page could begin.
    if (makingIn !== epoch) return;
    makingIn = null;
    if (!mayGoOn() || mainWindow.getMainWindow()) return;
    let window: Window;
    try {
      window = mainWindow.create();
    } catch (error) {
      log(`local-shell main window not made: ${errorName(error)}`);
      return;
    }
    made.tell(window);
    window.on('show', shown.tell);
    window.on('restore', shown.tell);
    showWhenLoaded(window);
  }

  function showWhenLoaded(window: Window, withinMs = PAGE_COMES_WITHIN_MS) {
    endHandOff();
    const mayGoOn = sameUnlock();
    const end = together([
      window.page.on('did-finish-load', () => {
        // The empty page with which every window begins has loaded before.
        if (!isLocalPageUrl(window.page.url())) return;
        endHandOff();
        if (mayGoOn() && mainWindow.getMainWindow() === window) comeUp(window);
      }),
      window.on('closed', endHandOff),
      clock.after(withinMs, () => {
        const { page } = window;
        const at = page.url() === '' ? 'nowhere yet' : 'elsewhere';
        const how = page.isLoading() ? 'loading' : 'at rest';
        log(`local-shell the workspace's page is ${at}, ${how}: LOCAL_MAIN_WINDOW_LATE`);
        showWhenLoaded(window, withinMs * 2);
        mainWindow.reload(ports.workGuard.leaveAtOnce());
      }),
    ]);
    handOff = { window, end };
  }

  /** As the card that it replaces: the person may have moved that, or put it away while it worked. */
  function comeUp(window: Window) {
    const card = shellWindow()?.cover.window();
    const replaced = !window.isVisible() && card?.isVisible() ? card : null;
    if (replaced) takePlace(window, fullScreen, placeOf(replaced, fullScreen));
    if (replaced?.isMinimized()) showMinimized(window);
    else showAndFocus(window);
  }

  /** A page that failed, or has not come yet, has nothing to keep. */
  async function keptWork({ page }: Window): Promise<Leave> {
    const { workGuard, recording } = ports;
    if (!mainWindow.isMainWindowReady()) return workGuard.leaveAtOnce();
    return workGuard.whenDone(page, recording());
  }

  function endHandOff() {
    handOff?.end();
    handOff = null;
  }

  return Object.freeze({
    endHandOff,
    onMade: made.add,
    onShown: shown.add,
    show() {
      if (isCovered('show')) {
        guarded(log, 'local-shell bring the card', () => shellWindow()?.showShellWindow());
        return;
      }
      if (!mayShow()) return;
      const window = mainWindow.getMainWindow();
      if (window === null) {
        if (makingIn !== gate.pageGateEpoch()) void make();
        return;
      }
      if (handOff?.window === window) return;
      if (window.isVisible() || !window.page.isLoading()) comeUp(window);
      else showWhenLoaded(window);
    },
    hide() {
      makingIn = null;
      endHandOff();
      const window = mainWindow.native();
      if (window?.isVisible()) window.hide();
    },
    /** With the `leave` that the person gave at once, else when nothing runs in the page any more. */
    async reload({ staysHidden = false, leave: given }: ReloadOptions = {}) {
      if (isCovered('reload')) return;
      const window = mainWindow.getMainWindow();
      const mayGoOn = sameUnlock();
      if (window === null || !mayGoOn()) return;
      await ports.setLanguage();
      if (!given && waitsForReload === window) return;
      waitsForReload = window;
      const leave = given ?? (await keptWork(window));
      // The person did not wait for it.
      if (waitsForReload !== window) return;
      waitsForReload = null;
      if (!mayGoOn() || mainWindow.getMainWindow() !== window) return;
      if (!window.isVisible() && !staysHidden) showWhenLoaded(window);
      mainWindow.reload(leave);
    },
  });
}
