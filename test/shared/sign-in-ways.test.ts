/*
 * Tests the rules for ways to sign in: which are offered and in what order, which take an
 * invitation code, and which provider an account belongs to.
 */
import { expect, it } from 'vitest';
import { doorOfAccountWay } from '../../src/main/local/account/service/account-ways.ts';
import {
  isInvitationCodeShape,
  offeredSignInWays,
  plainInvitationCode,
  takesInvitationCode,
} from '../../src/shared/sign-in-ways.ts';

it('offers the ways in one order, and e-mail always', () => {
  // The order is fixed, whatever the input has. Unknown ways are dropped, and a value that isn't a
  // list leaves e-mail alone.
  expect(offeredSignInWays(['email', 'google', 'carrier-pigeon'])).toEqual(['google', 'email']);
  expect(offeredSignInWays('google')).toEqual(['email']);
});

it('takes an invitation code of 1 to 128 characters, never by e-mail', () => {
  expect([0, 1, 128, 129].map(length => isInvitationCodeShape('x'.repeat(length)))).toEqual([
    false,
    true,
    true,
    false,
  ]);
  // Spaces and direction marks go and the hyphen stays; Arabic and Persian digits become ASCII
  // ones, so ١٢ and ۳ turn into 12 and 3.
  expect(plainInvitationCode(' AB-١٢ ۳4\u200f')).toBe('AB-1234');
  expect(takesInvitationCode('apple')).toBe(true);
  expect(takesInvitationCode('email')).toBe(false);
});

it('finds the door of an account', () => {
  expect(doorOfAccountWay('microsoft-work')).toBe('microsoft');
  expect(doorOfAccountWay('email')).toBeNull();
});
