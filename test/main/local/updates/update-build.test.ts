/*
 * Checks the values baked into a build, the pinned keys among them, and the addresses made from
 * its feed origin. A full set of good values is the base, and each case lays a small change over
 * it and compares the refusal. Where a case has two faults, the expected one shows which check
 * comes first. The last tests make addresses below the feed's prefix and tell them from others.
 */
import { generateKeyPairSync } from 'node:crypto';
import { describe, expect, it } from 'vitest';
import { newSigningKey, pinnedKeys } from '../../../../development/updates/signing.ts';
import {
  fileUrl,
  isFeedAddress,
  manifestByDigestUrl,
  timestampUrl,
} from '../../../../src/main/local/updates/feed/feed-addresses.ts';
import { readLocalUpdateBuild } from '../../../../src/main/local/updates/feed/update-build.ts';
import { trustRootFromBuild } from '../../../../src/main/local/updates/signed/update-keys.ts';
import type { UpdateValues } from '../../../../src/shared/build-values.ts';
import { sha256Hex } from '../../../../src/shared/sha256.ts';
import { refusalOf } from './refusal.ts';

const [a, b, c] = [newSigningKey(), newSigningKey(), newSigningKey()];
const digest = 'a'.repeat(64);
const publisher = { commonName: 'K', organization: 'K', country: 'IL' };
/**
 * Good as a whole, so that each refusal below comes from the change alone. The floor has fifteen
 * digits, the most that are taken; any such number is held exactly, while sixteen digits can pass
 * the largest safe integer.
 */
const values: UpdateValues = {
  selfUpdate: 'on',
  channel: 'stable',
  feedOrigin: 'https://updates.kelvora.example',
  keys: pinnedKeys({ release: [a, b], freshness: [c] }),
  sequenceFloor: '999999999999999',
  downloadPage: 'https://kelvora.example/download',
  windowsPublisher: JSON.stringify(publisher),
  testCertificateSha256: '',
};

describe('the update values of a build', () => {
  it('are read whole', () =>
    expect(readLocalUpdateBuild(values)).toMatchObject({
      on: true,
      channel: 'stable',
      test: false,
      feed: { origin: values.feedOrigin },
      sequenceFloor: 999_999_999_999_999,
      publisher,
      testCertificateSha256: null,
    }));

  const local = 'https://127.0.0.1:8443';

  // An origin must be spelled as a URL parser would give it back: a slash at the end, a capital or
  // the port 443 is refused although it leads to the same place. The last of the four is 201
  // characters long. A test certificate needs the test channel and an origin other than the public
  // one; with the local one the build is taken, hence the empty refusal.
  it.each<[string, Partial<UpdateValues>[]]>([
    ['off', [{ selfUpdate: 'yes', channel: 'none' }]],
    ['BUILD_INVALID channel', [{ channel: 'beta', feedOrigin: '' }]],
    [
      'ADDRESS_REFUSED origin',
      [
        { feedOrigin: 'https://updates.kelvora.example/' },
        { feedOrigin: 'https://Updates.kelvora.example' },
        { feedOrigin: 'https://updates.kelvora.example:443' },
        { feedOrigin: `https://${'a.'.repeat(96)}a` },
      ],
    ],
    ['ADDRESS_REFUSED scheme', [{ feedOrigin: 'http://127.0.0.1' }]],
    ['BUILD_INVALID test-certificate-on-stable', [{ testCertificateSha256: digest, keys: '' }]],
    ['BUILD_INVALID test-certificate', [{ channel: 'test', testCertificateSha256: 'A' }]],
    ['BUILD_INVALID test-certificate-origin', [{ channel: 'test', testCertificateSha256: digest }]],
    ['', [{ channel: 'test', testCertificateSha256: digest, feedOrigin: local }]],
    ['KEYS_MISSING', [{ keys: ' \n', sequenceFloor: '' }]],
    [
      'BUILD_INVALID sequence-floor',
      ['0', '01', '1.5', '1'.repeat(16), ''].map(sequenceFloor => ({ sequenceFloor })),
    ],
    [
      'BUILD_INVALID download-page',
      [
        'https://kelvora.example',
        'http://kelvora.example/',
        'https://Kelvora.example/',
        'https://kelvora.example/#a',
        'https://me@kelvora.example/',
        'download',
      ].map(downloadPage => ({ downloadPage })),
    ],
    [
      'BUILD_INVALID publisher',
      [
        { ...publisher, more: 'K' },
        { ...publisher, country: '' },
        { ...publisher, commonName: 'K'.repeat(129) },
      ].map(names => ({ windowsPublisher: JSON.stringify(names) })),
    ],
  ])('are refused: %s', (refusal, changes) => {
    for (const change of changes) {
      const read = readLocalUpdateBuild({ ...values, ...change });
      // A build that is usable counts as an empty refusal. `trim` takes off the blank that is left
      // where there is no detail.
      const told = read.on ? '' : `${read.code.replace('LOCAL_UPDATE_', '')} ${read.detail ?? ''}`;
      expect(told.trim(), JSON.stringify(change)).toBe(refusal);
    }
  });
});

describe('the pinned keys', () => {
  // Cuts a key down to the two members that an entry may have; one more is refused, as a row below
  // shows.
  const entry = ({ keyId, spki }: typeof a) => ({ keyId, spki });
  // Writes the text directly, so that lists and entries can be malformed at will.
  const pinned = (release: unknown, freshness: unknown = []) =>
    JSON.stringify({ format: 'kelvora-local-update-keys/2', release, freshness });
  // A sound key on the curve P-384, entered below with the right id, so that nothing but its curve
  // can be refused.
  const curve = generateKeyPairSync('ec', { namedCurve: 'secp384r1' }).publicKey;
  const otherCurve = curve.export({ type: 'spki', format: 'der' });

  // A key id is the SHA-256 of the key's DER bytes, so the hash of its base64 text is refused. An
  // id that appears twice is named before the empty `spki` beside it is looked at. A key may not
  // serve in both roles, which is why `a` under both is refused, but the freshness list may be
  // empty.
  it.each([
    ['KEYS_INVALID json', '{"release":[],"release":[]}'],
    ['KEYS_INVALID format', pinned({})],
    ['KEYS_MISSING release', pinned([], [entry(a)])],
    ['KEYS_INVALID release', pinned(Array(5).fill(entry(a)))],
    ['KEYS_INVALID release.1', pinned([entry(a), { ...entry(b), more: 1 }])],
    ['KEYS_INVALID release.0', pinned([{ ...entry(a), keyId: a.keyId.toUpperCase() }])],
    ['KEYS_INVALID release.1.keyId', pinned([entry(a), { keyId: a.keyId, spki: '' }])],
    ['KEYS_INVALID release.0.spki', pinned([{ ...entry(a), spki: a.spki.replace(/=*$/, '') }])],
    ['KEYS_INVALID release.0.spki', pinned([{ ...entry(a), spki: 'AAAA' }])],
    [
      'KEYS_INVALID release.0.curve',
      pinned([{ keyId: sha256Hex(otherCurve), spki: otherCurve.toString('base64') }]),
    ],
    ['KEYS_INVALID release.0.keyId', pinned([{ ...entry(a), keyId: sha256Hex(a.spki) }])],
    ['KEYS_INVALID freshness.0.spki', pinned([entry(a)], [{ ...entry(b), spki: 1 }])],
    ['KEYS_INVALID freshness', pinned([entry(a)], [entry(b), entry(a)])],
    ['', pinned([entry(a)])],
  ])('are refused: %s', (refusal, text) =>
    expect(refusalOf(() => trustRootFromBuild(text))).toBe(refusal),
  );

  it('have one digest in any order, and another in other roles', () => {
    const digest = (release: readonly (typeof a)[], freshness: readonly (typeof a)[]) =>
      trustRootFromBuild(pinnedKeys({ release, freshness })).digest;
    // The ids are sorted before they are hashed, which makes the digest independent of the order
    // in the build. A role without keys counts as `none`.
    const [first = '', second = ''] = [a.keyId, b.keyId].sort();
    const releaseDigest = sha256Hex(`${first},${second}`);
    expect(digest([a, b], [])).toBe(sha256Hex(`release:${releaseDigest};freshness:none`));
    expect(digest([b, a], [c])).toBe(digest([a, b], [c]));
    // The same three keys, but `b` has moved from release to freshness, and that alone changes the
    // digest.
    expect(digest([a], [b, c])).not.toBe(digest([a, b], [c]));
  });
});

describe('addresses on the feed', () => {
  const feed = { origin: values.feedOrigin };
  const below = `${feed.origin}/kelvora-local/v1/`;

  it('lie below its prefix', () => {
    expect(timestampUrl(feed, 'test')).toBe(`${below}channels/test/timestamp.json`);
    expect(manifestByDigestUrl(feed, 'stable', digest)).toBe(
      `${below}channels/stable/manifests/${digest}.json`,
    );
    expect(fileUrl(feed, '1.2.0/Setup-1.2.0.exe')).toBe(`${below}1.2.0/Setup-1.2.0.exe`);
    // Only small letters are taken, so one digest has one address.
    expect(refusalOf(() => manifestByDigestUrl(feed, 'stable', digest.toUpperCase()))).toBe(
      'ADDRESS_REFUSED digest',
    );
  });

  // A URL parser would resolve the dots, turn the backslash into a slash, drop the tab and cut off
  // a query or fragment, so the address would differ from the path that was given.
  it.each(['../up', 'a/../../up', 'a b', 'a?b', 'a#', 'a\\b', 'a\tb', '%2e%2e/../a'])(
    'never come of a path such as %j',
    path => expect(refusalOf(() => fileUrl(feed, path))).toBe('ADDRESS_REFUSED path'),
  );

  // The start of the text is not enough: `../v2/a` after the prefix begins rightly and still leads
  // out of it once resolved. A name before the host, another port or another scheme is refused
  // too.
  it.each([
    [true, `${below}channels/stable/manifest.json`],
    [false, `${feed.origin}/kelvora-local/v2/a`],
    [false, `${below}../v2/a`],
    [false, `${below}a?b`],
    [false, `${below}a#b`],
    [false, below.replace('//', '//me@')],
    [false, below.replace('https', 'http')],
    [false, below.replace('.example', '.example:8443')],
    [false, 'a'],
  ])('are told from others: %s for %s', (expected, address) =>
    expect(isFeedAddress(feed, address)).toBe(expected),
  );
});
