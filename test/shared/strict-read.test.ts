/*
 * Tests the building blocks that check data from outside. Small guards such as `whole`, `text` and
 * `oneOf` each judge one value; `readRecord` combines them into a frozen copy of a record or
 * answers null. Nothing is converted on the way: a value fits as it is or is refused.
 */
import { describe, expect, it } from 'vitest';
import {
  base64urlOf,
  hasExactly,
  isInstant,
  isPlainRecord,
  isUuid,
  listOf,
  oneOf,
  readRecord,
  text,
  whole,
} from '../../src/shared/strict-read.ts';

describe('reading records from outside', () => {
  // The first set of guards is required, the second optional.
  const read = (value: unknown) =>
    readRecord(value, { id: whole(1), kind: oneOf(['a', 'b']) }, { note: text(3) });

  it('answers a frozen copy of exactly the named members', () => {
    const given = { id: 1, kind: 'a', note: 'abc' };
    const got = read(given);
    expect(got).toEqual(given);
    expect(got).not.toBe(given);
    expect(Object.isFrozen(got)).toBe(true);
  });

  it('leaves out an optional member that stands there as nothing', () => {
    // `toStrictEqual` tells a missing member from one that is undefined; `toEqual` would accept
    // both.
    expect(read({ id: 1, kind: 'a', note: undefined })).toStrictEqual({ id: 1, kind: 'a' });
  });

  // Only own members count, so values from a prototype don't satisfy a required one, and a symbol
  // key is one member too many. Undefined is the same as absent for an optional member, but null
  // is not.
  it.each([
    ['a missing member', { id: 1 }],
    ['a member too many', { id: 1, kind: 'a', more: 1 }],
    ['a wrong kind', { id: '1', kind: 'a' }],
    ['a required member that stands there as nothing', { id: 1, kind: undefined }],
    ['an optional member that is null', { id: 1, kind: 'a', note: null }],
    ['an inherited member', Object.create({ id: 1, kind: 'a' })],
    ['a symbol', { id: 1, kind: 'a', [Symbol('x')]: 1 }],
    ['a list', [1, 'a']],
    ['nothing', null],
  ])('refuses %s', (_, value) => expect(read(value)).toBeNull());

  it('tells plain records from objects with behaviour', () => {
    expect(isPlainRecord({})).toBe(true);
    expect(isPlainRecord(Object.create(null))).toBe(true);
    expect(isPlainRecord(new Date())).toBe(false);
    // `hasExactly` looks at members alone, not at the prototype. A Date has no members of its own,
    // so it passes here where `isPlainRecord` refuses it.
    expect(hasExactly(new Date(), [])).toBe(true);
  });
});

describe('text forms', () => {
  // Base64url may leave unused bits in its last character, and they must be zero, so that each
  // value has one spelling. 16 bytes are 128 bits in 22 characters of 132, so the last four bits
  // are spare: `A` (0) passes and `B` (1) fails. For 32 bytes two are spare, so `E` (4) passes.
  // Three bytes fill four characters exactly.
  it.each([
    ['a UUID', isUuid, '0b0e7c52-37c5-4f4e-9d1c-0a4f6e0c7c11', true],
    ['a UUID in capitals', isUuid, '0B0E7C52-37C5-4F4E-9D1C-0A4F6E0C7C11', false],
    ['an instant', isInstant, '2026-02-28T10:00:00.000Z', true],
    ['a day that does not exist', isInstant, '2026-02-30T10:00:00.000Z', false],
    ['16 bytes', base64urlOf(16), 'AAAAAAAAAAAAAAAAAAAAAA', true],
    ['16 bytes with stray low bits', base64urlOf(16), 'AAAAAAAAAAAAAAAAAAAAAB', false],
    ['32 bytes', base64urlOf(32), `${'A'.repeat(42)}E`, true],
    ['32 bytes with stray low bits', base64urlOf(32), `${'A'.repeat(42)}B`, false],
    ['3 bytes', base64urlOf(3), 'abc_', true],
    ['a list over its length', listOf(whole(0), 2), [1, 2, 3], false],
    ['a list with a hole', listOf(whole(0)), Object.assign(Array(2), [1]), false],
  ])('%s', (_, guard, value, expected) => expect(guard(value)).toBe(expected));
});
