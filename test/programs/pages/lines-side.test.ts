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
  ['כותרת\n\nארנונה (הוראת קבע, Visa)', 'rtl'],
  ['أدوية أمي\nMetformin 850 mg 1 حبة', 'rtl'],
  ['Metformin 850 mg 1 حبة', 'auto'],
  ['כותרת\n5 - 3', 'auto'],
  ['כותרת\nTitle', 'auto'],
])('%j is written from %s', (text, direction) => {
  expect(ownDirection(text).dir).toBe(direction);
});
