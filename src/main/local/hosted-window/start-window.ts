const MINUTE_MS = 60_000;

/** Counts what began within the last minute. */
export interface StartWindow {
  /** Counts one more; where there were as many already, answers the seconds to wait instead of 0. */
  take(nowMs: number, most: number): number;
}

export function startWindow(): StartWindow {
  let starts: readonly number[] = [];
  return Object.freeze({
    take(nowMs: number, most: number) {
      starts = starts.filter(start => nowMs - start < MINUTE_MS);
      const [oldest] = starts;
      if (oldest !== undefined && starts.length >= most) {
        return Math.ceil((oldest + MINUTE_MS - nowMs) / 1000);
      }
      starts = [...starts, nowMs];
      return 0;
    },
  });
}
