import { type Clock, systemClock, within } from '../../shared/timers.ts';

export type RadioFailureCode =
  | 'aborted'
  | 'blocked-by-site-filter'
  | 'insecure-station-blocked'
  | 'network'
  | 'unsupported-format';

/** A page only ever sees the code; the detail is for whoever looks into a fault. */
export class RadioFailure extends Error {
  readonly code: RadioFailureCode;
  readonly detail: string;

  constructor(code: RadioFailureCode, detail: string) {
    super(`${code}: ${detail}`);
    this.name = 'RadioFailure';
    this.code = code;
    this.detail = detail;
  }
}

export function refuse(code: RadioFailureCode, detail: string): never {
  throw new RadioFailure(code, detail);
}

export function throwIfAborted(signal: AbortSignal): void {
  if (signal.aborted) refuse('aborted', 'cancelled');
}

/** Waits until the operation settles or the signal fires; neither stops the operation itself. */
export async function raceRadioAbort<T>(operation: Promise<T>, signal: AbortSignal): Promise<T> {
  const raced = await within(operation, Number.POSITIVE_INFINITY, { signal });
  return raced.end === 'done' ? raced.value : refuse('aborted', 'cancelled');
}

export async function raceRadioDeadline<T>(
  operation: Promise<T>,
  ms: number,
  signal: AbortSignal,
  onTimeout: () => Error,
  clock: Clock = systemClock,
): Promise<T> {
  const raced = await within(operation, Math.max(0, ms), { clock, signal });
  if (raced.end === 'late') throw onTimeout();
  return raced.end === 'done' ? raced.value : refuse('aborted', 'cancelled');
}
