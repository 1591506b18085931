/*
 * Checks how a requested view rectangle is scaled by zoom and cut to an 800 by 600 window, or
 * refused with null.
 */
import { expect, test } from 'vitest';
import { safeBounds } from '../../../src/main/browser-views/view-bounds.ts';

const HOST = { width: 800, height: 600 };

// Edges are rounded, not sizes: at zoom 1.25 the left edge 0.625 becomes 1 and the right edge
// 42.25 becomes 42, giving width 41.
test.each([
  ['beyond the corner', [-20, 10, 100, 50], 1, [-20, 10, 100, 50]],
  ['cut at the edge', [700, 0, 300, 100], 1, [700, 0, 100, 100]],
  ['outside', [900, 0, 100, 100], 1, null],
  ['left of the window', [-100, 0, 100, 100], 1, null],
  ['enlarged', [10, 10, 100, 100], 1.5, [15, 15, 150, 150]],
  ['beside another without a gap', [0.5, 0, 33.3, 10], 1.25, [1, 0, 41, 13]],
  ['larger than can be painted', [-99999, 0, 1e300, 9999], 1, [800 - 8192, 0, 8192, 600]],
  ['too narrow', [0, 0, 0.5, 10], 4, null],
  ['too narrow at this zoom', [0, 0, 3, 10], 0.25, null],
] as const)('a view %s', (_, [x, y, width, height], zoom, expected) => {
  const bounds = safeBounds({ x, y, width, height }, zoom, HOST);
  expect(bounds && [bounds.x, bounds.y, bounds.width, bounds.height]).toEqual(expected);
});
