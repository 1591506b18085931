/*
 * Checks that an address counts as the pinned page with a query added, but not with a fragment, a
 * closing slash, a user name or another port.
 */
import { expect, test } from 'vitest';
import { isPinnedAuthorizationAddress } from '../../../../../src/main/local/account/browser/authorization-address.ts';

const PAGE = 'https://accounts.example/o/auth';

test.each([
  [`${PAGE}?any=query`, true],
  [`${PAGE}#fragment`, false],
  [`${PAGE}/`, false],
  ['https://me@accounts.example/o/auth', false],
  ['https://accounts.example:444/o/auth', false],
  ['no address', false],
])('%s is the pinned page: %s', (address, isPinned) => {
  expect(isPinnedAuthorizationAddress(PAGE, address)).toBe(isPinned);
});
