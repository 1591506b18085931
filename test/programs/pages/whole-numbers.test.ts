/*
 * Checks that telephone numbers in right-to-left text are wrapped to run from the left, while
 * times, dates and amounts stay as they are.
 */
import { expect, it } from 'vitest';
import { withWholeNumbers } from '../../../programs/pages/app/typing/whole-numbers.ts';

it.each([
  ['هاتف 052-7312244، 04-812-3456', 'هاتف <052-7312244>، <04-812-3456>'],
  ['+972 54 321 0987 (04) 991 2345 نادية', '<+972 54 321 0987> <(04) 991 2345> نادية'],
  ['صباح 07:00-15:00', 'صباح 07:00-15:00'],
  ['من 17.1-19.1 إجازة', 'من 17.1-19.1 إجازة'],
  ['02-2027/03 ، 01-02-2027', '02-2027/03 ، 01-02-2027'],
  ['المجموع 1200 3400 500', 'المجموع 1200 3400 500'],
])('of %j the telephone numbers alone run from the left', (text, shown) => {
  // Takes out the word joiners after hyphens and shows the invisible isolate marks as angle
  // brackets, so that the expected texts can be read.
  const read = withWholeNumbers(text).replaceAll('-\u2060', '-');
  expect(read.replaceAll('\u2066', '<').replaceAll('\u2069', '>')).toBe(shown);
});
