/*
 * Gives code that needs the main window port a real window of the test desktop, with the page gate
 * behind its holds and dialogs. `show` makes the window hidden and tells the listeners of
 * `onMade`; `arrive` puts it on the screen and tells those of `onShown`.
 */
import type { MainWindowPort } from '../../src/main/desktop-shell/main-window-port.ts';
import type { PageGate } from '../../src/main/page-gate/page-gate.ts';
import type { Desktop } from '../../src/platform/desktop.ts';
import type { Window } from '../../src/platform/windows.ts';
import { LOCAL_ORIGIN } from '../../src/shared/contracts/local-constants.ts';
import { listenerList } from '../../src/shared/listeners.ts';

/**
 * The window of the open workspace as the cards' side sees it: made at the first `show`, and on the
 * screen at once unless `arrives` is false; then `arrive` shows it.
 */
export function testMainWindow(
  desktop: Pick<Desktop, 'windows'>,
  gate: PageGate,
  { arrives = true }: { readonly arrives?: boolean } = {},
) {
  const made = listenerList<[window: Window]>();
  const shown = listenerList();
  let window: Window | null = null;
  let hasArrived = false;
  let isRefused = false;
  const asked: string[] = [];

  function arrive() {
    hasArrived = true;
    window?.show();
    shown.tell();
  }
  // Null means refused, and then the gate is not touched. `refuseHolds` counts for later calls;
  // holds already taken stay.
  const hold = (take: () => () => void) => (isRefused ? null : take());

  const port: MainWindowPort = {
    getReady: () => () => {},
    show() {
      asked.push('show');
      // A destroyed window is replaced by a new one, and `hasArrived` starts again from `arrives`.
      // With `arrives: false` the first `show` leaves the window hidden; after `arrive`, a further
      // `show` puts this window on the screen at once.
      if (!window || window.isDestroyed()) {
        window = desktop.windows.create({ width: 900, height: 700, x: 40, y: 30, show: false });
        made.tell(window);
        window.on('show', shown.tell);
        window.on('restore', shown.tell);
        window.page.load(`${LOCAL_ORIGIN}/desktop`).catch(() => {});
        hasArrived = arrives;
      }
      if (hasArrived) arrive();
    },
    hide() {
      if (window?.isVisible()) window.hide();
    },
    reload: () => void asked.push('reload'),
    native: () => (window?.isDestroyed() === false ? window : null),
    // A minimized window counts as not shown.
    windowShown: () => window?.isVisible() === true && !window.isMinimized(),
    onMade: made.add,
    onShown: shown.add,
    lastZoomFactor: gate.lastAppliedZoom,
    holdBrowserViews: () => hold(gate.acquireBrowserViewHold),
    holdPageForSecretEntry: () => hold(gate.acquireSecretEntryHold),
    holdOutOfFullScreen: () => () => {},
    openPageDialogs: gate.openPageDialogs,
    onPageDialogsChanged: gate.onPageDialogsChanged,
    pageUnavailableMayShow: () => true,
    confirmCloseOrQuit: async () => true,
    bringQuestionForward: () => false,
  };
  return {
    port,
    /** What changes the window by itself. */
    asked,
    arrive,
    refuseHolds(refused: boolean) {
      isRefused = refused;
    },
  };
}
