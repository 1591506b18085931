/*
 * Checks the arithmetic that decides which cards of a long board are drawn and how far to scroll
 * when the number of columns changes. The range computed for a screen is fed into the other two
 * functions, so their expected numbers build on it.
 */
import { describe, expect, test } from 'vitest';
import { drawnPlaces, visibleCards, wayDown } from '../../../programs/pages/app/notes/board.ts';

const WIDE = { height: 50, width: 72 };
const NARROW = { height: 28, width: 16 };

// Rows are 14 high. Far down, 14,000 / 14 is row 1000, and with 4 columns its first card is 4000.
// Two rows more are drawn above, from 3992, and two below the last visible row, up to but not
// including 4024. A negative start counts as 0.
test.each([
  ['at the start', { above: -9, ...WIDE }, { columns: 4, first: 0, from: 0, to: 20 }],
  ['far down', { above: 14_000, ...WIDE }, { columns: 4, first: 4000, from: 3992, to: 4024 }],
  ['on a narrow page', { above: 0, ...NARROW }, { columns: 1, first: 0, from: 0, to: 4 }],
])('only the cards around the screen are drawn %s', (_, screen, visible) => {
  expect(visibleCards(screen)).toEqual(visible);
});

describe('the card that has the keyboard', () => {
  const visible = visibleCards({ above: 140, ...NARROW });
  // With one column the neighbours of 3 are 2 and 4. With two, 1 and 5 join them as the cards
  // above and below.
  const two = { ...visible, columns: 2 };

  test.each([
    ['stays drawn with those beside it', visible, 3, [2, 3, 4, 8, 9, 10, 11, 12, 13]],
    ['stays drawn with those above and below', two, 3, [1, 2, 3, 4, 5, 8, 9, 10, 11, 12, 13]],
    ['is drawn once', visible, 8, [7, 8, 9, 10, 11, 12, 13]],
    ['may be the last', visible, 99, [8, 9, 10, 11, 12, 13, 98, 99]],
  ])('%s', (_, seen, reached, places) => {
    expect(drawnPlaces(seen, reached, 100)).toEqual(places);
  });
});

test('a card is found again where other columns have put it', () => {
  // Card 41 lies in row 10 with 4 columns and in row 41 with one, so the way is 31 rows of 14, or
  // 434, and the same back with a minus.
  const wide = visibleCards({ above: 140, ...WIDE });
  const narrow = visibleCards({ above: 140, ...NARROW });
  expect([wide.first, wayDown(41, wide, narrow), wayDown(41, narrow, wide)]).toEqual([
    40,
    (41 - 10) * 14,
    (10 - 41) * 14,
  ]);
});
