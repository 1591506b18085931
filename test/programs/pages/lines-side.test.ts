import { expect, it } from 'vitest';
import { linesSide, ownDirection } from '../../../programs/pages/app/typing/lines-side.ts';

it.each([
  ['10:30\n', undefined],
  ['- שלום, Dana\n\n10:30\n', 'right'],
  ['مرحبا\nשלום', 'right'],
  ['Hello שלום\n', 'left'],
  ['שלום\n1. Hello', undefined],
])('the lines of %j begin on the %s', (text, side) => {
  expect(linesSide(text)).toBe(side);
});

it.each([
  ['כותרת\n\nארנונה (הוראת קבע, Visa)', 'rtl', 'right'],
  ['أدوية أمي\nMetformin 850 mg 1 حبة\n054-1234567', 'rtl', 'right'],
  ['أم خالد\n350\numkhaled@gmail.com\n', 'rtl', 'right'],
  ['Metformin 850 mg 1 حبة', 'auto', 'left'],
  // These would be turned around.
  ['כותרת\n5 - 3', 'auto', 'right'],
  ['כותרת\nTitle.', 'auto', 'right'],
  // These would be hard to read.
  ['כותרת\nif (one) {\n  two', 'auto', undefined],
  [`כותרת\n${'many words '.repeat(9)}`, 'auto', undefined],
])('%j is written as %s text, on the %s', (text, dir, textAlign) => {
  expect(ownDirection(text)).toEqual({ dir, style: { textAlign } });
});

// This takes minutes if the search for the first letter of a line doesn't stop at these line ends.
it.each(['\r', '\u2028', '\u2029'])(
  'finds the side of a long text without letters whose lines end with %j',
  { timeout: 10_000 },
  end => {
    expect(linesSide(`12.5${end}`.repeat(200_000))).toBeUndefined();
  },
);
