import { type Clock, systemClock } from '../../../../shared/timers.ts';
import type { NetworkState } from '../../parts/part.ts';

/** The time, and the chance that spreads the computers' requests over it. */
export interface Scheduler extends Clock {
  /** Uniform, from 0 and below 1. */
  random(): number;
}

export const SYSTEM_SCHEDULER: Scheduler = Object.freeze({
  ...systemClock,
  random: () => Math.random(),
});

export const ALWAYS_ONLINE: NetworkState = Object.freeze({ isOnline: () => true });
