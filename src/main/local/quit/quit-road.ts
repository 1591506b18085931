import type { Desktop } from '../../../platform/desktop.ts';
import { HOST_LOSSES } from '../../../platform/host.ts';
import type { Window } from '../../../platform/windows.ts';
import {
  LOCAL_PAGE_PARTITION,
  SHELL_WINDOW_PARTITION,
} from '../../../shared/contracts/local-constants.ts';
import { type Log, safely } from '../../../shared/guarded.ts';
import { once } from '../../../shared/queues.ts';
import { type Clock, systemClock } from '../../../shared/timers.ts';
import type { SettingsStores } from '../../page-gate/settings-stores.ts';
import type { LocalApplication } from '../application/local-application.ts';
import type { WindowsController } from '../windows/windows-controller.ts';
import { endFailedStart } from './failed-start/end-failed-start.ts';
import type { StartFailureChoice } from './failed-start/start-failure-box.ts';
import {
  clearEndingMark,
  createSecondStartAnswer,
  type EndingPorts,
  reopenArguments,
  writeEndingMark,
} from './local-ending-mark.ts';
import {
  bindSupervisorToLifecycle,
  type LifecycleBinding,
  type UpdateAtQuit,
} from './local-lifecycle.ts';
import { profileFolderRoad } from './local-profile-folder.ts';
import { createQuitLatch } from './local-quit-latch.ts';
import { createQuitTail } from './local-quit-tail.ts';
import type { LostWindows } from './lost-windows.ts';

export type QuitRoad = ReturnType<typeof createQuitRoad>;

interface RunningProgram {
  readonly application: Pick<
    LocalApplication,
    'onState' | 'pageGate' | 'removalSettled' | 'removalUnderWay' | 'shutdown' | 'killAllNow'
  >;
  readonly windows: QuittingWindows;
  readonly stores: Pick<SettingsStores, 'written'>;
  readonly lostWindows: Pick<LostWindows, 'count'>;
  /** Absent where the program does not update itself. */
  readonly updates?: QuittingUpdates | undefined;
}

export interface QuittingUpdates {
  /** A quit begins, which may still be called off. */
  quitStarting(): void;
  quitCalledOff(): void;
  readonly atQuit: UpdateAtQuit;
}

interface QuittingWindows
  extends Pick<WindowsController, 'releaseForQuit' | 'holdAfterCancelledQuit' | 'dispose'> {
  /** The window of the open workspace, while there is one. */
  mainWindow(): Window | null;
  /** The workspace goes out of sight, and its page keeps everything. */
  leaveWorkspace(): Promise<unknown>;
  /** Its pages are not asked about unsaved work. */
  approveQuit(): void;
}

export interface QuitRoadOptions {
  /** The profile folder. */
  readonly folder: string;
  readonly ending: EndingPorts;
  readonly process: { on(event: 'exit' | EndSignal, listener: () => void): unknown };
  readonly clock?: Clock | undefined;
  readonly log: Log;
}

/** How a terminal, a script or the system ends a program. */
const END_SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP'] as const;
type EndSignal = (typeof END_SIGNALS)[number];

/** One that loses its windows sooner, with nobody there, may lose them at every start. */
const LEAST_RUN_BEFORE_REOPENING_MS = 60_000;

/** From the wish to quit to the last log line; nothing else ends the program. */
export function createQuitRoad(
  desktop: Pick<Desktop, 'application' | 'windows' | 'presence' | 'outside'>,
  options: QuitRoadOptions,
) {
  const { application: app, windows, presence, outside } = desktop;
  const { ending, process, clock = systemClock, log } = options;
  const tail = createQuitTail();
  const begunAt = clock.elapsed();
  let running: (RunningProgram & { readonly lifecycle: LifecycleBinding }) | null = null;
  /** Somebody was there in this run, and had the workspace open. */
  let wasOpened = false;
  let bringToFront = () => {};
  /** Only at a quit that the person asked for, and that lasts: else the next start installs it. */
  let mayUpdate = true;

  const folderRoad = profileFolderRoad({
    folder: options.folder,
    showItemInFolder: outside.showInFolder,
    log,
  });
  /** The program opens again however this run ends. */
  const reopenAfterEnd = once(() => {
    mayUpdate = false;
    app.relaunch({ args: reopenArguments(['', ...app.args]) });
  });
  const secondStarts = createSecondStartAnswer({
    bringToFront: () => bringToFront(),
    reopenAfterEnd,
    log,
  });
  const latch = createQuitLatch({
    setTimer: (run, ms) => clock.after(ms, run),
    log,
    nothingCanRefuse,
    release() {
      secondStarts.quitting();
      markEnding();
      running?.windows.releaseForQuit();
      running?.updates?.quitStarting();
    },
    holdAgain() {
      clearEndingMark(ending);
      secondStarts.calledOff();
      folderRoad.forget();
      running?.windows.holdAfterCancelledQuit();
      running?.updates?.quitCalledOff();
    },
    closeEveryWindow() {
      for (const window of windows.all()) window.destroy();
    },
    quit: app.quit,
    stopAndEnd: () => void end(),
  });

  function nothingCanRefuse() {
    return (running?.application.pageGate().unlockedEpoch() ?? null) === null;
  }

  /** Quits in order; a page with unsaved work may still refuse. */
  function quit() {
    if (!latch.quitting() && nothingCanRefuse()) running?.windows.approveQuit();
    latch.requestQuit();
  }

  /** A removed workspace leaves no profile behind in which a mark could stand. */
  function markEnding() {
    if (!running?.application.removalUnderWay()) writeEndingMark(ending);
  }

  async function stop({ application, windows: shown, stores }: RunningProgram) {
    try {
      // Its page keeps what was typed last, for which everything must still run.
      await shown.leaveWorkspace().catch(() => {});
      await application.removalSettled();
      await application.shutdown();
    } finally {
      await timed("the windows' parts", () => safely(shown.dispose, undefined));
      await timed('the settings', stores.written);
      await timed('the folder', folderRoad.afterStop);
    }
  }

  async function timed(name: string, run: () => unknown) {
    const end = tail.step(name);
    await run();
    end();
  }

  function beginEnding() {
    secondStarts.closing();
    markEnding();
  }

  /** Stops everything in order and ends the process; nobody is asked. */
  async function end(code = 0) {
    beginEnding();
    await running?.lifecycle.endSession();
    app.exit(code);
  }

  /** The person sees everything vanish, and has asked for nothing of the kind. */
  function reopenAfterFault() {
    const hasLasted = clock.elapsed() - begunAt >= LEAST_RUN_BEFORE_REOPENING_MS;
    // A signal or the session's end stops everything without a quit, and takes the windows too.
    const isStopping = running?.lifecycle.stopping() != null;
    const isLeaving = latch.quitting() || isStopping || running?.application.removalUnderWay();
    if (isLeaving) return;
    mayUpdate = false;
    running?.lostWindows.count();
    if (running && (hasLasted || wasOpened)) reopenAfterEnd();
  }

  // The latch must hear a quit before anybody who may hold it.
  app.on('before-quit', event => {
    latch.beforeQuit(event);
    tail.mark('before-quit');
  });
  app.on('will-quit', () => {
    latch.willQuit();
    beginEnding();
    tail.mark('will-quit');
  });
  // Nobody is asked any more: the will-quit follows at once.
  app.on('host-lost', reason => {
    log(`the program ends: ${HOST_LOSSES[reason]}: LOCAL_WINDOWS_LOST`);
    reopenAfterFault();
  });
  app.on('second-start', secondStarts.secondStart);
  app.on('recalled', secondStarts.secondStart);
  for (const signal of END_SIGNALS) process.on(signal, () => void end());
  process.on('exit', () => log(tail.line()));

  return Object.freeze({
    quit,
    /** The same, and the program opens again. */
    restart() {
      reopenAfterEnd();
      quit();
    },
    reopenAfterEnd,
    /** Something of the program itself failed, and nobody knows what still holds. */
    endAfterFault() {
      reopenAfterFault();
      void end(1);
    },
    /** A quit is under way, and not called off. */
    quitting: latch.quitting,
    /** What comes forward from now on when the person starts the program once more. */
    bringForwardBy(next: () => void) {
      bringToFront = next;
    },
    /** Shows the profile folder once everything has ended, and quits. */
    showProfileFolder() {
      folderRoad.ask();
      quit();
    },
    /** Stops what a failed start had begun, and ends the process. */
    endFailedStart: (choice: StartFailureChoice) =>
      endFailedStart(choice, {
        stop() {
          beginEnding();
          return running?.application.shutdown();
        },
        killAllNow: () => running?.application.killAllNow(),
        relaunch: app.relaunch,
        exit: app.exit,
      }),
    /** Binds what runs: every quit waits for its stop, and for the settings on their way to disk. */
    bind(program: RunningProgram) {
      const { application, windows: shown, updates } = program;
      const lifecycle = bindSupervisorToLifecycle({
        supervisor: { stop: () => stop(program), killAllNow: application.killAllNow },
        app,
        presence,
        process,
        stopDeadlineMs: 30_000,
        quitWitness: () => windowCounts(windows.all(), shown.mainWindow()),
        mayUpdate: () => mayUpdate && !application.removalUnderWay(),
        beforeQuit:
          updates &&
          ((binding, signal) => {
            // It aborts at the end of every update, of one that hangs too.
            signal.addEventListener('abort', tail.step('the update at the quit'));
            return updates.atQuit(binding, signal);
          }),
        clock,
        log,
      });
      // Heard after whoever may hold a quit: a page that asks something stays on the screen.
      app.on('before-quit', ({ defaultPrevented }) => {
        if (!defaultPrevented) void shown.leaveWorkspace();
      });
      application.onState(({ access }) => {
        wasOpened ||= access?.state === 'unlocked';
      });
      running = { ...program, lifecycle };
    },
    /** Hears the application's own last line. */
    log(line: string) {
      log(line);
      if (line === 'stopped') tail.stopped();
    },
  });
}

/** Which windows are still there, in counts alone, for the log line of a quit that did not end. */
function windowCounts(windows: readonly Window[], main: Window | null): string {
  const live = windows.filter(window => !window.isDestroyed());
  const pages = live.map(({ page }) => page);
  const count = (partition: string) =>
    pages.filter(({ session }) => session.partition === partition).length;
  const shell = count(SHELL_WINDOW_PARTITION);
  const workspace = count(LOCAL_PAGE_PARTITION);
  const counts = {
    windows: windows.length,
    main: main === null ? 0 : 1,
    shell,
    pages: workspace,
    other: live.length - shell - workspace,
    shown: live.filter(window => window.isVisible()).length,
    crashed: pages.filter(page => page.isCrashed()).length,
    loading: pages.filter(page => page.isLoading()).length,
  };
  return Object.entries(counts)
    .map(([name, value]) => `${name}=${value}`)
    .join(' ');
}
