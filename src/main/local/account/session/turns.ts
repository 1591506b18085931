import { type Clock, wait } from '../../../../shared/timers.ts';

/**
 * Who waits between two tries gives way to a sign-out, a new chain of sessions or the stop. Work
 * notes its turn when it is asked for, and ends once that turn is over.
 */
export interface Turns {
  /** Aborts when the turn is over; after the stop there is none that isn't. */
  readonly current: AbortSignal;
  readonly stopped: boolean;
  giveWay(): void;
  stop(): void;
  /** Whether the whole time passed within the turn. */
  pause(ms: number, turn: AbortSignal): Promise<boolean>;
}

export function turns(clock: Clock): Turns {
  let turn = new AbortController();
  let stopped = false;
  return Object.freeze({
    get current() {
      return turn.signal;
    },
    get stopped() {
      return stopped;
    },
    giveWay() {
      if (stopped) return;
      const over = turn;
      turn = new AbortController();
      over.abort();
    },
    stop() {
      stopped = true;
      turn.abort();
    },
    pause: (ms: number, signal: AbortSignal) => wait(clock, Math.max(0, Math.round(ms)), signal),
  });
}
