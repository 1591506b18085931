/*
 * Checks which statements `readStatement` accepts for a given request, and what it takes from them
 * about the person. `read` builds a matching statement, lets a test override single claims or
 * header fields, and reads it back. The result is null when the whole statement is refused, and
 * merely lacks a field when a detail about the person is unusable.
 */
import { expect, test } from 'vitest';
import { readStatement } from '../../../../../src/main/local/account/service/answers/signed-statement.ts';
import { signCompactJws } from '../../../../../src/main/local/account/service/encoding.ts';

const ISSUER = 'https://account.test';
const IAT = 1_767_225_600;
const expected = {
  accountId: '6f1c2a4e-0d6b-4f5a-9c3e-1b7a8d2f4e60',
  deviceId: '0d9e7c31-5b2a-4e86-b7f4-3c1a9d5e2f08',
  audience: 'vimra-local',
  windowJkt: 'w'.repeat(43),
  requestId: null as string | null,
};
const HEADER = { alg: 'ES256', typ: 'vimra-account-assertion+jwt', kid: 'k1' };

/**
 * `asked` changes the request and the matching claims together, `claims` only the statement, which
 * is how the two are made to disagree. The `nonce` is not filled in from `requestId`; a test has
 * to give it.
 */
function read(claims: object, asked: Partial<typeof expected> = {}, header: object = {}) {
  const request = { ...expected, ...asked };
  const said = {
    iss: ISSUER,
    aud: request.audience,
    sub: request.accountId,
    deviceId: request.deviceId,
    edition: 'local',
    cnf: { jkt: request.windowJkt },
    iat: IAT,
    exp: IAT + 60,
    jti: 'b4a7e2d9-1c3f-4086-9e5b-7f2d8c6a0b13',
    ...claims,
  };
  const statement = signCompactJws({ ...HEADER, ...header }, said, () => Buffer.alloc(64));
  return readStatement(statement, ISSUER, request);
}

test('a statement is for this very request', () => {
  expect(read({})).toEqual({});
  expect(read({ nonce: 'r1' }, { requestId: 'r1' })).toEqual({});
  expect(read({ exp: IAT + 60, auth_time: IAT + 120 })).toEqual({ authTime: IAT + 120 });
  // The edges lie close: a life of 60 seconds passes, 61 does not, nor does 0. `auth_time` may lie
  // 120 seconds after `iat`, not 121.
  const spoils = [
    { iss: 'https://other.test' },
    { aud: 'sagemoor' },
    { sub: expected.deviceId },
    { deviceId: expected.accountId },
    { edition: 'cloud' },
    { cnf: { jkt: 'x'.repeat(43) } },
    { cnf: { jkt: expected.windowJkt, more: 1 } },
    { nonce: 'r1' },
    { exp: IAT + 61 },
    { exp: IAT },
    { auth_time: IAT + 121 },
    { auth_time: null },
    { more: 1 },
  ];
  for (const spoil of spoils) expect(read(spoil), JSON.stringify(spoil)).toBeNull();
  expect(read({}, { requestId: 'r1' })).toBeNull();
  expect(read({}, {}, { alg: 'none' })).toBeNull();
  // This audience gets neither claim, though the default one may carry `auth_time`.
  for (const claim of [{ auth_time: IAT }, { email: 'a@b' }]) {
    expect(read(claim, { audience: 'sagemoor' })).toBeNull();
  }
});

test.each([
  [{ email: 'ada@example.org', email_verified: true }, 'ada@example.org', undefined],
  [{ email: 'ada@example.org', email_verified: true, email_relay: true }, 'ada@example.org', true],
  [{ email: 'ada@example.org', email_verified: false, name: 'Ada' }, undefined, undefined],
  [{ email: 'a@da@example.org', email_verified: true, name: 'Ada' }, undefined, undefined],
  [{ email: 'ada\u200b@example.org', email_verified: true, name: 'Ada' }, undefined, undefined],
  [{ email_relay: true, name: 'Ada' }, undefined, undefined],
])('%j names the address only when it was confirmed', (claims, email, emailRelay) => {
  const person = read(claims)?.person;
  expect(person?.email?.asText()).toBe(email);
  expect(person?.emailRelay).toBe(emailRelay);
});

test('a name that hides something is no name', () => {
  // A bad name costs only the name: the statement still counts, so the result is `{}` and not
  // null.
  for (const name of ['', '  ', 'a\u202eb', 'a\nb', 'a\u00a0b', 'x'.repeat(65), 5]) {
    expect(read({ name }), String(name)).toEqual({});
  }
  expect(read({ name: 'עדה לאבלייס' })?.person?.name?.asText()).toBe('עדה לאבלייס');
});
