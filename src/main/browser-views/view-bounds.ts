import type { Bounds, Size } from '../../platform/windows.ts';
import { type Fields, isFiniteNumber } from '../../shared/strict-read.ts';
import type { CssBounds } from './view-record.ts';

/** Null unless all four are numbers. */
export function readCssBounds({ x, y, width, height }: Fields): CssBounds | null {
  const areNumbers =
    isFiniteNumber(x) && isFiniteNumber(y) && isFiniteNumber(width) && isFiniteNumber(height);
  return areNumbers ? { x, y, width, height } : null;
}

/** The window host ends with a view that is too large to be painted. */
const MOST_PIXELS = 8192;

/**
 * Where a view stands in its window, in whole pixels; null when nothing of it would be seen. Its
 * corner may lie outside, so that the page is not laid out anew while it scrolls out of sight.
 */
export function safeBounds(
  { x, y, width, height }: CssBounds,
  zoom: number,
  host: Size,
): Bounds | null {
  if (width < 1 || height < 1 || width * zoom < 1 || height * zoom < 1) return null;
  // Each edge by itself, so that views beside each other leave no gap.
  const right = Math.min(Math.max(1, host.width), Math.round((x + width) * zoom));
  const bottom = Math.min(Math.max(1, host.height), Math.round((y + height) * zoom));
  const left = Math.max(right - MOST_PIXELS, Math.round(x * zoom));
  const top = Math.max(bottom - MOST_PIXELS, Math.round(y * zoom));
  if (right <= Math.max(0, left) || bottom <= Math.max(0, top)) return null;
  return { x: left, y: top, width: right - left, height: bottom - top };
}
