/*
 * Checks how the update manifest and the freshness statement are parsed, and with which text each
 * bad one is refused. One valid document of either kind is the base; a case replaces some of its
 * members, turns the result into JSON bytes and parses them. The refusal names a code and mostly
 * the path of the member at fault, so cases that break two rules at once also fix the order of the
 * checks.
 */
import { describe, expect, it } from 'vitest';
import {
  MAX_MANIFEST_LIFETIME_WITH_FRESHNESS_MS,
  parseUpdateManifest,
  type UpdateChannel,
} from '../../../../src/main/local/updates/signed/update-manifest.ts';
import { parseUpdateTimestamp } from '../../../../src/main/local/updates/signed/update-timestamp.ts';
import { refusalOf } from './refusal.ts';

const bytes = (document: object) => Buffer.from(JSON.stringify(document));
const thumbprint = 'A1'.repeat(20);
/**
 * The size is 2 to the power of 32, the largest that is taken: one byte more is refused below.
 */
const setup = {
  platform: 'win32',
  arch: 'x64',
  kind: 'nsis',
  path: '1.2.0/Setup_1.2.0.exe',
  size: 4_294_967_296,
  sha512: Buffer.alloc(64, 7).toString('base64'),
  signer: { thumbprints: [thumbprint] },
};
/**
 * A file for darwin is taken without a signer, whereas setup for win32 is refused without one.
 */
const image = { ...setup, platform: 'darwin', kind: 'dmg', signer: null };
/**
 * This emoji is one code point but two UTF-16 units, so 280 of them have a string length of 560.
 * They are taken, while 281 single letters are refused: the limit counts code points.
 */
const notes = { he: '👪'.repeat(280), en: 'Faster.', ar: 'أسرع.' };
const release = {
  version: '1.2.0',
  releasedAt: '2024-02-29T12:00:00Z',
  minimumVersion: '1.0.0-rc.1',
  notes,
  files: [setup, image],
};
/**
 * The lifetime is exactly seven days, the longest that passes when no maxLifetimeMs is given.
 */
const manifest = {
  format: 'kelvora-local-update-manifest/1',
  product: 'kelvora-local',
  channel: 'stable',
  sequence: 1,
  issuedAt: '2026-01-01T00:00:00Z',
  expiresAt: '2026-01-08T00:00:00Z',
  releases: [release],
  withdrawn: [{ version: '1.1.0-rc.1', reason: 'LOSES_MAIL' }],
};

/**
 * The merge is shallow: a change replaces a whole top-level member, so nested changes have to be
 * built with the helpers below.
 */
const read = (change: object, channel: UpdateChannel = 'stable') =>
  parseUpdateManifest(bytes({ ...manifest, ...change }), { channel });

describe('an update manifest', () => {
  it('is read into versions and times that nothing can change', () => {
    const got = read({});
    expect(got).toMatchObject({
      issuedAt: Date.UTC(2026, 0, 1),
      releases: [
        {
          version: { minor: 2, text: '1.2.0' },
          minimumVersion: { prerelease: ['rc', 1] },
          releasedAt: Date.UTC(2024, 1, 29, 12),
          notes,
          files: [setup, image],
        },
      ],
      withdrawn: [{ version: { text: '1.1.0-rc.1' }, reason: 'LOSES_MAIL' }],
    });
    // The thumbprints lie deepest in the result, so this shows that freezing reaches beyond the
    // outer object.
    expect(Object.isFrozen(got.releases[0]?.files[0]?.signer?.thumbprints)).toBe(true);
  });

  const after7Days = { expiresAt: '2026-01-08T00:00:01Z' };
  // A prerelease version is taken on the beta channel and refused on stable.
  const preview = { releases: [{ ...release, version: '1.2.0-rc.1' }] };

  it('may offer nothing, live longer beside a freshness statement, and offer trials elsewhere', () => {
    expect(read({ releases: [], withdrawn: [] }).releases).toEqual([]);
    expect(read({ ...preview, channel: 'beta' }, 'beta').releases).toHaveLength(1);
    const maxLifetimeMs = MAX_MANIFEST_LIFETIME_WITH_FRESHNESS_MS;
    const longLived = bytes({ ...manifest, ...after7Days });
    expect(parseUpdateManifest(longLived, { channel: 'stable', maxLifetimeMs })).toBeTruthy();
  });

  // Makes one release for each change. Two empty changes therefore give the same version twice,
  // which is refused.
  const releases = (...changes: object[]) => ({
    releases: changes.map(change => ({ ...release, ...change })),
  });
  // The valid image stands first, so a refusal has to point to index 1 and not just to the first
  // file.
  const file = (change: object) => releases({ files: [image, { ...setup, ...change }] });
  const signer = (...thumbprints: unknown[]) => file({ signer: { thumbprints } });
  // The empty Arabic note is itself refused, so a refusal that names the Hebrew one shows that
  // Hebrew is checked first.
  const note = (text: string) => releases({ notes: { ...notes, he: text, ar: '' } });

  // The first entry is the refusal, and each change after it must lead to exactly that text. A
  // wrong product beside a wrong channel gives WRONG_PRODUCT, and a wrong channel beside sequence
  // 0 gives WRONG_CHANNEL, so the earlier check speaks. The shortened sha512 is still valid base64
  // but decodes to 61 bytes instead of 64.
  it.each<[string, ...object[]]>([
    ['MANIFEST_INVALID members', { more: 1 }],
    ['MANIFEST_INVALID format', { format: '', product: '' }],
    ['WRONG_PRODUCT', { product: 'other', channel: 'beta' }],
    ['MANIFEST_INVALID channel', { channel: 'nightly' }],
    ['WRONG_CHANNEL', { channel: 'beta', sequence: 0 }],
    ['MANIFEST_INVALID sequence', { sequence: 0 }, { sequence: 1.5 }, { sequence: 2 ** 53 }],
    [
      'MANIFEST_INVALID issuedAt',
      { issuedAt: '2026-02-29T00:00:00Z' },
      { issuedAt: '2025-12-31T24:00:00Z' },
      { issuedAt: '2026-01-01T00:00:00.000Z' },
      { issuedAt: '2026-01-01T00:00:00+00:00' },
      { issuedAt: '2026-01-01 00:00:00Z' },
      { issuedAt: 1_767_225_600_000 },
    ],
    ['MANIFEST_INVALID expiresAt', after7Days, { expiresAt: manifest.issuedAt, releases: 0 }],
    ['MANIFEST_INVALID releases', { releases: Array(65).fill(release) }, releases({}, {})],
    ['MANIFEST_INVALID releases.1', releases({}, { more: 1 })],
    ['MANIFEST_INVALID releases.0.version', preview, releases({ version: '1.2' })],
    ['MANIFEST_INVALID releases.0.minimumVersion', releases({ minimumVersion: '1.2.0', notes: 1 })],
    ['MANIFEST_INVALID releases.0.notes', releases({ notes: { en: 'Only English.' } })],
    [
      'MANIFEST_INVALID releases.0.notes.he',
      ...[' \ufeff\n', 'a\nb', 'a\u2028', '\u202eevil', 'a\u0085', 'א'.repeat(281)].map(note),
    ],
    ['MANIFEST_INVALID releases.0.notes.ar', note('טוב')],
    [
      'MANIFEST_INVALID releases.0.files',
      releases({ files: [] }),
      releases({ files: [setup, setup] }),
    ],
    ['MANIFEST_INVALID releases.0.files.1', file({ more: 1 })],
    ['MANIFEST_INVALID releases.0.files.1.platform', file({ platform: 'Win32', arch: '' })],
    [
      'MANIFEST_INVALID releases.0.files.1.path',
      ...[
        'a/../b',
        '.hidden',
        '/a',
        'a//b',
        'a\\b',
        'a/',
        'a'.repeat(81),
        `${'a/'.repeat(8)}a`,
      ].map(path => file({ path })),
    ],
    ['MANIFEST_INVALID releases.0.files.1.size', file({ size: 0 }), file({ size: 4_294_967_297 })],
    ['MANIFEST_INVALID releases.0.files.1.sha512', file({ sha512: setup.sha512.slice(4) })],
    [
      'MANIFEST_INVALID releases.0.files.1.signer',
      file({ signer: null }),
      file({ platform: 'linux' }),
      signer(),
      signer(thumbprint, thumbprint),
      signer(thumbprint.toLowerCase()),
      signer(...['1', '2', '3', '4', '5'].map(digit => digit.repeat(40))),
    ],
    ['MANIFEST_INVALID releases.0.releasedAt', releases({ releasedAt: null })],
    ['MANIFEST_INVALID withdrawn', { withdrawn: null }],
    ['MANIFEST_INVALID withdrawn.0.reason', { withdrawn: [{ version: '1.0.0', reason: 'old' }] }],
    [
      'MANIFEST_INVALID withdrawn.1.version',
      { withdrawn: [...manifest.withdrawn, { version: '1.1.0-rc.1', reason: '' }] },
    ],
  ])('is refused: %s', (refusal, ...changes) => {
    for (const change of changes) {
      // The second argument shows which change failed, cut short because a list of 65 releases
      // would flood the report.
      expect(
        refusalOf(() => read(change)),
        JSON.stringify(change).slice(0, 300),
      ).toBe(refusal);
    }
  });
});

describe('a freshness statement', () => {
  const named = { sha256: 'a'.repeat(64), sequence: 3 };
  // Two days is the longest life that passes here; one second more is refused.
  const statement = {
    format: 'kelvora-local-update-timestamp/1',
    product: 'kelvora-local',
    channel: 'test',
    manifest: named,
    issuedAt: '2026-01-01T00:00:00Z',
    expiresAt: '2026-01-03T00:00:00Z',
  };
  const parse = (change: object) =>
    parseUpdateTimestamp(bytes({ ...statement, ...change }), { channel: 'test' });

  it('names the current manifest', () =>
    expect(parse({})).toEqual({
      channel: 'test',
      manifestSha256: named.sha256,
      manifestSequence: 3,
      issuedAt: Date.UTC(2026, 0, 1),
      expiresAt: Date.UTC(2026, 0, 3),
    }));

  // Five nested levels are refused as json, before the members are looked at. The format of a
  // manifest is refused too, so neither document can pass for the other. An extra member beside
  // the digest is reported under manifest.sha256.
  it.each([
    ['TIMESTAMP_INVALID json', { manifest: { sha256: { too: { deep: {} } } } }],
    ['TIMESTAMP_INVALID format', { format: manifest.format }],
    ['WRONG_PRODUCT timestamp', { product: 'other' }],
    ['WRONG_CHANNEL timestamp', { channel: 'stable' }],
    ['TIMESTAMP_INVALID manifest.sha256', { manifest: { ...named, more: 1 } }],
    ['TIMESTAMP_INVALID manifest.sha256', { manifest: { ...named, sha256: 'A'.repeat(64) } }],
    ['TIMESTAMP_INVALID manifest.sequence', { manifest: { ...named, sequence: '3' } }],
    ['TIMESTAMP_INVALID expiresAt', { expiresAt: '2026-01-03T00:00:01Z' }],
  ])('is refused: %s', (refusal, change) => expect(refusalOf(() => parse(change))).toBe(refusal));
});
