/*
 * Wires the latch that decides about quitting to the platform's events, the bound application, its
 * windows and the ending mark. A wish to quit goes through the latch, which either releases the
 * windows or, when called off, has every preparation undone. Until bind is called, application and
 * shell are null and the callbacks must manage without them. The tail gathers marks along the way
 * and gives the last log line at process exit.
 */
import type { Desktop } from '../../../platform/desktop.ts';
import type { Log } from '../../../shared/guarded.ts';
import { systemClock } from '../../../shared/timers.ts';
import type { LocalApplication } from '../application/local-application.ts';
import {
  clearEndingMark,
  createSecondStartAnswer,
  type EndingPorts,
  reopenArguments,
  writeEndingMark,
} from '../quit/local-ending-mark.ts';
import { bindSupervisorToLifecycle } from '../quit/local-lifecycle.ts';
import { profileFolderRoad } from '../quit/local-profile-folder.ts';
import { createQuitLatch } from '../quit/local-quit-latch.ts';
import { createQuitTail } from '../quit/local-quit-tail.ts';
import type { WindowsController } from '../windows/windows-controller.ts';

type QuittingWindows = Pick<
  WindowsController,
  'bringToFront' | 'releaseForQuit' | 'holdAfterCancelledQuit'
>;

export interface QuitRoad {
  /** Quits in order; a page with unsaved work may still refuse. */
  quit(): void;
  /** Shows the profile folder once everything has ended, and quits. */
  showProfileFolder(): void;
  /** Binds the application, whose stop every quit waits for. */
  bind(application: LocalApplication, windows: QuittingWindows): void;
  /** Hears the application's own last line. */
  readonly log: Log;
}

/** From the wish to quit to the last log line; nothing else ends the program. */
export function createQuitRoad(
  desktop: Pick<Desktop, 'application' | 'windows' | 'presence' | 'outside'>,
  options: { readonly folder: string; readonly ending: EndingPorts; readonly log: Log },
): QuitRoad {
  const { application: app, windows, presence, outside } = desktop;
  const { ending, log } = options;
  const tail = createQuitTail();
  let application: LocalApplication | null = null;
  let shell: QuittingWindows | null = null;

  const folderRoad = profileFolderRoad({
    folder: options.folder,
    showItemInFolder: outside.showInFolder,
    log,
  });
  const secondStarts = createSecondStartAnswer({
    bringToFront: () => shell?.bringToFront(),
    reopenAfterEnd: () => app.relaunch({ args: reopenArguments(['', ...app.args]) }),
    log,
  });
  const latch = createQuitLatch({
    setTimer: (run, ms) => systemClock.after(ms, run),
    log,
    // True before bind and whenever the gate has no unlocked epoch. An epoch of 0 still counts as
    // unlocked, because ?? replaces only null and undefined: 0 === null is false.
    nothingCanRefuse: () => (application?.pageGate().unlockedEpoch() ?? null) === null,
    release() {
      shell?.releaseForQuit();
      secondStarts.quitting();
      // While a removal is under way no mark is written; before bind there is no application to
      // ask, so the mark is written.
      if (!application?.removalUnderWay()) writeEndingMark(ending);
    },
    holdAgain() {
      // Takes back what release did, and drops a wish to see the profile folder, so that a later
      // ordinary quit does not open it.
      shell?.holdAfterCancelledQuit();
      clearEndingMark(ending);
      secondStarts.calledOff();
      folderRoad.forget();
    },
    closeEveryWindow() {
      for (const window of windows.all()) window.destroy();
    },
    quit: app.quit,
    // The exit sits in finally, so a shutdown that rejects still ends the program. Without a bound
    // application it follows at once.
    stopAndEnd: () =>
      void (application?.shutdown() ?? Promise.resolve()).finally(() => app.exit(0)),
  });

  // The latch must hear a quit before anybody who may hold it.
  app.on('before-quit', event => {
    latch.beforeQuit(event);
    tail.mark('before-quit');
  });
  app.on('will-quit', () => {
    latch.willQuit();
    secondStarts.closing();
    tail.mark('will-quit');
  });
  app.on('second-start', secondStarts.secondStart);
  // Closing windows never ends the program: without this the platform would.
  app.on('all-windows-closed', () => {});
  // Exit listeners can do synchronous work only; anything awaited here would never finish.
  process.on('exit', () => log(tail.line()));

  return Object.freeze<QuitRoad>({
    quit: latch.requestQuit,
    showProfileFolder() {
      // Asked before the quit, so that the wish already stands when the stop reaches afterStop.
      folderRoad.ask();
      latch.requestQuit();
    },
    bind(made, controller) {
      application = made;
      shell = controller;
      bindSupervisorToLifecycle({
        supervisor: {
          // The order matters: a removal settles first, then the application shuts down, and only
          // then comes the folder, whose time the tail measures as a step.
          async stop() {
            await made.removalSettled();
            await made.shutdown();
            const end = tail.step('the folder');
            await folderRoad.afterStop();
            end();
          },
          killAllNow: made.killAllNow,
        },
        app,
        presence,
        process,
        stopDeadlineMs: 30_000,
        quitWitness: () => `windows=${windows.all().length}`,
        log,
      });
    },
    log(line) {
      log(line);
      // Matched word for word: rewording the application's last line would leave the tail unaware
      // of the stop.
      if (line === 'stopped') tail.stopped();
    },
  });
}
