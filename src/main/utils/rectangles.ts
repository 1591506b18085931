import { overlap } from '../../platform/displays.ts';
import type { Bounds, Size } from '../../platform/windows.ts';

/** The smallest rectangle that holds them all. */
export function around(areas: readonly Bounds[]): Bounds {
  const x = Math.min(...areas.map(area => area.x));
  const y = Math.min(...areas.map(area => area.y));
  const right = Math.max(...areas.map(area => area.x + area.width));
  const bottom = Math.max(...areas.map(area => area.y + area.height));
  return { x, y, width: right - x, height: bottom - y };
}

/** No larger than the area, and wholly on it. */
export function inside(area: Bounds, window: Bounds): Bounds {
  const width = Math.max(1, Math.min(window.width, area.width));
  const height = Math.max(1, Math.min(window.height, area.height));
  return shiftedInto(area, { ...window, width, height });
}

export function inMiddleOf(area: Bounds, { width, height }: Size): Bounds {
  return {
    x: area.x + Math.round((area.width - width) / 2),
    y: area.y + Math.round((area.height - height) / 2),
    width,
    height,
  };
}

/** As large as it is; at the beginning of an area that has too little room for it. */
export function shiftedInto(area: Bounds, { x, y, width, height }: Bounds): Bounds {
  return {
    x: Math.max(area.x, Math.min(x, area.x + area.width - width)),
    y: Math.max(area.y, Math.min(y, area.y + area.height - height)),
    width,
    height,
  };
}

export function intersectionArea(a: Bounds, b: Bounds): number {
  return Math.max(0, overlap(a, b));
}

export function isSamePlace(a: Bounds, b: Bounds): boolean {
  return a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;
}
