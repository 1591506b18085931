import type { Clock } from '../../../../shared/timers.ts';
import type { RestartPolicy } from '../child-definition.ts';

export function restartBudget(
  { maxLaunches, windowMs, initialBackoffMs, maxBackoffMs }: RestartPolicy,
  clock: Clock,
) {
  let launches: readonly number[] = [];
  return Object.freeze({
    /** Launches that still count. */
    get launches() {
      return launches.length;
    },
    /** How long the next launch must wait; null when no more are allowed for now. */
    nextWait() {
      const now = clock.elapsed();
      launches = launches.filter(at => now - at < windowMs);
      if (launches.length >= maxLaunches) return null;
      if (launches.length === 0) return 0;
      return Math.min(maxBackoffMs, initialBackoffMs * 2 ** (launches.length - 1));
    },
    noteLaunch() {
      launches = [...launches, clock.elapsed()];
    },
    refill() {
      launches = [];
    },
  });
}
