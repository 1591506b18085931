/*
 * Checks the account service client from the wire inwards: what it sends, which answers it
 * believes, and when it repeats, holds back or refuses a call. Each test hands `talk` a script;
 * the transport records every request and takes the next answer from that script, so its order
 * must match the order of sending. Proofs are read back out of the recorded `dpop` headers. The
 * client and the answers share one manual clock, so waits and clock errors can be checked exactly.
 */
import { createPublicKey, verify } from 'node:crypto';
import { expect, test } from 'vitest';
import type {
  TransportOutcome,
  TransportRequest,
} from '../../../../../src/main/local/account/service/account-http.ts';
import { createAccountServiceClient } from '../../../../../src/main/local/account/service/account-service-client.ts';
import {
  decodeCompactJws,
  sha256b64url,
} from '../../../../../src/main/local/account/service/encoding.ts';
import { newDeviceKey } from '../../../../support/account-service.ts';
import { manualClock } from '../../../../support/manual-clock.ts';

const NOW = Date.UTC(2026, 0, 1);
const DEVICE = { name: 'Laptop', platform: 'macos', appVersion: '0.1.0' } as const;
const SIGN_IN = { accessToken: 'a.b.c', idToken: 'a.b.c', nonceSalt: 's'.repeat(43) };
const OTHER = '6f1c2a4e-0d6b-4f5a-9c3e-1b7a8d2f4e60';
const TOKEN = `ses_${'t'.repeat(43)}`;

interface Said {
  readonly status?: number;
  readonly body?: unknown;
  readonly headers?: Readonly<Record<string, readonly string[] | undefined>>;
}

/** A client whose service says, one after the other, what the test wrote down. */
function talk(...script: readonly (Said | TransportOutcome)[]) {
  const clock = manualClock(NOW);
  const sent: TransportRequest[] = [];
  const answers = [...script];
  const client = createAccountServiceClient({
    origin: 'https://account.test',
    timeoutMs: 1000,
    clock,
    transport: {
      async send(request) {
        sent.push(request);
        // A script that has run out answers 200 with an empty object. An entry with `kind`, such
        // as a timeout, goes back unchanged; the rest is made into an answer stamped with the
        // present time.
        const next = answers.shift() ?? {};
        return 'kind' in next ? next : said(next, clock.now());
      },
    },
  });
  return { client, clock, sent, key: newDeviceKey(), claims: () => sent.map(claimsOf) };
}

/**
 * Lays the test's headers over those of a good answer, so a header given as undefined counts as
 * missing. A string body goes out raw, which lets a test send something that is not JSON.
 */
function said({ status = 200, body = {}, headers }: Said, receivedAtMs: number): TransportOutcome {
  return {
    kind: 'answer',
    status,
    headers: { 'content-type': ['application/json'], 'dpop-nonce': ['n1'], ...headers },
    body: Buffer.from(typeof body === 'string' ? body : JSON.stringify(body)),
    receivedAtMs,
  };
}

const refusal = (status: number, code: string, headers = {}): Said => ({
  status,
  body: { code },
  headers,
});
const claimsOf = ({ headers }: TransportRequest) => decodeCompactJws(headers.dpop, 4096)?.payload;
const dated = (ms: number) => ({ date: [new Date(ms).toUTCString()] });
const failed = (reason: string, more = {}) => ({ ok: false, kind: 'failed', reason, ...more });

test('a proof names the request, its body and its session, signed by the key it shows', async () => {
  const { client, key, sent } = talk({ body: { renamed: true } });
  await client.renameDevice(key, TOKEN, OTHER, 'Ada');

  const [request] = sent;
  const { headers, url, method, body } = request as TransportRequest;
  expect(headers).toMatchObject({
    authorization: `DPoP ${TOKEN}`,
    'content-type': 'application/json',
  });
  const { header, payload } = decodeCompactJws(headers.dpop, 4096) ?? {};
  expect(header).toEqual({ typ: 'dpop+jwt', alg: 'ES256', jwk: key.publicJwk });
  expect(payload).toEqual({
    jti: expect.stringMatching(/^[0-9a-f-]{36}$/),
    htm: method,
    htu: url,
    iat: NOW / 1000,
    bh: sha256b64url(body ?? ''),
    ath: sha256b64url(TOKEN),
  });
  // Splits at the last dot, so `h.p.s` gives `h.p`, the text that was signed, and `s`.
  const [signed, signature] = headers.dpop?.split(/\.(?=[^.]*$)/) ?? [];
  const publicKey = createPublicKey({ key: { ...key.publicJwk }, format: 'jwk' });
  // A JWS carries an ES256 signature as two bare numbers side by side; without this setting
  // `verify` would expect DER and fail.
  const by = { key: publicKey, dsaEncoding: 'ieee-p1363' } as const;
  const bytes = Buffer.from(signature ?? '', 'base64url');
  expect(verify('sha256', Buffer.from(signed ?? ''), by, bytes)).toBe(true);
});

test('requests under way together each answer the nonce that they were asked for', async () => {
  const challenges = ['n1', 'n2', 'n3'].map(nonce =>
    refusal(401, 'use-dpop-nonce', { 'dpop-nonce': [nonce] }),
  );
  const again = refusal(401, 'use-dpop-nonce', { 'dpop-nonce': ['n4'] });
  const { client, key, claims } = talk(...challenges, again, again, again);
  // All three go out before an answer is in, so none has a nonce yet. Each repeats with the nonce
  // from its own answer, and a second refusal ends the call instead of starting a third try.
  const outcomes = await Promise.all([1, 2, 3].map(() => client.issueSignInNonce(key)));

  expect(claims().map(claim => claim?.nonce)).toEqual([
    undefined,
    undefined,
    undefined,
    'n1',
    'n2',
    'n3',
  ]);
  expect(outcomes).toMatchObject(Array(3).fill({ kind: 'refused', code: 'use-dpop-nonce' }));
});

// The number counts the requests of two calls: 2 means that the refused one was not repeated, 3
// that it was. Being asked for the nonce just used brings no repeat. A refused proof brings one
// when the service's date is 20 seconds off, not at 19, and `sign-in-refused` brings none even at
// 90.
test.each([
  ['its own nonce asked for again', refusal(401, 'use-dpop-nonce'), 2],
  ['a clock wrong by 20 seconds', refusal(401, 'proof-refused', dated(NOW + 20_000)), 3],
  ['a clock wrong by less', refusal(401, 'proof-refused', dated(NOW + 19_000)), 2],
  ['an impossible clock', refusal(401, 'proof-refused', dated(-1)), 2],
  ['a sign-in that was refused', refusal(401, 'sign-in-refused', dated(NOW + 90_000)), 2],
])('%s', async (_, answer, requests) => {
  // The first answer teaches the nonce; its clock agrees to half a second.
  const { client, key, sent, claims } = talk({ body: {} }, answer);
  await client.issueSignInNonce(key);
  await client.issueSignInNonce(key);
  expect(sent).toHaveLength(requests);
  if (requests === 3) expect(claims()[2]?.iat).toBe(NOW / 1000 + 20);
});

test('a clock that was found wrong is believed again once it was set', async () => {
  const { client, clock, key } = talk({ headers: dated(NOW + 7_200_000) });
  await client.issueSignInNonce(key);
  await clock.advance(60_000);
  // The date has no milliseconds, so the client takes the middle of the second: 7,200,000 + 500
  // from the answer, and 60,000 that have passed since.
  expect(client.serviceTimeMs()).toBe(NOW + 7_260_500);
  clock.setNow(NOW + 7_260_000);
  // Once the clock jumps, the correction learnt before is dropped; kept, it would put the time two
  // hours too far ahead.
  expect(client.serviceTimeMs()).toBe(NOW + 7_260_000);
});

test('only the service itself is believed', async () => {
  const notOurs = (status = 200) => failed('not-service-answer', { sent: true, status });
  const invalid = failed('invalid-answer', { sent: true });
  const renamed = { renamed: true };
  // An answer is not the service's without the JSON type (in UTF-8 if a charset is named), exactly
  // one nonce, a fitting status and a body that parses. With all of these, an extra field, an
  // unknown code or a code under the wrong status makes it invalid: `rate-limited` belongs to 429,
  // not 403.
  const cases: readonly [Said, object][] = [
    [{ body: renamed }, { ok: true, value: true }],
    [
      { body: renamed, headers: { 'content-type': ['Application/JSON; charset=UTF-8;'] } },
      { ok: true },
    ],
    [
      { body: renamed, headers: { 'content-type': ['application/json;charset=latin1'] } },
      notOurs(),
    ],
    [{ body: renamed, headers: { 'dpop-nonce': undefined, ...dated(0) } }, notOurs()],
    [{ body: renamed, headers: { 'dpop-nonce': ['a', 'b'] } }, notOurs()],
    [{ body: renamed, status: 302 }, notOurs(302)],
    [{ body: '<html>' }, notOurs()],
    [{ body: { ...renamed, more: 1 } }, invalid],
    [refusal(403, 'rate-limited'), invalid],
    [refusal(403, 'unheard-of'), invalid],
    [refusal(403, 'edge-refused'), { kind: 'refused', code: 'edge-refused' }],
  ];
  for (const [answer, outcome] of cases) {
    const { client, key } = talk(answer);
    const given = await client.renameDevice(key, TOKEN, OTHER, 'Ada');
    expect(given, JSON.stringify(answer)).toMatchObject(outcome);
    // Nobody else sets the clock.
    expect(client.serviceTimeMs()).toBe(NOW);
  }
});

test('a limit says what it has counted, as far as the wait tells', async () => {
  const kindOf = async (
    call: (
      client: ReturnType<typeof talk>['client'],
      key: ReturnType<typeof newDeviceKey>,
    ) => Promise<unknown>,
    wait?: string,
  ) => {
    // A new client for each call, so that the wait from one refusal cannot hold back the next.
    const { client, key } = talk(refusal(429, 'rate-limited', { 'retry-after': wait && [wait] }));
    return call(client, key);
  };
  // For a removal, 60 seconds count as a short limit and an hour as the day's. A missing wait, or
  // one given as a date instead of seconds, tells no more than `later`.
  const cases = [
    ['60', 'short'],
    ['3600', 'removals-today'],
    [undefined, 'later'],
    [new Date(NOW).toUTCString(), 'later'],
  ] as const;
  for (const [wait, rateLimit] of cases) {
    const removal = await kindOf((client, key) => client.removeDevice(key, TOKEN, OTHER), wait);
    expect(removal).toMatchObject({ code: 'rate-limited', rateLimit });
  }
  const long = (call: Parameters<typeof kindOf>[0]) => kindOf(call, '3600');
  expect(await long((client, key) => client.readAccount(key, TOKEN))).toMatchObject({
    rateLimit: 'later',
    retryAfterSeconds: 3600,
  });
  expect(await long((client, key) => client.keepAccount(key, TOKEN, OTHER, null))).toMatchObject({
    rateLimit: 'later',
  });
  expect(
    await long((client, key) => client.startSession(key, SIGN_IN, DEVICE, undefined, 'code')),
  ).toMatchObject({ rateLimit: 'sign-up-tries-this-hour' });
  expect(await long((client, key) => client.startSession(key, SIGN_IN, DEVICE))).toMatchObject({
    rateLimit: 'sign-ins-this-hour',
  });
});

test('a busy network waits longer each time, and only where it was refused', async () => {
  const blocked = { status: 403, body: { code: 'blocked' }, headers: { 'dpop-nonce': undefined } };
  const { client, clock, key, sent } = talk(
    blocked,
    blocked,
    { kind: 'failed', reason: 'timeout', sent: true },
    blocked,
    blocked,
    blocked,
    refusal(404, 'not-found'),
    blocked,
  );
  const start = () => client.startSession(key, SIGN_IN, DEVICE);
  const heldFor = async (seconds: number) => {
    const held = failed('edge-blocked', { sent: false, retryAfterSeconds: seconds });
    // The first call goes out and meets the block, the second is held back without sending; both
    // report the same, with `sent` false.
    expect(await start()).toEqual(held);
    expect(await start()).toEqual(held);
    expect(client.edgeHoldSeconds('requests')).toBeNull();
    await clock.advance(seconds * 1000 - 1);
    expect(client.edgeHoldSeconds('sign-in')).toBe(1);
    await clock.advance(1);
  };
  await heldFor(60);
  await heldFor(120);
  // A timeout neither counts as a block nor ends the row of them: the next wait is 240, twice the
  // 120 before.
  expect(await start()).toEqual(failed('timeout', { sent: true }));
  await heldFor(240);
  await heldFor(480);
  // Doubling would give 960, but the wait is cut to 900.
  await heldFor(900);
  expect(await start()).toMatchObject({ code: 'not-found' });
  expect(sent).toHaveLength(7);
  await client.readAccount(key, TOKEN);
  // After the answered 404 the wait is 60 again. A blocked `readAccount` holds sign-ins and
  // statements too, whereas the blocked sign-ins above left `requests` free.
  expect([client.edgeHoldSeconds('sign-in'), client.edgeHoldSeconds('statements')]).toEqual([
    60, 60,
  ]);
  clock.setNow(NOW - 86_400_000);
  // Measured against a clock set back a day, the hold would last a day longer, so it is dropped.
  expect(client.edgeHoldSeconds('requests')).toBeNull();
});

test('nothing leaves that the service could not take', async () => {
  const { client, key, sent } = talk();
  const idToken = 'a.b';
  const statement = { accountId: OTHER, deviceId: OTHER, audience: 'x-app', requestId: null };
  const window = { ...statement, windowJkt: 'w'.repeat(43) };
  // Each call has its own flaw, for example a token with two parts instead of three, a session
  // token where a renewal handle belongs, or the same id given twice to `keepAccount`. The client
  // must notice it before the transport is called.
  const outcomes = await Promise.all([
    client.startSession(key, { ...SIGN_IN, idToken }, DEVICE),
    client.startSession(key, { ...SIGN_IN, nonceSalt: 'short' }, DEVICE),
    client.startSession(key, SIGN_IN, { ...DEVICE, name: ' Ada' }),
    client.startSession(key, SIGN_IN, DEVICE, undefined, ''),
    client.startMicrosoftSession(key, idToken, DEVICE),
    client.listRecoveryDevices(key, idToken),
    client.recoverySession(key, SIGN_IN, DEVICE, 'A'),
    client.recoverMicrosoftSession(key, 'a.b.c', DEVICE, OTHER.toUpperCase()),
    client.renewSession(key, TOKEN),
    client.removeDevice(key, TOKEN, '../account'),
    client.keepAccount(key, TOKEN, OTHER, OTHER),
    client.issueStatement(key, TOKEN, { ...window, audience: 'X' }),
    client.issueStatement(key, TOKEN, { ...window, windowJkt: 'w' }),
    client.issueStatement(key, TOKEN, { ...window, requestId: 'a b' }),
    client.acceptDocument(key, TOKEN, 'terms', 'V1'),
  ]);
  expect(outcomes).toEqual(Array(15).fill({ ok: false, kind: 'invalid-request' }));
  expect(sent).toEqual([]);
});
