import { type Clock, within } from '../../shared/timers.ts';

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

/** Whatever else went wrong counts as a failure of the network. */
export function asRadioFailure(error: unknown, detail: string): RadioFailure {
  return error instanceof RadioFailure ? error : new RadioFailure('network', detail);
}

export function throwIfAborted(signal: AbortSignal): void {
  if (signal.aborted) refuse('aborted', 'cancelled');
}

/** How long a step may take, and who may end it sooner. */
export interface StepLimits {
  readonly signal: AbortSignal;
  readonly timeoutMs: number;
  readonly clock: Clock;
}

/** Waits until the operation settles or the signal fires; neither stops the operation itself. */
export async function raceRadioAbort<T>(operation: Promise<T>, signal: AbortSignal): Promise<T> {
  const raced = await within(operation, Number.POSITIVE_INFINITY, { signal });
  return raced.end === 'done' ? raced.value : refuse('aborted', 'cancelled');
}

/** The same, but only for a time: that it passed is a failure of the network. */
export async function raceRadioDeadline<T>(
  operation: Promise<T>,
  { signal, timeoutMs, clock }: StepLimits,
  whenLate: string,
): Promise<T> {
  const raced = await within(operation, Math.max(0, timeoutMs), { clock, signal });
  if (raced.end === 'late') refuse('network', whenLate);
  return raced.end === 'done' ? raced.value : refuse('aborted', 'cancelled');
}
