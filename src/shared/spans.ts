/** A stretch of wall time, such as a wait or the life of a token. */
export interface Span {
  readonly from: number;
  readonly until: number;
}

export const NO_SPAN: Span = Object.freeze({ from: 0, until: 0 });

export function spanFrom(from: number, ms: number): Span {
  return { from, until: from + ms };
}

/** Nothing once the clock was set back before the beginning: else a wait might last for days. */
export function leftOf({ from, until }: Span, now: number): number {
  return now < from ? 0 : Math.max(0, until - now);
}
