import type { Window } from '../../platform/windows.ts';
import type { MainWindowMaker } from '../main-window/main-window.ts';
import type { PageGate } from '../page-gate/page-gate.ts';
import type { BorderlessMode } from '../utils/window-place.ts';
import type { LeavingQuestion } from './leaving-question.ts';
import type { MainWindowShowing } from './main-window-showing.ts';
import type { PageTeardown } from './page-teardown.ts';
import type { WindowHolds } from './window-holds.ts';

export type MainWindowPort = ReturnType<typeof mainWindowPort>;

/** The workspace's window as the cards' side may ask for it. */
export function mainWindowPort({
  gate,
  mainWindow,
  showing,
  holds,
  teardown,
  question,
  fullScreen,
}: {
  readonly gate: PageGate;
  readonly mainWindow: MainWindowMaker;
  readonly showing: MainWindowShowing;
  readonly holds: WindowHolds;
  readonly teardown: PageTeardown;
  readonly question: LeavingQuestion;
  readonly fullScreen: BorderlessMode;
}) {
  function leaveFullScreen() {
    const window = mainWindow.getMainWindow();
    if (window === null || !fullScreen.isOn(window)) return () => {};
    fullScreen.leave(window);
    return () => {
      const isSame = mainWindow.getMainWindow() === window && !gate.lockInProgress();
      if (isSame && !fullScreen.isOn(window)) fullScreen.enter(window);
    };
  }

  return Object.freeze({
    /**
     * The workspace is about to open: whatever shows nothing of it yet gets ready. The answer throws
     * that away, unless the workspace has taken it.
     */
    getReady: mainWindow.getReady,
    /** Makes the window, or brings it forward. */
    show: showing.show,
    hide: showing.hide,
    /** Loads the workspace's page anew; a hidden window comes up with it, unless it is to stay away. */
    reload: (options?: { readonly staysHidden: boolean }) => void showing.reload(options),
    /** The live window, one that closes included. */
    native: mainWindow.native,
    /** Whether it is on the screen and not minimized. */
    windowShown() {
      const window = mainWindow.native();
      return window?.isVisible() === true && !window.isMinimized();
    },
    /** Told of each new window before its page loads. */
    onMade: showing.onMade,
    onShown: showing.onShown,
    lastZoomFactor: gate.lastAppliedZoom,
    /** The embedded views stay hidden while `owner` stands above them; null when refused. */
    holdBrowserViews: (owner?: Window) => holds.take(owner, gate.acquireBrowserViewHold),
    /** No other page window shows while a PIN is typed in `owner`; null when refused. */
    holdPageForSecretEntry: (owner?: Window) => holds.take(owner, gate.acquireSecretEntryHold),
    holdOutOfFullScreen: (owner?: Window) => holds.take(owner, leaveFullScreen) ?? (() => {}),
    openPageDialogs: gate.openPageDialogs,
    onPageDialogsChanged: gate.onPageDialogsChanged,
    /** The card of a failed page may show: no operation has closed the page on purpose. */
    pageUnavailableMayShow: () =>
      gate.pageGateEpoch() !== null && !gate.lockInProgress() && !teardown.closedForOperation(),
    /** Asks where a recording or unsaved work would be lost; true: go on. */
    confirmCloseOrQuit: question.confirm,
    bringQuestionForward: question.bringQuestionForward,
  });
}
