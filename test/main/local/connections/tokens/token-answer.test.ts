/*
 * Checks how a provider's raw answer becomes a decision: use the tokens, ask the user to
 * reconnect, wait, or count it as failed. The helpers build transport outcomes and the results
 * expected from them, so each table row is one outcome beside its reading. The later tests cover
 * the parts around that decision: waits asked by the provider, granted scopes, revoking at Google
 * and the growing delay between attempts. All times are reckoned from one fixed `NOW`.
 */
import { expect, test } from 'vitest';
import type { TransportOutcome } from '../../../../../src/main/local/account/service/account-http.ts';
import { revokeAtGoogle } from '../../../../../src/main/local/connections/tokens/revoke-at-google.ts';
import {
  approvedScopesOf,
  readTokenAnswer,
  retryAfterSecondsOf,
} from '../../../../../src/main/local/connections/tokens/token-answer.ts';
import {
  backoffDelayMs,
  retrySeconds,
} from '../../../../../src/main/local/connections/tokens/waits.ts';

const NOW = Date.UTC(2026, 0, 1);
/**
 * Mixed case and a charset on purpose: the media type has to be recognised in spite of both.
 */
const JSON_TYPE = { 'content-type': ['Application/JSON; charset=utf-8'] };

function answer(status: number, body: object, headers: object = {}): TransportOutcome {
  return {
    kind: 'answer',
    status,
    headers: { ...JSON_TYPE, ...headers },
    body: Buffer.from(JSON.stringify(body)),
    receivedAtMs: NOW,
  };
}

const failure = (reason: 'timeout' | 'answer-too-large' | 'address-not-allowed') =>
  ({ kind: 'failed', reason, sent: true }) as const;

const reconnect = (error: string) => ({ kind: 'reconnect', error });
const failed = (error = 'other') => ({ kind: 'failed', error });
const unavailable = (retryAfterSeconds: number | null, error = 'other') => ({
  kind: 'unavailable',
  error,
  retryAfterSeconds,
});

const wait = (...values: string[]) => ({ 'retry-after': values });

// The status goes before the error's name: `invalid_grant` asks for a reconnect with 400, but with
// 429 it is only a reason to wait, and with 403 a plain failure. A body that is not declared as
// JSON is not believed, and an error text outside the known names is read as 'other', so a
// provider's own words do not travel on.
test.each<[string, TransportOutcome, object]>([
  ['an answer without end', failure('answer-too-large'), unavailable(null)],
  ['an address out of reach', failure('address-not-allowed'), failed()],
  ['429 without a wait', answer(429, { error: 'invalid_grant' }), unavailable(null)],
  ['503 with a wait', answer(503, {}, wait('30')), unavailable(30)],
  ['503 with two waits', answer(503, {}, wait('30', '40')), unavailable(null)],
  ['a lost grant', answer(400, { error: 'invalid_grant' }), reconnect('invalid_grant')],
  [
    'the same as plain text',
    answer(400, { error: 'invalid_grant' }, { 'content-type': ['text/plain'] }),
    failed(),
  ],
  [
    'a server that says it failed',
    answer(401, { error: 'server_error' }, wait('5')),
    unavailable(5, 'server_error'),
  ],
  ['an error by name', answer(400, { error: 'invalid_client' }), failed('invalid_client')],
  ['an error of its own', answer(400, { error: 'Noa has left' }), failed()],
  ['a lost grant with another status', answer(403, { error: 'invalid_grant' }), failed()],
  ['a redirect', answer(302, {}), failed()],
])('%s is told apart', (_, outcome, read) => {
  expect(readTokenAnswer(outcome, NOW)).toEqual(read);
});

/**
 * An access token of 16 characters is the shortest these cases accept; 15 is refused below. The
 * upper case of the type must not matter.
 */
const TOKENS = { token_type: 'BEARER', access_token: 'a'.repeat(16), expires_in: 3599 };

// The second column holds just what differs from the plain reading. `null` means that one bad
// member spoils the whole answer, even an optional one such as `refresh_token`, so no half-read
// tokens are handed on.
test.each<[object, object | null]>([
  [{}, {}],
  [{ expires_in: '3599', more: 1 }, {}],
  [
    { refresh_token: 'r'.repeat(16), scope: '' },
    { refreshToken: 'r'.repeat(16), scope: '' },
  ],
  [{ token_type: 'mac' }, null],
  [{ access_token: 'a'.repeat(15) }, null],
  [{ access_token: `${'a'.repeat(16)}\r\nx: y` }, null],
  [{ expires_in: 0 }, null],
  [{ expires_in: 86_401 }, null],
  [{ expires_in: 3599.5 }, null],
  [{ refresh_token: null }, null],
  [{ refresh_token: `${'r'.repeat(16)}"` }, null],
  [{ id_token: '' }, null],
  [{ scope: 's'.repeat(4097) }, null],
])('tokens with %j are read as %j', (changes, read) => {
  const tokens = {
    kind: 'tokens',
    accessToken: TOKENS.access_token,
    expiresInSeconds: 3599,
    refreshToken: null,
    idToken: null,
    scope: null,
  };
  const given = readTokenAnswer(answer(200, { ...TOKENS, ...changes }), NOW);
  expect(given).toEqual(read ? { ...tokens, ...read } : failed());
});

// Waits are held between 1 and 3600 seconds: ' 0 ' becomes 1 and '7200' becomes 3600. A date
// counts from `NOW`, so 90,000 ms ahead gives 90, and a date gone by gives 1. `NOW` is a whole
// second, as `toUTCString` drops milliseconds.
test.each([
  ['120', 120],
  [' 0 ', 1],
  ['7200', 3600],
  [new Date(NOW + 90_000).toUTCString(), 90],
  [new Date(NOW - 90_000).toUTCString(), 1],
  ['-5', null],
  ['soon', null],
  [null, null],
])('a wait of %j is %s seconds', (value, seconds) => {
  expect(retryAfterSecondsOf(value, NOW)).toBe(seconds);
});

const ASKED = ['openid', 'offline_access', 'Mail.ReadWrite', 'Mail.Send'];

// No scope member means that all was granted as asked, while an empty one grants no mail scope.
// `openid` and `offline_access` are expected even when unnamed, in an answer that holds both an ID
// token and a refresh token. The result keeps the order and spelling of `ASKED`, and `Mail.Read`,
// which nobody asked for, is dropped.
test.each<[string | null, readonly string[]]>([
  [null, ASKED],
  ['', ['openid', 'offline_access']],
  [
    'https://Graph.microsoft.com/Mail.ReadWrite\tmail.send Mail.Read',
    ['openid', 'offline_access', 'Mail.ReadWrite', 'Mail.Send'],
  ],
  ['Mail.Send%20Mail.ReadWrite', ASKED],
  ['Mail.Send %zz %20%ff', ['openid', 'offline_access', 'Mail.Send']],
])('the scopes %j grant %j', (scope, granted) => {
  expect(approvedScopesOf(ASKED, { scope, refreshToken: 'r', idToken: 'i' })).toEqual(granted);
});

// An unknown token leaves nothing to revoke, so it is as good as success. A timeout leaves the
// outcome open and counts as unavailable.
test('a grant that Google no longer knows counts as revoked', async () => {
  const outcomes: [TransportOutcome, object][] = [
    [answer(200, {}), { kind: 'revoked' }],
    [answer(400, { error: 'invalid_token' }), { kind: 'revoked' }],
    [answer(400, { error: 'invalid_request' }), { kind: 'failed' }],
    [answer(503, {}, wait('30')), { kind: 'unavailable', retryAfterSeconds: 30 }],
    [failure('timeout'), { kind: 'unavailable', retryAfterSeconds: null }],
  ];
  for (const [outcome, revocation] of outcomes) {
    const transport = { send: async () => outcome };
    const settings = { revokeUrl: 'https://google.example/revoke' };
    const revoked = await revokeAtGoogle(settings, transport, 'token', 0, () => NOW);
    expect(revoked).toEqual(revocation);
  }
});

test('waits grow with each failure, as long as the provider asks and never past an hour', () => {
  const timing = { backoffBaseMs: 10_000, backoffCapMs: 60_000 };
  // The delay doubles from 10,000 ms, so the fourth would be 80,000 and is cut to 60,000. With
  // 2000 failures the doubling overflows to infinity, and the cap must still hold.
  const delays = [1, 2, 3, 4, 2000].map(failures => backoffDelayMs(failures, timing, 1, null));
  expect(delays).toEqual([10_000, 20_000, 40_000, 60_000, 60_000]);
  // The third argument spreads the delay: 1 gives all of it, 0 gives half. A wait asked by the
  // provider may exceed the backoff cap, but 9,000 seconds are still cut to an hour.
  expect(backoffDelayMs(1, timing, 0, null)).toBe(5_000);
  expect(backoffDelayMs(1, timing, 0, 90)).toBe(90_000);
  expect(backoffDelayMs(1, timing, 0, 9_000)).toBe(3_600_000);
  // Milliseconds are rounded up, so 1001 gives 2 and nobody is told to come back too early.
  expect([0, 1001, 7_200_000].map(retrySeconds)).toEqual([1, 2, 3600]);
});
