import { expect, it } from 'vitest';
import { withWholeNumbers } from '../../../programs/pages/app/typing/whole-numbers.ts';

it.each([
  ['هاتف 052-7312244، 04-812-3456', 'هاتف <052-7312244>، <04-812-3456>'],
  ['صباح 07:00-15:00', 'صباح 07:00-15:00'],
  ['من 17.1-19.1 إجازة', 'من 17.1-19.1 إجازة'],
  ['02-2027/03', '02-2027/03'],
])('of %j the telephone numbers alone run from the left', (text, shown) => {
  const read = withWholeNumbers(text).replaceAll('-\u2060', '-');
  expect(read.replaceAll('\u2066', '<').replaceAll('\u2069', '>')).toBe(shown);
});
