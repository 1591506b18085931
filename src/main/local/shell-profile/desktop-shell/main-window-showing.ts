import type { Window } from '../../../../platform/windows.ts';
import { errorName } from '../../../../shared/coded-error.ts';
import { guarded, type Log } from '../../../../shared/guarded.ts';
import { listenerList } from '../../../../shared/listeners.ts';
import type { Clock } from '../../../../shared/timers.ts';
import type { MainWindowMaker } from '../../../main-window/main-window.ts';
import { showAndFocus } from '../../../utils/show-and-focus.ts';
import { isLocalPageUrl } from '../../windows/local-page-watch.ts';
import { type BorderlessMode, placeOf, takePlace } from '../../windows/local-shell-frame.ts';
import type { PageGate } from '../page-gate.ts';
import type { ShellWindowHooks } from '../window-ports.ts';

const HAND_OFF_AFTER_LOAD_MS = 1000;
const HAND_OFF_ZOOM_TOLERANCE = 0.001;

export interface MainWindowShowingPorts {
  readonly gate: Pick<
    PageGate,
    | 'coverModeActive'
    | 'pageGateEpoch'
    | 'pageWindowMayBeMade'
    | 'pageTeardownInProgress'
    | 'lastAppliedZoom'
    | 'onZoomApplied'
  >;
  readonly mainWindow: MainWindowMaker;
  readonly fullScreen: BorderlessMode;
  readonly shellWindow: () => ShellWindowHooks | null;
  /** An operation closed the pages in this very unlock. */
  readonly closedForOperation: () => boolean;
  /** Ends before every load of the workspace's page. */
  readonly setLanguage: () => Promise<void>;
  readonly clock: Clock;
  readonly log: Log;
}

export type MainWindowShowing = ReturnType<typeof mainWindowShowing>;

/** Brings the open workspace on the screen. A lock that comes at any wait wins. */
export function mainWindowShowing(ports: MainWindowShowingPorts) {
  const { gate, mainWindow, fullScreen, shellWindow, clock, log } = ports;
  const made = listenerList<[window: Window]>();
  const shown = listenerList();
  /** The unlock for which a window is being made. */
  let makingIn: number | null = null;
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
    if (makingIn === epoch) makingIn = null;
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
    showWhenSized(window);
  }

  /** Shows a window once its page stands as large as the person is to see it. */
  function showWhenSized(window: Window) {
    endHandOff();
    const mayGoOn = sameUnlock();
    const target = gate.lastAppliedZoom() ?? shellWindow()?.startZoomFactor() ?? null;
    let cancelTimer = () => {};
    const listeners = [
      window.page.on('did-finish-load', () => {
        // The empty page with which every window begins has loaded before.
        if (!isLocalPageUrl(window.page.url())) return;
        cancelTimer();
        if (!mainWindow.takesItsSize) show();
        else cancelTimer = clock.after(HAND_OFF_AFTER_LOAD_MS, show);
      }),
      gate.onZoomApplied(factor => {
        if (target !== null && Math.abs(factor - target) <= HAND_OFF_ZOOM_TOLERANCE) show();
      }),
      window.on('closed', endHandOff),
    ];
    handOff = {
      window,
      end() {
        cancelTimer();
        for (const stop of listeners) stop();
      },
    };

    function show() {
      endHandOff();
      if (mayGoOn() && mainWindow.getMainWindow() === window) comeUp(window);
    }
  }

  /** Where the card stands that it replaces: the person may have moved that. */
  function comeUp(window: Window) {
    const card = shellWindow()?.cover.window();
    if (!window.isVisible() && card?.isVisible()) {
      takePlace(window, fullScreen, placeOf(card, fullScreen));
    }
    showAndFocus(window);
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
      else showWhenSized(window);
    },
    hide() {
      endHandOff();
      const window = mainWindow.native();
      if (window?.isVisible()) window.hide();
    },
    async reload({ staysHidden = false } = {}) {
      if (isCovered('reload')) return;
      const window = mainWindow.getMainWindow();
      const mayGoOn = sameUnlock();
      if (window === null || !mayGoOn()) return;
      await ports.setLanguage();
      if (!mayGoOn() || mainWindow.getMainWindow() !== window) return;
      if (!window.isVisible() && !staysHidden) showWhenSized(window);
      mainWindow.reload();
    },
  });
}
