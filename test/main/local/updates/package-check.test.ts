/*
 * Builds a small package folder on the real disk, has its manifest written by the build script,
 * spoils one or the other, and looks at the detail the check refuses with. The digest goes to the
 * check apart from the folder, so a changed manifest is noticed as well as a changed file. Other
 * tests write a manifest by hand, or replace single disk or clock functions, to change a file in
 * the middle of a read or to count pauses.
 */
import { createHash } from 'node:crypto';
import {
  appendFileSync,
  mkdirSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { writePackageManifest } from '../../../../scripts/package-folder.mjs';
import {
  checkLocalPackageInSteps,
  checkPackageAtStart,
} from '../../../../src/main/local/updates/package/package-check.ts';
import {
  type PackageFiles,
  packageCheckFiles,
} from '../../../../src/main/local/updates/package/package-files.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

const MANIFEST = 'package-manifest.json';
const MIB = 1024 * 1024;
/**
 * The real disk functions. Tests spread them and replace one, so that the rest of the check still
 * works on real files.
 */
const DISK = packageCheckFiles();

/** As the build leaves it, and then changed. */
async function packaged(change: (at: (path: string) => string) => unknown = () => {}) {
  const folder = await temporaryFolder();
  const at = (path: string) => join(folder, path);
  mkdirSync(at('pages/app'), { recursive: true });
  writeFileSync(at('Engine.js'), 'engine');
  writeFileSync(at('empty.js'), '');
  // Three whole MiB and five bytes more, so this file takes four reads. With one each for
  // `Engine.js` and `desktop.js`, and none for the empty file, a whole check makes six.
  writeFileSync(at('pages/app.pack'), Buffer.alloc(3 * MIB + 5, 'pages'));
  writeFileSync(at('pages/app/desktop.js'), 'desktop');
  const digest = await writePackageManifest(folder);
  // Changes come after the manifest is written. Made before, they would be listed in it and the
  // package would be whole.
  await change(at);
  return { folder, digest, at };
}

it('finds the folder whole that the build made, and tells of it in steps', async () => {
  // An empty folder is no file that could do harm.
  const { folder, digest } = await packaged(at => mkdirSync(at('pages/empty')));
  const told: number[] = [];
  const check = await checkLocalPackageInSteps(folder, digest, (done, total) => {
    told.push(done / total);
    // A reporter that fails must not end the check: this throws at every call, and yet the last
    // share told is 1.
    throw new Error('The card is gone.');
  });
  expect(check).toMatchObject({ ok: true });
  expect(check.ok && check.files.map(({ path }) => path)).toEqual([
    'Engine.js',
    'empty.js',
    'pages/app.pack',
    'pages/app/desktop.js',
  ]);
  expect([told.at(0), told.at(-1), told.length <= 26]).toEqual([0, 1, true]);
});

// `truncateSync` also lengthens a file: at 4 MiB + 1 the manifest is filled up with zero bytes. It
// is refused as `manifest` and not as `manifest-digest`, so its size counts before its digest.
it.each<[string, (at: (path: string) => string) => unknown, string]>([
  [
    'a changed byte',
    at => writeFileSync(at('Engine.js'), 'engine'.replace('g', 'G')),
    'file-content',
  ],
  ['a longer file', at => appendFileSync(at('Engine.js'), ' '), 'file-size'],
  ['a shorter file', at => truncateSync(at('pages/app.pack'), 5), 'file-size'],
  ['a missing file', at => rmSync(at('pages/app/desktop.js')), 'file-missing'],
  ['an added file', at => writeFileSync(at('pages/.DS_Store'), ''), 'file-extra'],
  ['a link within the package', at => symlinkSync(at('empty.js'), at('pages/link')), 'folder'],
  [
    'a link in the place of a file',
    at => {
      rmSync(at('empty.js'));
      symlinkSync('/dev/null', at('empty.js'));
    },
    'folder',
  ],
  ['no manifest', at => rmSync(at(MANIFEST)), 'manifest-missing'],
  ['a manifest with one more blank', at => appendFileSync(at(MANIFEST), ' '), 'manifest-digest'],
  ['an endless manifest', at => truncateSync(at(MANIFEST), 4 * MIB + 1), 'manifest'],
  [
    'a link in the place of the manifest',
    at => {
      rmSync(at(MANIFEST));
      symlinkSync(at('Engine.js'), at(MANIFEST));
    },
    'manifest',
  ],
])('refuses a package with %s', async (_, change, detail) => {
  const { folder, digest } = await packaged(change);
  const opened: string[] = [];
  const files = {
    ...DISK,
    open(path: string) {
      opened.push(path);
      return DISK.open(path);
    },
  };
  expect(await checkPackageAtStart(folder, digest, { files })).toEqual({ ok: false, detail });
  // What a look at the folder shows is seen before any file is read.
  expect(opened.length > 0).toBe(detail === 'file-content');
});

it.each<[string, (at: (path: string) => string) => unknown, string]>([
  ['grows', at => appendFileSync(at('pages/app.pack'), ' '), 'file-size'],
  ['shrinks', at => truncateSync(at('pages/app.pack'), MIB), 'file-unreadable'],
  ['changes', at => writeFileSync(at('pages/app/desktop.js'), 'DESKTOP'), 'file-content'],
  ['goes', at => rmSync(at('pages/app/desktop.js')), 'file-unreadable'],
])('sees that a file %s while the package is read', async (_, change, detail) => {
  const { folder, digest, at } = await packaged();
  let reads = 0;
  const files = {
    ...DISK,
    read(file: number, into: Uint8Array, length: number, position: number) {
      // Acts just before the second read of a whole MiB, when `app.pack` is partly read and
      // `desktop.js` is not yet. The look at the folder is over by then, so a file that goes is
      // `file-unreadable` here and not `file-missing`.
      if (length === MIB && ++reads === 2) change(at);
      return DISK.read(file, into, length, position);
    },
  };
  expect(await checkPackageAtStart(folder, digest, { files })).toEqual({ ok: false, detail });
});

const ENTRY = { path: 'a', bytes: 0, sha256: '0'.repeat(64) };
/**
 * `totals` is null and not left out, since the form requires the member. `JSON.stringify` drops a
 * member that is undefined, which is how the last row below makes one too few.
 */
const listing = (...files: unknown[]) => ({
  format: 'kelvora-local-package-manifest/2',
  files,
  totals: null,
});

// Paths are ordered by character code: `B` is 66 and `a` is 97, so `a` before `B` is out of order.
it.each<[string, unknown]>([
  ...['', '/a', 'a/', 'a//b', '.', 'a/../b', 'a\\b', 'c:a', MANIFEST, 'a'.repeat(1025)].map(
    (path): [string, unknown] => [`the path ${path.slice(0, 30)}`, listing({ ...ENTRY, path })],
  ),
  ['a file twice', listing(ENTRY, ENTRY)],
  ['files out of order', listing(ENTRY, { ...ENTRY, path: 'B' })],
  ['a digest in capitals', listing({ ...ENTRY, sha256: 'A'.repeat(64) })],
  ['half a byte', listing({ ...ENTRY, bytes: 0.5 })],
  ['less than nothing', listing({ ...ENTRY, bytes: -1 })],
  ['a member too many', { ...listing(ENTRY), more: 1 }],
  ['another format', { ...listing(ENTRY), format: 'kelvora-local-package-manifest/1' }],
  ['a member too few', { ...listing(ENTRY), totals: undefined }],
])('refuses a manifest with %s', async (_, manifest) => {
  const folder = await temporaryFolder();
  const written = JSON.stringify(manifest);
  writeFileSync(join(folder, MANIFEST), written);
  // Made of the faulty text itself, so that the digest matches and the refusal comes from the form
  // alone.
  const digest = createHash('sha256').update(written).digest('hex');
  const refused = { ok: false, detail: 'manifest-form' };
  expect(await checkPackageAtStart(folder, digest)).toEqual(refused);
  const capitals = { ok: false, detail: 'baked-digest' };
  expect(await checkPackageAtStart(folder, digest.toUpperCase())).toEqual(capitals);
});

it.each([
  [5000, { ok: true }],
  [5001, { ok: false, detail: 'manifest-form' }],
])('takes as many files as a manifest may list: %i', async (count, expected) => {
  // Five digits each, from 10000 on, so that the order as text is the order as numbers and the
  // list is sorted.
  const names = Array.from({ length: count }, (_, at) => String(10_000 + at));
  const sha256 = createHash('sha256').digest('hex');
  const written = Buffer.from(
    JSON.stringify(listing(...names.map(path => ({ path, bytes: 0, sha256 })))),
  );
  // Nothing is written to disk: each name counts as an empty file, which fits the SHA-256 of no
  // bytes above.
  const files: PackageFiles = {
    status: () => ({ kind: 'file', bytes: 0 }),
    list: () => [MANIFEST, ...names],
    readWhole: () => written,
    open: () => 0,
    read: () => 0,
    close() {},
  };
  const digest = createHash('sha256').update(written).digest('hex');
  expect(await checkPackageAtStart('', digest, { files })).toMatchObject(expected);
});

it('lets the program breathe after each slice', async () => {
  const { folder, digest } = await packaged();
  let time = 0;
  let pauses = 0;
  const options = {
    sliceMs: 8,
    // Time passes only when it is asked for, 4 ms at a time, so two questions fill a slice of 8
    // ms.
    now() {
      time += 4;
      return time;
    },
    async pause() {
      pauses += 1;
    },
  };
  expect((await checkPackageAtStart(folder, digest, options)).ok).toBe(true);
  // Two before anything is read, and one after every second of the six reads.
  expect(pauses).toBe(2 + 3);
});
