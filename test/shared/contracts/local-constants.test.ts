/*
 * Checks that a request secret is 32 bytes and not all zero, and how it is written into a header.
 */
import { expect, it } from 'vitest';
import {
  requireRequestSecret,
  secretHeaderValue,
} from '../../../src/shared/contracts/local-constants.ts';

it.each<[string, unknown]>([
  ['short', new Uint8Array(31).fill(1)],
  ['wiped', new Uint8Array(32)],
  ['a text', 'x'.repeat(32)],
])('refuses a request secret that is %s', (_, secret) => {
  expect(() => requireRequestSecret(secret)).toThrow('a wiped one is refused');
});

it('writes a secret from its own bytes alone, fit for a header', () => {
  // A 32-byte view into 64 bytes. Three bytes of 0xfb make the four base64url characters `-_v7`;
  // ten such groups cover 30 bytes and the last two give `-_s`, 43 characters without padding.
  const secret = new Uint8Array(64).fill(0xfb).subarray(16, 48);
  requireRequestSecret(secret);
  expect(secretHeaderValue(secret)).toBe(`${'-_v7'.repeat(10)}-_s`);
});
