export interface Clock {
  /** Wall time in milliseconds; the person may set it back. */
  now(): number;
  /** Milliseconds that only ever grow, from no particular start. */
  elapsed(): number;
  /** Runs once after the wait and never keeps the process alive; answers the cancel. */
  after(ms: number, run: () => void): () => void;
}

export const systemClock: Clock = Object.freeze({
  now: () => Date.now(),
  elapsed: () => performance.now(),
  after(ms: number, run: () => void) {
    const timer = setTimeout(run, ms);
    letGo(timer);
    return () => clearTimeout(timer);
  },
});

/** Runs again and again, each wait counted from the end of the last run. */
export function every(clock: Clock, ms: number, run: () => void): () => void {
  let cancel = clock.after(ms, turn);
  let open = true;
  function turn() {
    try {
      run();
    } finally {
      if (open) cancel = clock.after(ms, turn);
    }
  }
  return () => {
    open = false;
    cancel();
  };
}

/** A step that waits until nothing has asked for it for a while. */
export function settledStep({ after }: Pick<Clock, 'after'>, ms: number, run: () => void) {
  let cancel = () => {};
  return Object.freeze({
    later(wait = ms) {
      cancel();
      cancel = after(wait, run);
    },
    cancel: () => cancel(),
  });
}

/** Whether the whole time passed: a signal that aborts ends the wait. */
export async function wait(clock: Clock, ms: number, signal?: AbortSignal): Promise<boolean> {
  const { end } = await within(new Promise<never>(() => {}), ms, { clock, signal });
  return end === 'late' && !signal?.aborted;
}

type Raced<T> =
  | { readonly end: 'done'; readonly value: T }
  | { readonly end: 'late' }
  | { readonly end: 'aborted' };

/**
 * Waits for the work, but no longer than the limit or until the signal aborts; the limit may be
 * infinite. A failure of the work is thrown; one that comes after the race was lost is silent.
 */
export function within<T>(
  work: Promise<T>,
  ms: number,
  {
    clock = systemClock,
    signal,
  }: { readonly clock?: Clock; readonly signal?: AbortSignal | undefined } = {},
): Promise<Raced<T>> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) {
      work.catch(() => {});
      resolve({ end: 'aborted' });
      return;
    }
    const late = () => finish(() => resolve({ end: 'late' }));
    // A timer takes an infinite wait for none at all.
    const cancel = Number.isFinite(ms) ? clock.after(ms, late) : () => {};
    const abort = () => finish(() => resolve({ end: 'aborted' }));
    signal?.addEventListener('abort', abort, { once: true });
    function finish(settle: () => void) {
      cancel();
      signal?.removeEventListener('abort', abort);
      settle();
    }
    work.then(
      value => finish(() => resolve({ end: 'done', value })),
      (error: unknown) => finish(() => reject(error)),
    );
  });
}

/** A page's timers are plain numbers and hold nothing open. */
function letGo(timer: unknown) {
  if (typeof timer !== 'object' || timer === null || !('unref' in timer)) return;
  if (typeof timer.unref === 'function') timer.unref();
}
