/*
 * Pins down which texts are read as versions and how two of them are ordered. readVersion gives
 * the parts, or null for what it does not take, and compareVersions works on those parts.
 */
import { describe, expect, it } from 'vitest';
import { compareVersions, readVersion } from '../../../../src/main/local/updates/signed/version.ts';

const longWord = 'a'.repeat(32);

describe('versions', () => {
  it('reads numbers and words', () =>
    expect(readVersion('1.2.3-rc.1.0a.-')).toEqual({
      major: 1,
      minor: 2,
      patch: 3,
      prerelease: ['rc', 1, '0a', '-'],
      text: '1.2.3-rc.1.0a.-',
    }));

  // Nine digits, eight prerelease parts and a word of 32 letters are the upper limits. Leading
  // digits do not count towards the 32: 41 zeros and the word pass with 79 characters in all,
  // while the 43 zeros refused below make 81.
  it.each([
    '0.0.0',
    '999999999.0.0',
    '1.0.0-a.b.c.d.e.f.g.h',
    `1.0.0-${longWord}`,
    `1.0.0-${'0'.repeat(41)}${longWord}`,
    '1.2.3---',
  ])('takes %s', text => expect(readVersion(text)).toMatchObject({ text }));

  it.each([
    '01.2.3',
    '1.2',
    '1.2.3-',
    '1.2.3-01',
    '1.2.3+build',
    'v1.2.3',
    ' 1.2.3',
    '1.2.3\n',
    '1000000000.0.0',
    '1.0.0-1000000000',
    '1.0.0-a.b.c.d.e.f.g.h.i',
    `1.0.0-${longWord}a`,
    `1.0.0-${'0'.repeat(43)}${longWord}`,
    123,
  ])('takes no %j', text => expect(readVersion(text)).toBeNull());

  it('orders them, a release above all that led to it', () => {
    // Numbers come before words, and words go by character code: the dash, then capitals, then
    // small letters. A shorter list comes before a longer one that begins the same.
    const ascending = [
      '1.0.0-1',
      '1.0.0-2',
      '1.0.0-11',
      '1.0.0--',
      '1.0.0-Beta',
      '1.0.0-alpha',
      '1.0.0-alpha.1',
      '1.0.0-alpha.beta',
      '1.0.0-beta',
      '1.0.0-rc.1',
      '1.0.0',
      '1.0.9',
      '1.0.10',
      '1.2.0',
      '10.0.0-a',
    ].map(text => readVersion(text) ?? expect.unreachable(text));
    // All 225 pairs are compared, both ways round and each version with itself. toBe asks for
    // exactly -1, 0 or 1, not merely for the right sign.
    for (const [i, a] of ascending.entries())
      for (const [j, b] of ascending.entries())
        expect(compareVersions(a, b), `${a.text} ${b.text}`).toBe(Math.sign(i - j));
  });
});
