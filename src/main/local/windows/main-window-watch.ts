import type { Window } from '../../../platform/windows.ts';
import { safely } from '../../../shared/guarded.ts';
import { together } from '../../../shared/queues.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { MainWindowPort } from '../../desktop-shell/main-window-port.ts';
import { watchMainPage } from './local-page-watch.ts';

/** Mostly the workspace comes sooner; drawing another card for a moment would hold it up. */
const OPENING_CARD_AFTER_MS = 1000;
/** A card that says for longer that the workspace opens would not be believed. */
const OPENING_CARD_MAX_MS = 120_000;
/** A lost page is loaded anew at once, in its place; only when it stays away a card takes that. */
const LOST_PAGE_COMES_BACK_MS = 2000;

interface MainWindowWatchPorts {
  readonly mainWindow: Pick<MainWindowPort, 'native' | 'onMade' | 'onShown'>;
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
  let isLate = false;
  /** Ends the wait for the window to come up; null without one. */
  let stopWaiting: (() => void) | null = null;
  /** In which unlocked epoch the page failed; it means nothing in another one. */
  let failedIn: number | null = null;

  const removals = [mainWindow.onMade(watch), mainWindow.onShown(waitIsOver)];

  /** Also while it is minimized. */
  const isThere = () => mainWindow.native()?.isVisible() === true;

  function endWait() {
    stopWaiting?.();
    stopWaiting = null;
  }

  function wait() {
    isLate = false;
    stopWaiting = together([
      clock.after(OPENING_CARD_AFTER_MS, () => {
        isLate = true;
        onChange();
      }),
      clock.after(OPENING_CARD_MAX_MS, waitIsOver),
    ]);
  }

  function waitIsOver() {
    endWait();
    onChange();
  }

  function watch(window: Window) {
    const madeIn = unlockedEpoch();
    /** A lock takes the window away, and its page may have something to say until it is gone. */
    const unlessReplaced = (run: () => void) => () => {
      if (unlockedEpoch() === madeIn) run();
    };
    let stopHoping = () => {};
    const fail = unlessReplaced(() => {
      failedIn = madeIn;
      onChange();
    });
    window.on('close', event => {
      if (event.defaultPrevented || !safely(ports.closeIsThePersons, false)) return;
      event.preventDefault();
      ports.onClosedByPerson();
    });
    watchMainPage(window, {
      onFailed(kind) {
        stopHoping();
        if (kind === 'renderer-gone') stopHoping = clock.after(LOST_PAGE_COMES_BACK_MS, fail);
        else fail();
      },
      onLoaded: unlessReplaced(() => {
        stopHoping();
        failedIn = null;
        onChange();
      }),
      onSignedOut: unlessReplaced(ports.onSignedOut),
    });
  }

  return Object.freeze({
    /** After every order to show or hide it; null: it is on the screen, or not wanted. */
    onItsWay(isWanted: boolean): 'soon' | 'late' | null {
      const isNew = isWanted && !wasWanted;
      wasWanted = isWanted;
      if (!isWanted || safely(isThere, true)) endWait();
      else if (isNew && stopWaiting === null) wait();
      if (stopWaiting === null) return null;
      return isLate ? 'late' : 'soon';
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
