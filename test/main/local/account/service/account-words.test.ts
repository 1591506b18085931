/*
 * Checks the small helpers that handle text and bytes for the account: wrapped personal text,
 * masked addresses, device names, base64url and token decoding, a session hash, and the log
 * filter. The tests share no state, so their order does not matter. Unusable input mostly ends in
 * null, a fallback or a dropped field; personal text throws instead, so that a careless conversion
 * is noticed.
 */
import { inspect } from 'node:util';
import { expect, test } from 'vitest';
import { safeAccountLog } from '../../../../../src/main/local/account/service/account-log.ts';
import {
  b64urlDecode,
  decodeCompactJws,
  sha256b64url,
} from '../../../../../src/main/local/account/service/encoding.ts';
import { maskEmailAddress } from '../../../../../src/main/local/account/service/mask-email-address.ts';
import { PersonText } from '../../../../../src/main/local/account/service/person-text.ts';
import type { LoggedEvent } from '../../../../../src/main/local/log/event-line.ts';
import {
  isAcceptableDeviceName,
  safeDeviceName,
} from '../../../../../src/shared/computer-names.ts';

test("a person's words come out only where they are asked for", () => {
  const name = PersonText.of('Ada');
  expect(name.asText()).toBe('Ada');
  for (const misuse of [
    () => `${name}`,
    () => Number(name),
    () => `Hello ${String(name)}`,
    () => JSON.stringify({ who: { name } }),
  ]) {
    expect(misuse).toThrow('plain text only');
  }
  expect(inspect({ name })).toBe('{ name: PersonText(not shown) }');
  expect(Object.prototype.toString.call(name)).toBe('[object PersonText]');
  expect(() => PersonText.of(undefined)).toThrow(new TypeError('PersonText holds a string.'));
});

// The part before the last @ shows two characters, or one when it is short: noam gives no, Ada
// gives A. Characters are counted whole, so an emoji is not split, and the dots are three whatever
// the length. The domain is put in lower case.
test.each([
  ['noam@example.org', 'no•••@example.org'],
  ['Ada@Example.ORG', 'A•••@example.org'],
  ['😀😀😀😀@example.org', '😀😀•••@example.org'],
  ['a@b@example.org', 'a•••@example.org'],
  ['ada lovelace@example.org', null],
  ['ada@', null],
  ['@example.org', null],
  ['ada@example.org.', null],
  [`${'a'.repeat(65)}@example.org`, null],
  [null, null],
])('%s is shown as %s', (address, masked) => {
  expect(maskEmailAddress(address)).toBe(masked);
});

// The limit is 64 UTF-16 units. After 63 letters an emoji would need two more, so it is dropped
// whole, and a space left at the cut is trimmed; both give 63.
test.each([
  ["Ada's  MacBook\n", "Ada's MacBook"],
  ['left\u202eright', 'left right'],
  ['\u0000\u200b', 'This computer'],
  [undefined, 'This computer'],
  ['x'.repeat(70), 'x'.repeat(64)],
  [`${'x'.repeat(63)}😀`, 'x'.repeat(63)],
  [`${'x'.repeat(63)} y`, 'x'.repeat(63)],
])('a computer called %j is registered as %j', (raw, name) => {
  expect(safeDeviceName(raw, 'This computer')).toBe(name);
  // A cleaned name must also pass the check for acceptable names, or the two rules would
  // contradict each other.
  expect(isAcceptableDeviceName(name)).toBe(true);
});

test('bytes have one spelling, and a token three parts', () => {
  // Padding, the plain base64 alphabet, an impossible length and spaces are refused. YR is refused
  // for its leftover bits, which a lenient decoder would ignore and read as the same byte as YQ.
  for (const text of ['', 'YQ==', 'a+b/', 'YWJjZ', 'YR', 'Y Q']) {
    expect(b64urlDecode(text), text).toBeNull();
  }
  expect(b64urlDecode('YQ')).toEqual(Buffer.from('a'));
  const part = Buffer.from('{}').toString('base64url');
  const list = Buffer.from('[]').toString('base64url');
  const token = `${part}.${part}.YQ`;
  // The second argument is the greatest length allowed: the exact length passes, one less gives
  // null.
  expect(decodeCompactJws(token, token.length)).toEqual({ header: {}, payload: {} });
  expect(decodeCompactJws(token, token.length - 1)).toBeNull();
  for (const bad of [`${token}.YQ`, `${part}.${part}.`, `${part}.${list}.YQ`, `${part}.gICA.YQ`]) {
    expect(decodeCompactJws(bad, 100), bad).toBeNull();
  }
});

test('a session in a proof is named as in the published example (RFC 9449)', () => {
  expect(sha256b64url('Kz~8mXK1EalYznwH-LC-1fBAo.4Ljp~zsPE_NeO.gxU')).toBe(
    'fUHyO2r2Z3DZ53EsNrWBb0xWXoaNy59IiKCAqksmQEo',
  );
});

test('the log hears fixed words and counts alone', () => {
  const heard: LoggedEvent[] = [];
  const log = safeAccountLog(entry => heard.push(entry));
  const event = 'sign-in-failed';
  log({ event, code: 'offline', count: 1, ...{ email: 'ada@example.org' } });
  // Bad fields are dropped one by one and the event itself stays, whereas the unknown event below
  // drops its whole entry. That leaves two entries from three calls.
  log({ event, code: 'Ada', count: -1, ms: 0.5 });
  log({ event: 'ada@example.org' as never });
  expect(heard).toEqual([{ event, code: 'offline', count: 1 }, { event }]);
  // A failing log must not break the account work that wrote to it.
  expect(() =>
    safeAccountLog(() => {
      throw new Error('full');
    })({ event }),
  ).not.toThrow();
});
