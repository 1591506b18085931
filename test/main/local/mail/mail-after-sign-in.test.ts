/*
 * Follows the offer to connect a mailbox from the sign-in that makes it to whatever ends it, and
 * checks which addresses may serve as a login hint. The offer shows a masked address while it is
 * pending and gives out the full one when it is taken. It depends on callbacks for the account,
 * the workspace and the provider, which the tests answer from one mutable object.
 */
import { expect, it } from 'vitest';
import {
  createMailAfterSignIn,
  loginHintOf,
} from '../../../../src/main/local/mail/mail-after-sign-in.ts';

const ACCOUNT = '0b0e7c52-37c5-4f4e-9d1c-0a4f6e0c7c11';
const FIRST = {
  firstSignIn: true,
  way: 'google',
  accountId: ACCOUNT,
  loginHint: 'noa@example.com',
};

function signedIn(fact: object) {
  // The callbacks read this object when they are called, so a test can change the answers after
  // the sign-in was noted.
  const run = { account: ACCOUNT as string | null, isOpen: true, isOffered: true };
  const offer = createMailAfterSignIn({
    providerOffered: () => run.isOffered,
    currentAccountId: () => run.account,
    canStart: () => run.isOpen,
  });
  offer.noteSignIn(fact);
  return { run, offer };
}

it('offers the mailbox of the first sign-in, masked, while the workspace is open', () => {
  const { run, offer } = signedIn(FIRST);
  const shown = { provider: 'google', shownAddress: 'n•••@example.com' };
  expect(offer.pendingOffer()).toEqual(shown);
  run.isOpen = false;
  expect([offer.pendingOffer(), offer.take('google')]).toEqual([null, null]);
  run.isOpen = true;
  // A closed workspace and a wrong provider both yield null without using up the offer; the first
  // fitting take does use it up.
  expect(offer.take('microsoft')).toBeNull();
  expect(offer.pendingOffer()).toEqual(shown);
  expect([offer.take('google'), offer.take('google')]).toEqual(['noa@example.com', null]);
});

it.each([
  { ...FIRST, firstSignIn: false },
  { ...FIRST, way: 'apple' },
  { ...FIRST, loginHint: null },
  { ...FIRST, accountId: 'me' },
])('makes no offer of %o, and ends an earlier one', fact => {
  const { offer } = signedIn(FIRST);
  offer.noteSignIn(fact);
  expect(offer.pendingOffer()).toBeNull();
});

it('ends with "Not now", and for good when another account is in force', () => {
  const { offer: declined } = signedIn(FIRST);
  expect([declined.decline(), declined.decline()]).toEqual([true, false]);

  const { run, offer } = signedIn(FIRST);
  run.account = null;
  offer.noteAccountChanged();
  // The account is back before the check, so a pending offer here would mean that the change in
  // between had not ended it.
  run.account = ACCOUNT;
  expect(offer.pendingOffer()).toBeNull();
});

// The limits show in the lengths: 64 characters before the @ pass and 65 do not, and the address
// with 250 times "e" has 256 characters in all.
it.each([
  ["o'neill@example.com", false],
  ['noa\u200f@example.com', false],
  ['noa@example', false],
  ['noa@example.com.', false],
  ['noa@example..com', false],
  [`${'n'.repeat(65)}@example.com`, false],
  [`n@${'e'.repeat(250)}.com`, false],
  ['a@b@example.com', false],
  ['נועה@דוגמה.ישראל', true],
  [`${'n'.repeat(64)}@example.com`, true],
])('%s may be handed to a sign-in page: %s', (address, isAccepted) => {
  expect(loginHintOf(address)).toBe(isAccepted ? address : null);
});
