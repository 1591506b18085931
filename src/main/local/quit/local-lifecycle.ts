import type { Application } from '../../../platform/application.ts';
import type { Presence } from '../../../platform/presence.ts';
import { type Log, safely } from '../../../shared/guarded.ts';
import { type Clock, systemClock, within } from '../../../shared/timers.ts';

type StopReason = 'quit' | 'shutdown';

/** How the ordered stop went; only a person's quit that ended clean may install an update. */
export interface StopResult {
  readonly reason: StopReason;
  readonly ended: 'clean' | 'deadline' | 'rejected';
}

export type LifecycleBinding = ReturnType<typeof bindSupervisorToLifecycle>;

/** May install a pending update once everything is stopped; its signal ends the try. */
export type UpdateAtQuit = (binding: LifecycleBinding, signal: AbortSignal) => Promise<unknown>;

export interface LifecycleOptions {
  readonly supervisor: {
    stop(reason: StopReason): Promise<unknown>;
    killAllNow(): void;
  };
  readonly app: Pick<Application, 'on' | 'quit' | 'exit'>;
  readonly presence: Pick<Presence, 'on'>;
  readonly process: { on(event: 'exit', listener: () => void): unknown };
  readonly stopDeadlineMs?: number | undefined;
  readonly beforeQuitDeadlineMs?: number | undefined;
  readonly finalQuitGraceMs?: number | undefined;
  readonly log?: Log | undefined;
  /** Counts of the windows still there, for the log line of a quit that did not end. */
  readonly quitWitness?: (() => string) | undefined;
  /** False after a removal: an update would write into what is being deleted. */
  readonly mayUpdate?: (() => boolean) | undefined;
  readonly beforeQuit?: UpdateAtQuit | undefined;
  readonly clock?: Clock | undefined;
}

/** Holds the platform's quit until the ordered stop has ended, and ends the process if it must. */
export function bindSupervisorToLifecycle(options: LifecycleOptions) {
  const { supervisor, app, clock = systemClock, log = () => {} } = options;
  const stopDeadlineMs = options.stopDeadlineMs ?? 10_000;
  const beforeQuitDeadlineMs = options.beforeQuitDeadlineMs ?? 45_000;
  const finalQuitGraceMs = options.finalQuitGraceMs ?? 5_000;

  let stop: Promise<StopResult> | null = null;
  let stopFinished = false;
  let sequence: 'none' | 'running' | 'done' = 'none';
  let hook: AbortController | null = null;
  let sessionEnded = false;
  let quitting = false;
  let cancelFinal: (() => void) | null = null;
  const late = { beforeQuits: 0, willQuit: false };

  const killRest = () => safely(() => supervisor.killAllNow(), undefined);

  async function stopOnce(reason: StopReason): Promise<StopResult> {
    const ended = await stopWithin(reason);
    stopFinished = true;
    return Object.freeze({ reason, ended });
  }

  async function stopWithin(reason: StopReason): Promise<StopResult['ended']> {
    try {
      const work = Promise.resolve(supervisor.stop(reason));
      const { end } = await within(work, stopDeadlineMs, { clock });
      if (end === 'done') return 'clean';
      log(
        `the stop did not end within ${stopDeadlineMs} ms: what was left was ended: LOCAL_STOP_DEADLINE`,
      );
      killRest();
      return 'deadline';
    } catch {
      log('the stop failed: what was left was ended: LOCAL_STOP_FAILED');
      killRest();
      return 'rejected';
    }
  }

  function stopFor(reason: StopReason): Promise<StopResult> {
    stop ??= stopOnce(reason);
    return stop;
  }

  async function quitInOrder() {
    sequence = 'running';
    const { reason } = await stopFor('quit');
    const mayUpdate = reason === 'quit' && !sessionEnded && (options.mayUpdate?.() ?? true);
    if (options.beforeQuit && mayUpdate) await runHook(options.beforeQuit);
    sequence = 'done';
    armFinal();
    // At once: with all stopped nothing else may keep the process for a timer.
    app.quit();
  }

  async function runHook(run: UpdateAtQuit) {
    const abort = new AbortController();
    hook = abort;
    try {
      const work = Promise.resolve(run(binding, abort.signal));
      await within(work, beforeQuitDeadlineMs, { clock, signal: abort.signal });
    } catch {
      // An update that cannot be installed now waits for the next quit.
    }
    abort.abort();
    hook = null;
  }

  function armFinal() {
    if (cancelFinal || quitting) return;
    cancelFinal = clock.after(finalQuitGraceMs, () => {
      log('the quit did not end Kelvora after its stop: LOCAL_QUIT_ENDED_BY_EXIT');
      if (options.quitWitness) log(witnessLine(options.quitWitness, late));
      app.exit(0);
    });
  }

  function endSession(): Promise<StopResult> {
    sessionEnded = true;
    hook?.abort();
    return stopFor('shutdown');
  }

  const binding = Object.freeze({
    /** Null before any stop began. */
    stopping: () => stop,
    /** Stops everything, or waits for the stop under way; nobody is asked and nothing is installed. */
    endSession,
  });

  app.on('will-quit', event => {
    if (sequence === 'done') {
      late.willQuit = true;
      return;
    }
    if (stopFinished && sequence === 'none') return;
    event.preventDefault();
    if (sequence === 'none') void quitInOrder();
  });
  app.on('before-quit', () => {
    if (sequence === 'done') late.beforeQuits += 1;
  });
  app.on('quit', () => {
    quitting = true;
    cancelFinal?.();
  });
  options.presence.on('shutdown', () => void endSession());
  options.process.on('exit', () => {
    if (!stopFinished) killRest();
  });
  return binding;
}

const WITNESS = /^[a-z0-9 =-]{0,300}$/;

function witnessLine(
  witness: () => string,
  late: { readonly beforeQuits: number; readonly willQuit: boolean },
): string {
  const told = safely(witness, 'unread');
  const text = typeof told === 'string' && WITNESS.test(told) ? told : 'unread';
  const willQuit = late.willQuit ? 'yes' : 'no';
  return `quit witness: before-quit=${late.beforeQuits} will-quit=${willQuit} ${text}`.trimEnd();
}
