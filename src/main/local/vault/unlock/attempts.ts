import { oneOf, parseJson, type Read, readRecord, whole } from '../../../../shared/strict-read.ts';

/** Wrong PINs in a row and the wait that they earned. */
export type Attempts = Read<typeof ATTEMPTS>;

export function attemptsAfter(failures: number, now: number): Attempts {
  return { v: 1, failures, notBeforeMs: now + waitAfterFailures(failures), writtenAtMs: now };
}

/**
 * The count as it holds now. Neither a lost counter nor a clock set back shortens a wait: each
 * starts one anew.
 */
export function attemptsNow(stored: Attempts | null, now: number): Attempts {
  if (stored === null) return attemptsAfter(FAILURES_OF_A_LOST_COUNTER, now);
  return stored.writtenAtMs > now ? attemptsAfter(stored.failures, now) : stored;
}

/** Whole seconds still to wait; a started one counts. */
export function secondsToWait({ notBeforeMs }: Attempts, now: number): number {
  return Math.max(0, Math.ceil((notBeforeMs - now) / 1000));
}

function waitAfterFailures(failures: number): number {
  if (!(failures >= FIRST_WAIT) || !Number.isFinite(failures)) return 0;
  const seconds = WAITS[Math.floor(failures) - FIRST_WAIT] ?? LONGEST_WAIT;
  return seconds * 1000;
}

export function readAttempts(bytes: Uint8Array): Attempts | null {
  return readRecord(parseJson(bytes), ATTEMPTS);
}

const ATTEMPTS = {
  v: oneOf([1]),
  failures: whole(0, 1_000_000),
  /** No attempt is tested before this time. */
  notBeforeMs: whole(0),
  writtenAtMs: whole(0),
};

const FAILURES_OF_A_LOST_COUNTER = 9;
/** In seconds, from the fifth failure on. */
const WAITS = [30, 60, 300, 900, 1800];
const FIRST_WAIT = 5;
const LONGEST_WAIT = 3600;
