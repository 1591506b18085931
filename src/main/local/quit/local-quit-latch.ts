import { type Log, safely } from '../../../shared/guarded.ts';

interface QuitLatchPorts {
  readonly setTimer: (run: () => void, ms: number) => unknown;
  readonly log: Log;
  /** True only when no page may still ask about unsaved work. */
  readonly nothingCanRefuse: () => boolean;
  /** The quit begins: windows may close. */
  readonly release: () => void;
  /** The quit was called off: windows guard their close again. */
  readonly holdAgain: () => void;
  readonly closeEveryWindow: () => void;
  readonly quit: () => void;
  readonly stopAndEnd: () => void;
  readonly graceMs?: number | undefined;
  readonly nextTask?: ((run: () => void) => void) | undefined;
}

/**
 * Watches that a quit which began also goes on. A window that keeps it from the will-quit either
 * has a person behind it, then the quit is called off, or is stuck, then it is closed by force.
 */
export function createQuitLatch(ports: QuitLatchPorts) {
  const { setTimer, log, graceMs = 4000 } = ports;
  const nextTask = ports.nextTask ?? (run => setTimer(run, 0));
  let latched = false;
  let reached = false;
  let attempt = 0;
  let forced = false;
  let ended = false;
  let asked = false;

  const step = (name: string, run: () => void) => {
    try {
      run();
    } catch {
      log(`quit: ${name} failed: LOCAL_QUIT_STEP_FAILED`);
    }
  };

  function askNow() {
    asked = false;
    if (!latched && !reached) step('quit', ports.quit);
  }

  function later(ms: number, run: () => void) {
    const own = attempt;
    setTimer(() => {
      if (!reached && own === attempt) run();
    }, ms);
  }

  function callOff() {
    latched = false;
    step('hold again', ports.holdAgain);
  }

  function lastResort() {
    if (ended) return;
    ended = true;
    log('the quit did not close Kelvora; it is stopped and ended: LOCAL_QUIT_LAST_RESORT');
    step('stop and end', ports.stopAndEnd);
  }

  function held() {
    if (safely(ports.nothingCanRefuse, false) !== true) {
      log('the quit did not go on; Kelvora stays open: LOCAL_QUIT_NOT_FINISHED');
      callOff();
      return;
    }
    if (forced) {
      lastResort();
      return;
    }
    forced = true;
    log('a window kept Kelvora from closing; its windows were closed: LOCAL_QUIT_HELD_BY_A_WINDOW');
    // The quit asked below raises a before-quit of its own; its timers then lead to the last resort.
    later(graceMs, lastResort);
    step('close every window', ports.closeEveryWindow);
    step('quit', ports.quit);
  }

  return Object.freeze({
    quitting: () => latched,

    requestQuit() {
      if (latched || reached || asked) return;
      asked = true;
      try {
        nextTask(askNow);
      } catch {
        log('quit: the quit could not wait for a new task: LOCAL_QUIT_STEP_FAILED');
        askNow();
      }
    },

    beforeQuit(event: { readonly defaultPrevented: boolean }) {
      if (reached) return;
      latched = true;
      attempt += 1;
      step('release', ports.release);
      // Only on the next task have all other listeners of this event said whether they prevent it.
      later(0, () => {
        if (safely(() => event.defaultPrevented, false)) callOff();
        else later(graceMs, held);
      });
    },

    willQuit() {
      reached = true;
      latched = true;
    },
  });
}
