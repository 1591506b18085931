/*
 * Runs whole browser sign-ins against a played browser and directory, and checks what they ask for
 * and how they end. The signIn helper takes a list of rounds, one for each opening of the browser,
 * and an opening without a round of its own is answered properly. The helpers withClaims,
 * expiring, answering and tokens each spoil one part of that proper answer. A result is either ok
 * or carries a code, and opened and pages show what the browser was sent and shown. Time comes
 * from a played clock that starts on 1 January 2026 UTC.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import {
  type DirectorySignInOptions,
  runBrowserSignIn,
} from '../../../../../src/main/local/account/browser/browser-sign-in.ts';
import { deviceKeyNonce } from '../../../../../src/main/local/account/browser/device-key-nonce.ts';
import { setLoopbackReturnShell } from '../../../../../src/main/local/account/browser/return-shell.ts';
import { playedBrowser, type Round, SETTINGS } from './played-browser.ts';

/**
 * A thumbprint has 43 characters. A test below passes 42 and is refused before a browser opens.
 */
const THUMBPRINT = 't'.repeat(43);
const { google } = SETTINGS.doorF;

/**
 * The claims of a proper ID token, good for one hour from the start of the clock. The nonce is
 * passed in because each opening has its own.
 */
const claims = (nonce: string) => ({
  nonce,
  aud: SETTINGS.clientId,
  iss: SETTINGS.platformIssuer,
  tid: SETTINGS.tenantId,
  oid: '0B5F2C52-6D0E-4C5F-9A37-6A2F4F0F6A11',
  exp: Date.UTC(2026, 0, 1) / 1000 + 3600,
});

async function signIn(rounds: readonly Round[], options: Partial<DirectorySignInOptions> = {}) {
  const browser = playedBrowser(claims, rounds);
  const { opened, pages, clock, transport, openExternal } = browser;
  const signal = new AbortController().signal;
  const result = await runBrowserSignIn({
    settings: SETTINGS,
    deviceThumbprint: THUMBPRINT,
    ...{ clock, transport, openExternal, signal },
    ...options,
  });
  return { result, opened, pages };
}

test('a sign-in is tied to this computer’s key', async () => {
  const { result, opened } = await signIn([]);
  if (!result.ok) throw new Error(result.code);
  expect(result).toMatchObject({ accessToken: 'a.b.c' });
  // The nonce can be computed again from the thumbprint and the returned salt, which is what ties
  // the ID token to the device key.
  expect(opened[0]?.get('nonce')).toBe(deviceKeyNonce(THUMBPRINT, result.nonceSalt));
  expect([...(opened[0]?.keys() ?? [])].join()).toBe(
    'client_id,response_type,response_mode,redirect_uri,scope,state,nonce,code_challenge,code_challenge_method,prompt',
  );
});

test('a browser session too old opens the sign-in once more, and only once', async () => {
  const onOpeningAgain = vi.fn();
  const stale = { error: 'login_required' };
  // Just the first opening has a round, so the second one succeeds.
  const twice = await signIn([stale], { onOpeningAgain });
  expect(twice.result.ok).toBe(true);
  expect(twice.opened.map(asked => asked.get('prompt'))).toEqual(['select_account', 'login']);
  // The second opening shares none of these values with the first, so a late answer to the first
  // page cannot pass for an answer to the second.
  for (const value of ['state', 'nonce', 'code_challenge', 'redirect_uri'])
    expect(twice.opened[0]?.get(value)).not.toBe(twice.opened[1]?.get(value));
  expect(onOpeningAgain).toHaveBeenCalledOnce();
  expect(twice.pages[0]).toContain('opening the sign-in again');

  // When the second opening also fails for want of a login, the sign-in ends there and no third
  // page opens.
  const { result, pages } = await signIn([stale, { error: 'interaction_required' }]);
  expect(result).toEqual({ ok: false, code: 'sign-in-stale-session' });
  expect(pages[1]).toContain('did not finish');
});

const withClaims = (more: object): Round => ({ claims: nonce => ({ ...claims(nonce), ...more }) });
const expiring = (secondsAgo: number) =>
  withClaims({ exp: Date.UTC(2026, 0, 1) / 1000 - secondsAgo });
const answering = (headers: Record<string, string[]>): Round => ({ answer: () => ({ headers }) });
/**
 * JSON.stringify leaves out members that are undefined, so passing id_token as undefined removes
 * it from the answer.
 */
const tokens = (more: object): Round => ({
  answer: given => ({ body: Buffer.from(JSON.stringify({ ...given, ...more })) }),
});

// Failures before the ID token is examined end as failed or cancelled, while a missing token or a
// wrong claim ends as not confirmed. The audience must be a plain string: a list is refused even
// when it holds just the right client. An expired token is tolerated for less than 300 seconds, so
// 299 passes and 300 does not.
test.each<[string, Round, string]>([
  ['the person says no', { error: 'access_denied' }, 'sign-in-cancelled'],
  ['the directory fails', { error: 'server_error' }, 'sign-in-failed'],
  [
    'no answer comes',
    { fails: { kind: 'failed', reason: 'timeout', sent: true } },
    'sign-in-failed',
  ],
  [
    'it is stopped meanwhile',
    { fails: { kind: 'failed', reason: 'aborted', sent: true } },
    'sign-in-cancelled',
  ],
  ['the code is refused', { answer: () => ({ status: 400 }) }, 'sign-in-failed'],
  ['the answer is a page', answering({ 'content-type': ['text/html'] }), 'sign-in-failed'],
  ['the answer is no JSON', { answer: () => ({ body: Buffer.from('[]') }) }, 'sign-in-failed'],
  ['the token is no bearer token', tokens({ token_type: 'mac' }), 'sign-in-failed'],
  ['the access token is no JWS', tokens({ access_token: 'opaque' }), 'sign-in-failed'],
  ['there is no ID token', tokens({ id_token: undefined }), 'sign-in-not-confirmed'],
  ['the nonce is another', withClaims({ nonce: 'x' }), 'sign-in-not-confirmed'],
  [
    'the program is one of several',
    withClaims({ aud: [SETTINGS.clientId] }),
    'sign-in-not-confirmed',
  ],
  ['the issuer is another', withClaims({ iss: 'https://x.example' }), 'sign-in-not-confirmed'],
  ['the tenant is another', withClaims({ tid: THUMBPRINT }), 'sign-in-not-confirmed'],
  ['nobody is named', withClaims({ oid: 'me' }), 'sign-in-not-confirmed'],
  ['the token is long over', expiring(300), 'sign-in-not-confirmed'],
  ['the token is over by what a clock may be wrong', expiring(299), 'ok'],
])('when %s: %j gives %s', async (_, round, code) => {
  const { result } = await signIn([round]);
  expect(result.ok ? 'ok' : result.code).toBe(code);
});

test('a computer whose clock is hours ahead signs in by the service’s clock', async () => {
  const now = () => Date.UTC(2026, 0, 1);
  // By the computer's clock the token ended 14,399 seconds ago. The service's clock is 14,400
  // seconds behind, so by that clock one second is left.
  const ahead = expiring(4 * 3600 - 1);
  expect((await signIn([ahead], { now: () => now() - 4 * 3_600_000 })).result.ok).toBe(true);
});

const MINUTE = 60_000;
/**
 * In seconds, as auth_time is, whereas the played clock counts milliseconds.
 */
const openedAt = Date.UTC(2026, 0, 1) / 1000;

// The round takes two minutes, so the answer arrives at openedAt + 120. A login 60 seconds before
// the opening still counts as fresh, and 61 does not. At the other end, openedAt + 181 lies 61
// seconds ahead of the answer and is refused. A missing time gives null, not an error. The last
// row names the right instant, but in an older form of HTTP date that is not accepted.
test.each<[string, Round, string | number | null]>([
  ['entered just now', withClaims({ auth_time: openedAt + 100 }), openedAt + 100],
  ['entered as the browser opened', withClaims({ auth_time: openedAt - 60 }), openedAt - 60],
  ['entered before', withClaims({ auth_time: openedAt - 61 }), 'sign-in-not-fresh'],
  ['entered in the future', withClaims({ auth_time: openedAt + 181 }), 'sign-in-not-fresh'],
  ['entered at an unknown time', {}, null],
  ['a time that is no number', withClaims({ auth_time: 'now' }), 'sign-in-failed'],
  [
    'an answer with another date',
    {
      ...withClaims({ auth_time: openedAt }),
      ...answering({
        'content-type': ['application/json'],
        date: ['Thursday, 01-Jan-26 00:02:00 GMT'],
      }),
    },
    'sign-in-failed',
  ],
])('credentials asked for anew: %s', async (_, round, expected) => {
  const { result, opened } = await signIn([{ takesMs: 2 * MINUTE, ...round }], {
    authentication: 'fresh',
  });
  expect(opened[0]?.get('prompt')).toBe('login');
  expect(result.ok ? result.authTime : result.code).toBe(expected);
});

test('a Google account signs in with its own client, and cannot be asked anew', async () => {
  if (google === null) throw new Error('The build offers Google.');
  const forGoogle = { client: google };
  const { result, opened } = await signIn([withClaims({ aud: google.clientId })], forGoogle);
  expect(result.ok).toBe(true);
  expect(opened[0]?.get('client_id')).toBe(google.clientId);
  expect(opened[0]?.get('prompt')).toBe('login');

  // Both are turned down before any page opens: a fresh login cannot be had with the Google
  // client, and the thumbprint is one character short.
  for (const options of [
    { ...forGoogle, authentication: 'fresh' as const },
    { deviceThumbprint: 't'.repeat(42) },
  ]) {
    const refusal = await signIn([], options);
    expect(refusal.result).toEqual({ ok: false, code: 'sign-in-failed' });
    expect(refusal.opened).toEqual([]);
  }
});

test('the sign-in page and the return page speak the language of the shell', async () => {
  setLoopbackReturnShell({ language: () => 'ar', accepted: () => {} });
  // The shell is shared by the whole module, so it is put back. Otherwise later tests would get
  // Arabic pages.
  onTestFinished(() => setLoopbackReturnShell({ language: () => null, accepted: () => {} }));
  const { opened, pages } = await signIn([]);
  expect([...(opened[0] ?? [])].at(-1)).toEqual(['mkt', 'ar']);
  expect(pages[0]).toContain('lang="ar"');
});

test('a browser that cannot be opened, a person who never returns and a stop end the wait', async () => {
  const fails = await signIn([], { openExternal: () => Promise.reject(new Error('none')) });
  expect(fails.result).toEqual({ ok: false, code: 'browser-unavailable' });

  // This clock is passed to signIn in place of its own, so that opening the browser can move the
  // time to the limit.
  const { clock } = playedBrowser(claims, []);
  const away = await signIn([], {
    clock,
    openExternal: async () => void clock.advance(SETTINGS.timing.signInTimeoutMs),
  });
  expect(away.result).toEqual({ ok: false, code: 'sign-in-timed-out' });

  const stop = new AbortController();
  const stopped = await signIn([], {
    signal: stop.signal,
    // The stop comes while the browser is being opened, before an answer could arrive.
    openExternal: async () => stop.abort(),
  });
  expect(stopped.result).toEqual({ ok: false, code: 'sign-in-cancelled' });
});

test('a sign-in given up before its page opens a second time opens it no more', async () => {
  const stop = new AbortController();
  const { result, opened } = await signIn([{ error: 'login_required' }], {
    signal: stop.signal,
    // This runs between the first return and the second opening, the last moment at which a stop
    // can prevent the second page.
    onOpeningAgain: () => stop.abort(),
  });
  expect(result).toEqual({ ok: false, code: 'sign-in-cancelled' });
  expect(opened).toHaveLength(1);
});
