import type { Clock } from '../../src/shared/timers.ts';

export interface ManualClock extends Clock {
  /** Lets time pass: every timer due runs in its order, and what it started settles in between. */
  advance(ms: number): Promise<void>;
  /** The person sets the wall clock; timers do not notice. */
  setNow(ms: number): void;
  readonly waiting: number;
}

export function manualClock(start = Date.UTC(2026, 0, 1)): ManualClock {
  let elapsed = 0;
  let offset = start;
  let order = 0;
  const timers = new Map<number, { readonly at: number; readonly run: () => void }>();
  return {
    now: () => offset + elapsed,
    elapsed: () => elapsed,
    after(ms, run) {
      order += 1;
      const id = order;
      timers.set(id, { at: elapsed + Math.max(0, ms), run });
      return () => timers.delete(id);
    },
    async advance(ms) {
      const end = elapsed + ms;
      await settled();
      for (;;) {
        const due = [...timers]
          .filter(([, timer]) => timer.at <= end)
          .sort(([a, left], [b, right]) => left.at - right.at || a - b)[0];
        if (due === undefined) break;
        const [id, timer] = due;
        timers.delete(id);
        elapsed = Math.max(elapsed, timer.at);
        timer.run();
        await settled();
      }
      elapsed = end;
    },
    setNow(ms) {
      offset = ms - elapsed;
    },
    get waiting() {
      return timers.size;
    },
  };
}

/** Everything that needs no time has happened. */
export function settled(): Promise<void> {
  return new Promise(resolve => setImmediate(resolve));
}

/** All that needs no time has happened, also in the window host. */
export async function allSettled(): Promise<void> {
  for (let step = 0; step < 6; step += 1) await settled();
}
