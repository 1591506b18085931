import { expect, it } from 'vitest';
import { linesSide } from '../../../programs/pages/app/typing/lines-side.ts';

it.each([
  ['10:30\n', undefined],
  ['- שלום, Dana\n\n10:30\n', 'right'],
  ['مرحبا\nשלום', 'right'],
  ['Hello שלום\n', 'left'],
  ['שלום\n1. Hello', undefined],
])('the lines of %j begin on the %s', (text, side) => {
  expect(linesSide(text)).toBe(side);
});
