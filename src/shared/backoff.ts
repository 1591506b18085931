export interface BackoffTiming {
  readonly backoffBaseMs: number;
  readonly backoffCapMs: number;
}

/** Twice as long after each further failure, up to the cap; at random up to half of it less. */
export function backoffDelay(
  failuresInARow: number,
  { backoffBaseMs, backoffCapMs }: BackoffTiming,
  random: number,
): number {
  const doublings = Math.max(failuresInARow - 1, 0);
  return Math.min(backoffCapMs, backoffBaseMs * 2 ** doublings) * (0.5 + random / 2);
}
