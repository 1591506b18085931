import { type Clock, every } from '../../../../shared/timers.ts';
import type { HealthPolicy } from '../child-definition.ts';

export type HealthWatch = ReturnType<typeof watchHealth>;

interface HealthWatchOptions {
  readonly policy: HealthPolicy;
  readonly clock: Clock;
  readonly nextId: () => number;
  /** False when the ping could not be sent. */
  readonly ping: (id: number) => boolean;
  readonly onUnhealthy: () => void;
}

/** Pings a program until it misses too many answers in a row. */
export function watchHealth({
  policy: { intervalMs, timeoutMs, maxMisses = 3 },
  clock,
  nextId,
  ping,
  onUnhealthy,
}: HealthWatchOptions) {
  /** By its id, how each ping's time-out is cancelled. */
  const waiting = new Map<number, () => void>();
  let misses = 0;

  const stopPings = every(clock, intervalMs, () => {
    const id = nextId();
    const late = () => answered(id, false);
    waiting.set(id, clock.after(timeoutMs, late));
    if (!ping(id)) late();
  });
  function answered(id: number, ok: boolean) {
    const cancel = waiting.get(id);
    if (!cancel) return;
    cancel();
    waiting.delete(id);
    misses = ok ? 0 : misses + 1;
    if (misses < maxMisses) return;
    stop();
    onUnhealthy();
  }
  function stop() {
    stopPings();
    for (const cancel of waiting.values()) cancel();
    waiting.clear();
  }
  return Object.freeze({ answered, stop });
}
