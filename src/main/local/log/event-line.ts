/** What a subsystem tells of itself: words of its own and numbers, nothing from outside. */
export interface LoggedEvent {
  readonly event: string;
  readonly provider?: string | undefined;
  readonly code?: string | undefined;
  readonly count?: number | undefined;
  readonly ms?: number | undefined;
}

/** The words of an event after who tells it; what it does not carry is left out. */
export function eventLine(
  teller: string,
  { event, provider, code, count, ms }: LoggedEvent,
): string {
  const counted = count === undefined ? '' : `count=${count}`;
  const lasted = ms === undefined ? '' : `ms=${ms}`;
  return [teller, event, provider, code, counted, lasted].filter(Boolean).join(' ');
}
