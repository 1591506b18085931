import { isFiniteNumber } from '../../shared/strict-read.ts';

export const MIN_SCALE = 0.25;
export const MAX_SCALE = 1.5;

/** The nearest zoom that the shell's windows can show; null for what is no number. */
export function shownZoom(factor: unknown): number | null {
  return isFiniteNumber(factor) ? Math.min(MAX_SCALE, Math.max(MIN_SCALE, factor)) : null;
}
