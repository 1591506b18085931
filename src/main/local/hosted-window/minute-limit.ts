const MINUTE_MS = 60_000;

/** Lets no more than `most` begin within a minute: answers 0, or the seconds to wait. */
export type MinuteLimit = (nowMs: number, most: number) => number;

export function minuteLimit(): MinuteLimit {
  let starts: readonly number[] = [];
  return (nowMs, most) => {
    starts = starts.filter(start => nowMs - start < MINUTE_MS);
    const [oldest] = starts;
    if (oldest !== undefined && starts.length >= most) {
      return Math.ceil((oldest + MINUTE_MS - nowMs) / 1000);
    }
    starts = [...starts, nowMs];
    return 0;
  };
}
