/*
 * Compares a package folder with the list that the build made of it, the cheapest test first: the
 * manifest's own digest, then names and sizes, then the content of each file. The manifest has to
 * come first, since the other two stages measure against its list. The first damage found ends the
 * check. Disk calls are synchronous, so the hashing gives way to the event loop by the clock, and
 * the progress is told in bytes on the way.
 */
import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { safely } from '../../../../shared/guarded.ts';
import { systemClock } from '../../../../shared/timers.ts';
import { filesOfFolder, type PackageFiles, packageCheckFiles } from './package-files.ts';
import {
  damaged,
  PACKAGE_MANIFEST_FILE,
  type PackageCheck,
  type PackageDamage,
  type PackagedFile,
  readPackageManifest,
} from './package-manifest.ts';

/** Both in bytes. */
type PackageProgress = (done: number, total: number) => void;

/**
 * An option left undefined takes its default, but `files: null` doesn't: it reaches the check and
 * is answered with `file-functions`.
 */
interface PackageCheckOptions {
  /** Null: nothing here shows the package's files as they are. */
  readonly files?: PackageFiles | null | undefined;
  /** In milliseconds. */
  readonly now?: (() => number) | undefined;
  /** Lets everything run that already waits. */
  readonly pause?: (() => Promise<unknown>) | undefined;
  /** How long it hashes between two pauses. */
  readonly sliceMs?: number | undefined;
  readonly onProgress?: PackageProgress | undefined;
}

/** A card that is drawn meanwhile keeps moving. */
const PACKAGE_CHECK_SLICE_MS = 8;
/**
 * One buffer serves every file: 2.5 MiB are read as 1, 1 and 0.5 MiB. The clock is looked at after
 * each read, so a larger buffer would also make the pauses less punctual.
 */
const BUFFER_BYTES = 1024 * 1024;
const PROGRESS_STEPS = 25;

/** What the start asks; the progress comes in a few steps. */
export function checkLocalPackageInSteps(
  packageFolder: string,
  bakedDigest: string,
  onProgress: PackageProgress = () => {},
): Promise<PackageCheck> {
  return checkPackageAtStart(packageFolder, bakedDigest, {
    onProgress: progressInSteps(onProgress),
  });
}

/** Whether a folder holds exactly the files that the build put there. Never fails. */
export async function checkPackageAtStart(
  packageFolder: string,
  bakedDigest: string,
  options: PackageCheckOptions = {},
): Promise<PackageCheck> {
  const {
    files = packageCheckFiles(),
    now = systemClock.elapsed,
    pause = nextTurn,
    sliceMs = PACKAGE_CHECK_SLICE_MS,
    onProgress,
  } = options;
  if (files === null) return damaged('file-functions');
  const manifest = readPackageManifest(packageFolder, bakedDigest, files);
  if (!manifest.ok) return manifest;
  const total = manifest.files.reduce((sum, { bytes }) => sum + bytes, 0);
  // A progress callback that throws must not change the verdict.
  const tell = (done: number) => safely(() => onProgress?.(done, total), undefined);

  tell(0);
  // Lets the zero be shown before the walk through the folder blocks the thread.
  await pause();
  // Cheap to see, so it is seen before anything is read.
  const misplaced = damageOfFolder(packageFolder, manifest.files, files);
  if (misplaced !== null) return damaged(misplaced);
  await pause();
  const changed = await damageOfContent(packageFolder, manifest.files, {
    files,
    now,
    pause,
    sliceMs: Math.max(1, sliceMs),
    tell,
  });
  if (changed !== null) return damaged(changed);
  tell(total);
  return manifest;
}

function damageOfFolder(
  folder: string,
  listed: readonly PackagedFile[],
  files: PackageFiles,
): PackageDamage | null {
  const found = safely(() => filesOfFolder(folder, files), null);
  if (found === null) return 'folder';
  if (!listed.every(({ path }) => found.has(path))) return 'file-missing';
  // Every listed path was found, none is listed twice, and the manifest can't list itself. So
  // three listed files must give exactly four found ones, and any other count means a stranger.
  if (found.size !== listed.length + 1 || !found.has(PACKAGE_MANIFEST_FILE)) return 'file-extra';
  for (const { path, bytes } of listed) {
    const status = safely(() => files.status(join(folder, path)), null);
    if (status === null) return 'file-missing';
    if (status.bytes !== bytes) return 'file-size';
  }
  return null;
}

interface Reading {
  readonly files: PackageFiles;
  readonly now: () => number;
  readonly pause: () => Promise<unknown>;
  readonly sliceMs: number;
  readonly tell: (done: number) => void;
}

async function damageOfContent(
  folder: string,
  listed: readonly PackagedFile[],
  { files, now, pause, sliceMs, tell }: Reading,
): Promise<PackageDamage | null> {
  const buffer = new Uint8Array(BUFFER_BYTES);
  // The slice and the count run on across files, so that many small files together also lead to a
  // pause.
  let sliceEnd = now() + sliceMs;
  let done = 0;

  async function damageOf(file: number, { bytes, sha256 }: PackagedFile) {
    const hash = createHash('sha256');
    let at = 0;
    while (at < bytes) {
      const read = files.read(file, buffer, Math.min(buffer.length, bytes - at), at);
      // The file became shorter after its size was compared. Without this the loop would never
      // end.
      if (read === 0) return 'file-unreadable';
      // A short read leaves older bytes behind it in the buffer; they must stay out of the hash.
      hash.update(buffer.subarray(0, read));
      at += read;
      done += read;
      if (now() < sliceEnd) continue;
      tell(done);
      await pause();
      // Taken after the pause, so that the time others used isn't charged to the next slice.
      sliceEnd = now() + sliceMs;
    }
    // Only a read that finds nothing proves that the file ends here.
    if (files.read(file, buffer, 1, at) > 0) return 'file-size';
    return hash.digest('hex') === sha256 ? null : 'file-content';
  }

  for (const entry of listed) {
    try {
      const file = files.open(join(folder, entry.path));
      try {
        // Awaited here, so that the file is closed only after its last read, and a failed read
        // reaches the `catch` below.
        const damage = await damageOf(file, entry);
        if (damage !== null) return damage;
      } finally {
        // An error thrown in `finally` would replace the verdict that is being returned.
        safely(() => files.close(file), undefined);
      }
    } catch {
      return 'file-unreadable';
    }
  }
  return null;
}

/** Tells of each step once, however often it is told. */
function progressInSteps(
  publish: PackageProgress,
  steps: number = PROGRESS_STEPS,
): PackageProgress {
  // Below every real step, so that step 0 is published too.
  let last = -1;
  return (done, total) => {
    if (total <= 0) return;
    // Of 1000 bytes, 130 and 150 both give step 3 (3.25 and 3.75), so the second is dropped; 160
    // gives step 4.
    const step = done >= total ? steps : Math.floor((done * steps) / total);
    if (step === last) return;
    last = step;
    publish(Math.min(done, total), total);
  };
}
