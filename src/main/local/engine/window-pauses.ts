import { type IntervalHistogram, monitorEventLoopDelay } from 'node:perf_hooks';
import { safely } from '../../../shared/guarded.ts';
import { systemClock, wait } from '../../../shared/timers.ts';

const RESOLUTION_MS = 20;

/** Measures for how long the windows could not answer at the longest, because this side was busy. */
export function watchWindowPauses({
  monitor = () => monitorEventLoopDelay({ resolution: RESOLUTION_MS }),
}: {
  readonly monitor?: () => Pick<IntervalHistogram, 'enable' | 'disable' | 'max'>;
} = {}) {
  const histogram = safely(() => {
    const made = monitor();
    made.enable();
    return made;
  }, null);

  const read = async () => {
    if (!histogram) return null;
    // A pause that is just ending is recorded only at the next samples.
    await wait(systemClock, 2 * RESOLUTION_MS);
    safely(() => histogram.disable(), undefined);
    /** In nanoseconds. */
    const { max } = histogram;
    return Number.isFinite(max) && max > 0 ? Math.round(max / 1_000_000) : 0;
  };
  let reading: Promise<number | null> | null = null;
  return Object.freeze({
    /** The longest pause in milliseconds, null when it could not be measured. */
    stop() {
      reading ??= read();
      return reading;
    },
  });
}

export function pauseText(longestMs: number | null): string {
  return longestMs === null
    ? 'longest window pause not measured'
    : `longest window pause ${longestMs} ms`;
}
