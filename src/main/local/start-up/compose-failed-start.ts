/*
 * Joins the watch over the application's state to the box that reports a failed start. The watch
 * receives the state and its changes, asks whether a window already shows the failure, and has the
 * box and the ending of the program at hand as functions.
 */
import type { LocalApplication } from '../application/local-application.ts';
import { failureSeen, watchFailedStart } from '../quit/failed-start/failed-start-watch.ts';
import { failureSentence, showStartFailure } from '../quit/failed-start/start-failure-box.ts';
import type { WindowsController } from '../windows/windows-controller.ts';
import type { ShellGround } from './shell-ground.ts';

interface Others {
  readonly application: LocalApplication;
  readonly windows: WindowsController;
}

/** A start that fails is told in a box when no window tells of it. */
export function composeFailedStart(
  { desktop, quitRoad, log }: ShellGround,
  { application, windows }: Others,
): void {
  watchFailedStart({
    state: application.current,
    onState: application.onState,
    failureShown: () => failureSeen(windows.currentView(), windows.cover.window()),
    show(code) {
      // Read when the box is about to be shown, so sentence and language come from one and the
      // same state.
      const state = application.current();
      const { language } = state;
      return showStartFailure(desktop, {
        sentence: failureSentence(code, language, state),
        language,
      });
    },
    end: quitRoad.endFailedStart,
    log,
  });
}
