import type { Window } from '../../../platform/windows.ts';
import { safely } from '../../../shared/guarded.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { MainWindowPort } from '../shell-profile/window-ports.ts';
import { watchMainPage } from './local-page-watch.ts';

/** A window that has not come by then counts as failed, else the person would see none at all. */
const OPENING_CARD_MAX_MS = 120_000;

export interface MainWindowWatchPorts {
  readonly mainWindow: Pick<MainWindowPort, 'windowShown' | 'onMade' | 'onShown'>;
  /** Another number with every unlock; null while locked. */
  readonly unlockedEpoch: () => number | null;
  readonly closeIsThePersons: () => boolean;
  readonly onClosedByPerson: () => void;
  readonly onSignedOut: () => void;
  /** Something of this is to be drawn now. */
  readonly onChange: () => void;
  readonly clock: Clock;
}

/** What becomes of the open workspace's window: whether it is still to come, and whether its page failed. */
export function watchMainWindow(ports: MainWindowWatchPorts) {
  const { mainWindow, unlockedEpoch, onChange, clock } = ports;
  let wasWanted = false;
  /** Ends the wait for the window to come up; null without one. */
  let stopWaiting: (() => void) | null = null;
  /** In which unlocked epoch the page failed; it means nothing in another one. */
  let failedIn: number | null = null;

  const removals = [
    mainWindow.onMade(watch),
    mainWindow.onShown(() => {
      endWait();
      onChange();
    }),
  ];

  function endWait() {
    stopWaiting?.();
    stopWaiting = null;
  }

  function fail() {
    failedIn = unlockedEpoch();
    endWait();
    if (failedIn !== null) onChange();
  }

  function watch(window: Window) {
    window.on('close', event => {
      if (event.defaultPrevented || !safely(ports.closeIsThePersons, false)) return;
      event.preventDefault();
      ports.onClosedByPerson();
    });
    watchMainPage(window, {
      onFailed: fail,
      onLoaded() {
        failedIn = null;
        onChange();
      },
      onSignedOut: ports.onSignedOut,
    });
  }

  return Object.freeze({
    /** After every order to show or hide it; true: it is wanted, and not on the screen yet. */
    isOnItsWay(isWanted: boolean): boolean {
      const isNew = isWanted && !wasWanted;
      wasWanted = isWanted;
      if (!isWanted || safely(mainWindow.windowShown, true)) endWait();
      else if (isNew) stopWaiting ??= clock.after(OPENING_CARD_MAX_MS, fail);
      return stopWaiting !== null;
    },
    hasFailed: () => failedIn !== null && failedIn === unlockedEpoch(),
    forgetFailure() {
      failedIn = null;
    },
    dispose() {
      endWait();
      for (const remove of removals) remove();
    },
  });
}
