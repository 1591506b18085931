/*
 * Holds the parser to a narrower JSON than `JSON.parse` takes: names that appear twice, some
 * special names and deep nesting are refused, each with its own reason. The tables pair texts with
 * values or with reasons.
 */
import { describe, expect, it } from 'vitest';
import { parseStrictJson } from '../../../../src/main/local/updates/signed/strict-json.ts';

/**
 * `nested(2, '0')` gives `[[0]]`.
 */
const nested = (lists: number, inside = '') => '['.repeat(lists) + inside + ']'.repeat(lists);

describe('strict JSON', () => {
  it.each([
    [' 12 ', 12],
    ['1e0', 1],
    ['"\\t\\u00e9\\/\u007f"', '\té/\u007f'],
    ['"\\ud800"', '\ud800'],
    ['{"a":{"x":1},"b":{"x":"prototype"}}', { a: { x: 1 }, b: { x: 'prototype' } }],
    ['{"a" : [ ] , "b" : { } }', { a: [], b: {} }],
    ['[true,false,null,-0.5E+1]', [true, false, null, -5]],
  ])('reads %s', (text, value) => expect(parseStrictJson(text)).toEqual(value));

  it.each([
    ['an unexpected character', ['', '  ', '\ufeff1', '-', '+1', '.5', 'NaN', 'True', '[1,]']],
    ['an unexpected word', ['tru', 'nul', '[fals]']],
    ['text after the value', ['01', '1.', '1 2', 'nullx', '1\u00a0']],
    ['a member name is not a string', ['{"a":1,}', '{a:1}', '{']],
    ['a member name appears twice', ['{"a":1,"a":2}', '{"a":1,"\\u0061":2}']],
    ['a forbidden member name', ['{"__proto__":1}', '{"\\u005f_proto__":1}', '{"constructor":1}']],
    ['a member without a colon', ['{"a"}', '{"a" 1}']],
    ['members not separated by a comma', ['{"a":1', '{"a":1 "b":2}']],
    ['items not separated by a comma', ['[1', '[1 2]']],
    ['a string is not closed', ['"abc', '{"a']],
    ['a control character inside a string', ['"\t"', '"a\u0000']],
    ['a bad unicode escape', ['"\\u12g4"', '"\\u12']],
    ['a bad escape', ['"\\x"', '"\\', '"\\\n"']],
    ['nested too deep', [nested(17, '0'), nested(18)]],
  ])('refuses %s', (reason, texts) => {
    for (const text of texts) {
      expect(() => parseStrictJson(text), text).toThrow(`not strict JSON: ${reason}`);
    }
  });

  it('counts how deep a value lies before it looks at it', () => {
    // Seventeen lists pass while empty, but anything within the innermost is one level too deep.
    expect(parseStrictJson(nested(17))).toBeTruthy();
    expect(parseStrictJson('[[]]', { maxDepth: 1 })).toEqual([[]]);
    // `x` is no JSON at all, yet the depth is what is complained of, so it is counted first.
    expect(() => parseStrictJson('[[x]]', { maxDepth: 1 })).toThrow('nested too deep');
  });

  it('reads long texts', () => {
    // Three characters in the text, an `a` and a two-character escape, become two in the value:
    // three million are read as two million.
    const long = 'a\\n'.repeat(1_000_000);
    expect(parseStrictJson(`"${long}"`)).toHaveLength(2_000_000);
  });
});
