/*
 * Checks the challenge against a published pair, and that new pairs differ while each verifier
 * keeps its own challenge.
 */
import { expect, test } from 'vitest';
import { challengeOf, pkcePair } from '../../../../../src/main/local/account/browser/pkce-pair.ts';

test('the challenge is the one that RFC 7636 publishes for its verifier', () => {
  expect(challengeOf('dBjftJeZ4CVP-mB92K27uhbUJU1p1r_wW1gFWFOEjXk')).toBe(
    'E9Melhoa2OwvFrEMTJguCHaoeK1t8URWbuGJSstw-cM',
  );
});

test('each pair is new, and its challenge belongs to its verifier', () => {
  const [one, other] = [pkcePair(), pkcePair()];
  // RFC 7636 allows no verifier shorter than 43 characters.
  expect(one.verifier).toMatch(/^[\w-]{43}$/);
  expect(one.challenge).toBe(challengeOf(one.verifier));
  expect(other.verifier).not.toBe(one.verifier);
});
