import { type BackoffTiming, backoffDelay } from '../../../../shared/backoff.ts';
import { type Clock, within } from '../../../../shared/timers.ts';

const LONGEST_WAIT_SECONDS = 3600;

/** The work's result; the fallback when it fails or takes longer, though it then goes on. */
export async function resultWithin<T>(
  work: Promise<T>,
  ms: number,
  fallback: T,
  clock: Clock,
): Promise<T> {
  const raced = await within(work, Math.max(0, ms), { clock }).catch(() => null);
  return raced?.end === 'done' ? raced.value : fallback;
}

/** A wait as it is told to whoever asked: in whole seconds, of which there is at least one. */
export function retrySeconds(ms: number): number {
  return Math.min(LONGEST_WAIT_SECONDS, Math.max(1, Math.ceil(ms / 1000)));
}

/** How long no further renewal goes out; never less than the provider asked for. */
export function backoffDelayMs(
  failuresInARow: number,
  timing: BackoffTiming,
  random: number,
  retryAfterSeconds: number | null,
): number {
  const delay = backoffDelay(failuresInARow, timing, random);
  return Math.min(LONGEST_WAIT_SECONDS * 1000, Math.max(delay, (retryAfterSeconds ?? 0) * 1000));
}
