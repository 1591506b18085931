import { type Clock, wait } from '../../../../shared/timers.ts';

export type Turns = ReturnType<typeof turns>;

/**
 * Who waits between two tries gives way to a sign-out, a new chain of sessions or the stop. Work
 * notes its turn when it is asked for, and ends once that turn is over.
 */
export function turns(clock: Clock) {
  let turn = new AbortController();
  let stopped = false;
  return Object.freeze({
    /** Aborts when the turn is over; after the stop there is none that isn't. */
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
    /** Whether the whole time passed within the turn. */
    pause: (ms: number, signal: AbortSignal) => wait(clock, Math.max(0, Math.round(ms)), signal),
  });
}
