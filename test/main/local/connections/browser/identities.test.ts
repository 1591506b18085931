/*
 * Checks how the identity tokens of Microsoft and Google are read, and how a name from outside is
 * made fit to show. A test signs a valid set of claims with one of them changed, and expects
 * either the identity or null; a token that does not fit is not an exception. The time is passed
 * in as NOW, so the results do not depend on the clock.
 */
import { expect, test } from 'vitest';
import { tokenSigner } from '../../../../../development/sign-in-tokens.ts';
import { shownNameOf } from '../../../../../src/main/local/account/service/plain-words.ts';
import { readMicrosoftIdToken } from '../../../../../src/main/local/connections/browser/microsoft-identity.ts';
import { readGoogleIdToken } from '../../../../../src/main/local/mail/google-connect.ts';

const { sign } = tokenSigner();
const NOW = 1_800_000_000;
const DIRECTORY = '4BE1C7D2-93f5-4a60-8e2b-7d0c5a9f1e38';
/**
 * The token ended 299 seconds before NOW and is still taken, while the row with 300 is refused:
 * the tolerance for clocks that differ is just under five minutes.
 */
const OWN = { aud: 'client', nonce: 'nonce', exp: NOW - 299 };
const EXPECTED = { clientId: 'client', nonce: 'nonce' };

const MICROSOFT = {
  ...OWN,
  tid: DIRECTORY,
  oid: '6F1C2A4E-0d6b-4f5a-9c3e-1b7a8d2f4e60',
  iss: `https://login/${DIRECTORY}/v2.0`,
  preferred_username: 'noa@example.org',
};

// An email claim goes before preferred_username. A list of audiences is refused even when our
// client is its one entry. The last row has an issuer that fits its directory, yet common is no
// directory id.
test.each<[string, object, object | null]>([
  ['', {}, { suggestedAddress: 'noa@example.org', name: null }],
  [
    'an address and a name',
    { email: 'n@x.org', name: 'N' },
    { suggestedAddress: 'n@x.org', name: 'N' },
  ],
  ['an end too long ago', { exp: NOW - 300 }, null],
  ['several audiences', { aud: ['client'] }, null],
  ['another nonce', { nonce: 'noncE' }, null],
  ['another issuer', { iss: 'https://login/common/v2.0' }, null],
  ['no directory', { tid: 'common', iss: 'https://login/common/v2.0' }, null],
])('Microsoft tells who somebody is: %s', (_, claims, read) => {
  const token = sign({ ...MICROSOFT, ...claims });
  expect(readMicrosoftIdToken(token, { ...EXPECTED, loginOrigin: 'https://login' }, NOW)).toEqual(
    read && {
      accountId: MICROSOFT.oid.toLowerCase(),
      directoryId: DIRECTORY.toLowerCase(),
      ...read,
    },
  );
});

const GOOGLE = { ...OWN, iss: 'google', sub: '1048', email: 'noa@example.org' };

// The address is kept when email_verified is true, as a boolean or as text. A hosted domain alone
// does not vouch for it, so that row has a domain and no address.
test.each<[string, object, object | null]>([
  ['', { email_verified: true }, { address: 'noa@example.org' }],
  ['in text', { email_verified: 'true' }, { address: 'noa@example.org' }],
  ['an address that nobody vouches for', { email_verified: false }, { address: null }],
  ['a domain', { hd: 'Example.ORG' }, { hostedDomain: 'example.org', address: null }],
  ['another issuer', { iss: 'https://google' }, null],
  ['a strange account', { sub: '10+48' }, null],
])('Google tells who somebody is: %s', (_, claims, read) => {
  const token = sign({ ...GOOGLE, ...claims });
  const known = { accountId: '1048', directoryId: null, hostedDomain: null, name: null };
  expect(readGoogleIdToken(token, { ...EXPECTED, issuers: ['google'] }, NOW)).toEqual(
    read && { ...known, ...read },
  );
});

// Direction marks and control characters go, and runs of white space become one space. An emoji
// counts as two units, so 128 of them fill the 256 exactly. Null means that there is no name to
// show.
test.each([
  ['  Noa \u202e\n Levi\u0000', 'Noa Levi'],
  ['n'.repeat(300), 'n'.repeat(256)],
  ['😀'.repeat(128), '😀'.repeat(128)],
  ['😀'.repeat(200), null],
  ['\u2066\t', null],
  [7, null],
])('the name %j is shown as %j', (name, shown) => {
  expect(shownNameOf(name)).toBe(shown);
});
