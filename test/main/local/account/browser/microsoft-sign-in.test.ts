/*
 * Drives runMicrosoftSignIn against a played browser and directory, whose rounds each test scripts
 * as a list. The claims builder gives a token that is accepted, so a test that changes one claim
 * shows that this claim alone decides. The signIn helper returns the result with the queries of
 * the opened addresses, so that tests can judge both.
 */
import { expect, test } from 'vitest';
import { runMicrosoftSignIn } from '../../../../../src/main/local/account/browser/microsoft-sign-in.ts';
import { playedBrowser, type Round, SETTINGS } from './played-browser.ts';

const NONCE = `v1.1767225600.${'r'.repeat(22)}.${'p'.repeat(43)}`;
const TENANT = '9188040d-6c67-4c5b-b112-36a304b66dad';
const nowSeconds = Date.UTC(2026, 0, 1) / 1000;

const claims = (nonce: string) => ({
  nonce,
  tid: TENANT,
  iss: `https://login.microsoftonline.com/${TENANT}/v2.0`,
  aud: SETTINGS.doorM?.clientId,
  ver: '2.0',
  oid: '00000000-0000-0000-66f3-3332eca7ea81',
  uti: 'abcdefgh',
  iat: nowSeconds,
  exp: nowSeconds + 1,
});

async function signIn(rounds: readonly Round[], given: object = {}) {
  const { opened, clock, transport, openExternal } = playedBrowser(claims, rounds);
  const { signal } = new AbortController();
  // One millisecond before the token's exp, so a token that lives one second still counts. With
  // exp equal to nowSeconds it is already over.
  const now = () => nowSeconds * 1000 + 999;
  const plain = { settings: SETTINGS, nonce: NONCE, clock, transport, openExternal, signal, now };
  return { result: await runMicrosoftSignIn({ ...plain, ...given }), opened };
}

test('carries the service’s nonce through both rounds and asks for no access token', async () => {
  // Replaces the whole token body, leaving the ID token alone in it, so the sign-in has to succeed
  // without an access token.
  const withoutAccess = ({ id_token }: { id_token?: string }) => ({
    body: Buffer.from(JSON.stringify({ id_token })),
  });
  const { result, opened } = await signIn([
    { error: 'interaction_required' },
    { answer: withoutAccess },
  ]);
  expect(result).toMatchObject({ issuedAtSeconds: nowSeconds, expiresAtSeconds: nowSeconds + 1 });
  expect(opened.map(asked => asked.get('nonce'))).toEqual([NONCE, NONCE]);
  expect(opened.map(asked => asked.get('prompt'))).toEqual(['select_account', 'login']);
  expect(opened[0]?.get('scope')).toBe('openid profile email');
});

test.each([
  { tid: TENANT.toUpperCase() },
  { iss: `https://login.microsoftonline.com/${SETTINGS.tenantId}/v2.0` },
  { aud: SETTINGS.clientId },
  { nonce: NONCE.replace('p', 'q') },
  { ver: '1.0' },
  { oid: 'me' },
  { uti: 'short' },
  { iat: 0.5 },
  { exp: nowSeconds },
])('a token with %j is not confirmed', async more => {
  const { result } = await signIn([{ claims: nonce => ({ ...claims(nonce), ...more }) }]);
  expect(result).toEqual({ ok: false, code: 'sign-in-not-confirmed' });
});

test('opens nothing without this way, or with a nonce of another form', async () => {
  for (const given of [{ settings: { ...SETTINGS, doorM: null } }, { nonce: 'v1.0.a.b' }]) {
    // An empty list of rounds would still play a good sign-in, so the refusal comes from the given
    // settings or nonce.
    const { result, opened } = await signIn([], given);
    expect(result).toEqual({ ok: false, code: 'sign-in-failed' });
    expect(opened).toEqual([]);
  }
});
