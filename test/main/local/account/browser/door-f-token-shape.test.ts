/*
 * Checks the short code that describes an ID token's idp and email claims without repeating
 * unknown values.
 */
import { expect, test } from 'vitest';
import { doorFTokenShapeCode } from '../../../../../src/main/local/account/browser/door-f-token-shape.ts';
import { idToken } from './played-browser.ts';

const iss = 'https://directory.example/v2.0';

// An idp equal to the issuer is told as iss, an empty email counts as none, and an unlisted idp
// becomes other, so an address stays out of the code.
test.each<[object, string]>([
  [{}, 'idp-absent-email-no'],
  [{ idp: 7, email: 'me@example.org' }, 'idp-not-text-email-yes'],
  [{ idp: iss, iss, email: '' }, 'idp-iss-email-no'],
  [{ idp: 'Google' }, 'idp-google-capital-email-no'],
  [{ idp: 'https://accounts.google.com' }, 'idp-https-accounts-google-com-email-no'],
  [{ idp: 'me@example.org' }, 'idp-other-email-no'],
])('a token with %j is told as %s', (claims, code) => {
  expect(doorFTokenShapeCode(idToken(claims))).toBe(code);
});

test('a token that cannot be read is told so', () => {
  expect(doorFTokenShapeCode('opaque')).toBe('unreadable');
});
