/*
 * Checks that each line's first letter sets its direction, and that lines which disagree give
 * `auto`.
 */
import { expect, it } from 'vitest';
import { linesDirection } from '../../../programs/pages/app/typing/lines-direction.ts';

it.each([
  ['', undefined],
  ['10:30\n', undefined],
  ['- שלום, Dana\n\n10:30\n', 'rtl'],
  ['مرحبا\nשלום', 'rtl'],
  ['Hello שלום\n', 'ltr'],
  ['שלום\n1. Hello', 'auto'],
])('the lines of %j run %s', (text, direction) => {
  expect(linesDirection(text)).toBe(direction);
});
