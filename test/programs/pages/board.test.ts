import { expect, test } from 'vitest';
import { visibleCards } from '../../../programs/pages/app/board.ts';

test.each([
  ['at the start', { above: -9, height: 50, width: 72 }, { columns: 4, from: 0, to: 20 }],
  ['far down', { above: 14_000, height: 50, width: 72 }, { columns: 4, from: 3992, to: 4024 }],
  ['on a narrow page', { above: 0, height: 28, width: 16 }, { columns: 1, from: 0, to: 4 }],
])('only the cards around the screen are drawn %s', (_, screen, visible) => {
  expect(visibleCards(screen)).toEqual(visible);
});
