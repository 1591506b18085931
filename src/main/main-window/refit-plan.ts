import type { Display } from '../../platform/displays.ts';
import type { Bounds } from '../../platform/windows.ts';
import { inside, intersectionArea } from '../utils/rectangles.ts';

/** A window that covers so much of two displays was laid across them on purpose. */
const SPAN_COVERAGE_FRACTION = 0.5;
const TOLERATED_OVERHANG = 16;

/**
 * Where a window is to stand that the displays have no room for as it is; null: it may stay. One
 * that no display shows any more goes to the `refuge`.
 */
export function planDisplayRefit(
  window: Bounds,
  displays: readonly Display[],
  refuge: Display | null = null,
) {
  if (window.width <= 0 || window.height <= 0) return null;
  const shared = displays
    .map(display => ({ display, area: intersectionArea(window, display.bounds) }))
    .filter(({ area }) => area > 0);
  const covered = shared.filter(
    ({ display: { bounds }, area }) =>
      area >= SPAN_COVERAGE_FRACTION * bounds.width * bounds.height,
  );
  if (covered.length > 1) return null;
  const largest = shared.reduce<(typeof shared)[number] | null>(
    (best, next) => (best === null || next.area > best.area ? next : best),
    null,
  );
  const display =
    shared.find(({ display: { bounds } }) => holdsCentre(bounds, window))?.display ??
    largest?.display ??
    refuge;
  if (display === null) return null;
  const { bounds, workArea } = display;
  /** How far the window reaches past its display. */
  const overhang = {
    x: past(window.x, window.width, bounds.x, bounds.width),
    y: past(window.y, window.height, bounds.y, bounds.height),
  };
  if (overhang.x <= TOLERATED_OVERHANG && overhang.y <= TOLERATED_OVERHANG) return null;
  return { target: inside(workArea, window), overhang, display };
}

function holdsCentre(display: Bounds, { x, y, width, height }: Bounds): boolean {
  const [across, down] = [x + width / 2, y + height / 2];
  return (
    across >= display.x &&
    across < display.x + display.width &&
    down >= display.y &&
    down < display.y + display.height
  );
}

function past(from: number, length: number, least: number, room: number): number {
  return Math.max(0, least - from) + Math.max(0, from + length - (least + room));
}
