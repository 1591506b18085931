import type { Window } from '../../platform/windows.ts';
import type { MainWindowMaker } from '../main-window/main-window.ts';
import type { PageGate } from '../page-gate/page-gate.ts';
import type { BorderlessMode } from '../utils/window-place.ts';
import type { LeavingQuestion } from './leaving-question.ts';
import type { MainWindowShowing } from './main-window-showing.ts';
import type { PageTeardown } from './page-teardown.ts';
import type { WindowHolds } from './window-holds.ts';
import type { MainWindowPort } from './window-ports.ts';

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
}): MainWindowPort {
  function leaveFullScreen() {
    const window = mainWindow.getMainWindow();
    if (window === null || !fullScreen.isOn(window)) return () => {};
    fullScreen.leave(window);
    return () => {
      const isSame = mainWindow.getMainWindow() === window && !gate.lockInProgress();
      if (isSame && !fullScreen.isOn(window)) fullScreen.enter(window);
    };
  }

  return Object.freeze<MainWindowPort>({
    getReady: mainWindow.getReady,
    show: showing.show,
    hide: showing.hide,
    reload: options => void showing.reload(options),
    native: mainWindow.native,
    windowShown() {
      const window = mainWindow.native();
      return window?.isVisible() === true && !window.isMinimized();
    },
    onMade: showing.onMade,
    onShown: showing.onShown,
    lastZoomFactor: gate.lastAppliedZoom,
    holdBrowserViews: (owner?: Window) => holds.take(owner, gate.acquireBrowserViewHold),
    holdPageForSecretEntry: (owner?: Window) => holds.take(owner, gate.acquireSecretEntryHold),
    holdOutOfFullScreen: (owner?: Window) => holds.take(owner, leaveFullScreen) ?? (() => {}),
    openPageDialogs: gate.openPageDialogs,
    onPageDialogsChanged: gate.onPageDialogsChanged,
    pageUnavailableMayShow: () =>
      gate.pageGateEpoch() !== null && !gate.lockInProgress() && !teardown.closedForOperation(),
    confirmCloseOrQuit: question.confirm,
    bringQuestionForward: question.bringQuestionForward,
  });
}
