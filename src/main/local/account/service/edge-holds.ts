import type { EdgeFamily } from './account-service.ts';

const EDGE_HOLD_FIRST_MS = 60_000;
const EDGE_HOLD_MAX_MS = 900_000;

/**
 * Keeps requests back after the edge before the service refused one: each further refusal in a row
 * doubles the wait, so that a busy network is not made busier.
 */
export function edgeHolds(now: () => number) {
  const until = new Map<EdgeFamily, number>();
  let refusedInRow = 0;

  function endOf(family: EdgeFamily): number {
    const end = until.get(family) ?? 0;
    // No hold lasts that long: the computer's clock was put back since.
    return end - now() > EDGE_HOLD_MAX_MS ? 0 : end;
  }

  return Object.freeze({
    /** Whole seconds until a request of this family may leave, or null when it may at once. */
    secondsLeft(family: EdgeFamily) {
      const left = Math.max(endOf('requests'), endOf(family)) - now();
      return left > 0 ? Math.ceil(left / 1000) : null;
    },
    /** Answers for how many seconds the family is held now. */
    refused(family: EdgeFamily) {
      const hold = Math.min(EDGE_HOLD_FIRST_MS * 2 ** refusedInRow, EDGE_HOLD_MAX_MS);
      refusedInRow += 1;
      until.set(family, Math.max(endOf(family), now() + hold));
      return hold / 1000;
    },
    /** The edge let a request through. */
    passed() {
      refusedInRow = 0;
    },
  });
}
