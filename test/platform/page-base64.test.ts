/*
 * Compares the page's base64 with Node's in both directions. Lengths 0 to 4 cover each padding and
 * the empty input.
 */
import { randomBytes } from 'node:crypto';
import { expect, it } from 'vitest';
import { pageBase64 } from '../../src/platform/bridge/page-base64.ts';

it.each([0, 1, 2, 3, 4, 1000, 1001])('writes and reads %i bytes as everybody does', length => {
  const bytes = new Uint8Array(randomBytes(length));
  const text = Buffer.from(bytes).toString('base64');
  expect(pageBase64.encode(bytes)).toBe(text);
  expect(pageBase64.decode(text)).toEqual(bytes);
});
