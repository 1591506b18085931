/*
 * Checks two guards for values of the local shell: which masked e-mail addresses may be shown, and
 * which idle times are valid.
 */
import { expect, test } from 'vitest';
import {
  isLockWhenIdleMinutes,
  isShownMaskedAddress,
} from '../../src/shared/contracts/local-shell-contract.ts';

// One to four characters may stand before the bullets, so 'dana' passes and 'danaa' doesn't. The
// whole is at most 320 characters: `d•••@` takes 5, leaving 315. Direction marks, control
// characters, quotes and spaces are refused because they could change how the address looks.
test.each([
  ['d•••@example.org', true],
  ['dana•••@x', true],
  ['•••@example.org', false],
  ['danaa•••@example.org', false],
  ['d•••@', false],
  ['d•••@a@b', false],
  ['d@•••@a', false],
  ['d •••@a', false],
  ['d•••@a b', false],
  ['d•••@a\u200f', false],
  ['d•••@a\u202e', false],
  ['d•••@"a', false],
  ['d•••@`a', false],
  ['d•••@a\u0085', false],
  [`d•••@${'a'.repeat(315)}`, true],
  [`d•••@${'a'.repeat(316)}`, false],
  [7, false],
])('the masked address %j is fit to show: %s', (value, fit) => {
  expect(isShownMaskedAddress(value)).toBe(fit);
});

test('the minutes until an idle lock are whole and at most a day', () => {
  expect([1, 1440, 0, 1441, 1.5, '15'].map(isLockWhenIdleMinutes)).toEqual([
    true,
    true,
    false,
    false,
    false,
    false,
  ]);
});
