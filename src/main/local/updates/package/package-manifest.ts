/*
 * Reads the list of a package's files and accepts it only if its bytes match a digest that the
 * caller brings. Size, digest, strict JSON and the form of each entry are tested in that order,
 * and a failure comes back as a `PackageDamage` in a frozen answer. The later checks of folder and
 * content answer in the same type.
 */
import { join } from 'node:path';
import { safely } from '../../../../shared/guarded.ts';
import { sha256Hex } from '../../../../shared/sha256.ts';
import {
  type Guard,
  type Guarded,
  hexOf,
  isAnything,
  listOf,
  oneOf,
  readRecord,
  record,
  text,
  whole,
} from '../../../../shared/strict-read.ts';
import { parseStrictJson } from '../signed/strict-json.ts';
import type { PackageFiles } from './package-files.ts';

/** The build writes it (`scripts/package-folder.mjs`), and bakes its digest into the program. */
export const PACKAGE_MANIFEST_FILE = 'package-manifest.json';
const PACKAGE_MANIFEST_FORMAT = 'kelvora-local-package-manifest/2';
/**
 * Bounds the list here and also the walk through the folder, which gives up beyond it.
 */
export const MOST_PACKAGE_FILES = 5000;

/** Below the package's folder, with `/` between its parts. */
const isPackagePath: Guard<string> = (value): value is string =>
  text(1024)(value) &&
  value !== PACKAGE_MANIFEST_FILE &&
  !/[\\:]/.test(value) &&
  value.split('/').every(part => !['', '.', '..'].includes(part));

/**
 * Zero bytes are allowed, so an empty file can be listed.
 */
const isPackagedFile = record({ path: isPackagePath, bytes: whole(0), sha256: hexOf(32) });
export type PackagedFile = Guarded<typeof isPackagedFile>;

/** What is wrong with a package; for the log. */
export type PackageDamage =
  | 'file-functions'
  | 'baked-digest'
  | 'manifest-missing'
  | 'manifest'
  | 'manifest-digest'
  | 'manifest-form'
  | 'folder'
  | 'file-missing'
  | 'file-extra'
  | 'file-size'
  | 'file-unreadable'
  | 'file-content';

export type PackageCheck =
  | { readonly ok: true; readonly files: readonly PackagedFile[] }
  | { readonly ok: false; readonly detail: PackageDamage };

export function damaged(detail: PackageDamage): PackageCheck {
  return Object.freeze({ ok: false, detail });
}

/**
 * Compared with the file's status, so that a larger file is never loaded into memory.
 */
const MOST_MANIFEST_BYTES = 4 * 1024 * 1024;
const DEPTH = 4;

/** Nothing of the list is read before its bytes are known to be those of the build. */
export function readPackageManifest(
  packageFolder: string,
  bakedDigest: string,
  files: PackageFiles,
): PackageCheck {
  // Has its own detail, so that the log tells an unusable digest in the program from a changed
  // manifest.
  if (!hexOf(32)(bakedDigest)) return damaged('baked-digest');
  const path = join(packageFolder, PACKAGE_MANIFEST_FILE);
  const status = safely(() => files.status(path), null);
  if (status === null) return damaged('manifest-missing');
  // The status doesn't follow links, so a link in the manifest's place is refused here.
  if (status.kind !== 'file' || status.bytes > MOST_MANIFEST_BYTES) return damaged('manifest');
  const bytes = safely(() => files.readWhole(path), null);
  if (bytes === null) return damaged('manifest-missing');
  // Taken over the raw bytes: one added space is enough to fail, even where the JSON would mean
  // the same.
  if (sha256Hex(bytes) !== bakedDigest) return damaged('manifest-digest');
  const listed = safely(() => readList(bytes), null);
  return listed === null ? damaged('manifest-form') : Object.freeze({ ok: true, files: listed });
}

function readList(bytes: Uint8Array): readonly PackagedFile[] | null {
  const json = parseStrictJson(Buffer.from(bytes).toString('utf8'), { maxDepth: DEPTH });
  const files = readRecord(json, MANIFEST)?.files;
  return files && isAscending(files) ? Object.freeze(files) : null;
}

/** Also keeps a path from being listed twice. */
function isAscending(files: readonly PackagedFile[]): boolean {
  // Compares by UTF-16 code units, so `B.js` comes before `a.js`; a list sorted by locale could
  // fail. An empty list passes.
  return files.every(({ path }, at) => at === 0 || path > (files[at - 1]?.path ?? ''));
}

/**
 * `totals` may hold anything, since it isn't used: the check adds up the sizes itself.
 */
const MANIFEST = {
  format: oneOf([PACKAGE_MANIFEST_FORMAT]),
  files: listOf(isPackagedFile, MOST_PACKAGE_FILES),
  totals: isAnything,
};
