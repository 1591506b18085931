import { createHash, type Hash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { lstat, readdir, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { UpdateFile } from '../signed/update-manifest.ts';
import { LocalUpdateError } from '../update-error.ts';

/** Where an update's file lies, whole. */
export function downloadPath(folder: string, { path }: Pick<UpdateFile, 'path'>): string {
  return join(folder, DOWNLOADS_FOLDER, basename(path));
}

/** Beside it, what has arrived so far. */
export function partialPathOf(destination: string): string {
  return `${destination}.partial`;
}

/** Leaves only this download there, if any. */
export async function clearDownloads(folder: string, kept?: string): Promise<void> {
  const downloads = join(folder, DOWNLOADS_FOLDER);
  const names = await readdir(downloads).catch(() => []);
  const keeps = kept === undefined ? [] : [kept, partialPathOf(kept)];
  await Promise.all(
    names
      .map(name => join(downloads, name))
      .filter(path => !keeps.includes(path))
      .map(removeDownload),
  );
}

/** One that can't be removed now goes at the next download. */
export async function removeDownload(path: string): Promise<void> {
  await rm(path, { force: true, recursive: true }).catch(() => {});
}

const DOWNLOADS_FOLDER = 'downloads';

/** What the signed manifest says of a file's bytes. */
export type ExpectedFile = Pick<UpdateFile, 'size' | 'sha512'>;

/** Passes only a file that is, at this moment, the one that the signed manifest named. */
export async function verifyUpdateFile(
  file: string,
  { size, sha512 }: ExpectedFile,
): Promise<void> {
  const stats = await lstat(file).catch(() => null);
  if (!stats) throw new LocalUpdateError('LOCAL_UPDATE_FILE_SIZE_MISMATCH', 'missing');
  if (!stats.isFile() || stats.size !== size) {
    throw new LocalUpdateError('LOCAL_UPDATE_FILE_SIZE_MISMATCH');
  }
  const hash = await hashOf(file);
  if (hash.digest('base64') !== sha512) {
    throw new LocalUpdateError('LOCAL_UPDATE_FILE_DIGEST_MISMATCH');
  }
}

/** The digest of what lies in a file, still open for more. */
export async function hashOf(file: string): Promise<Hash> {
  const hash = createHash('sha512');
  for await (const piece of createReadStream(file, { highWaterMark: PIECE_BYTES })) {
    hash.update(piece);
  }
  return hash;
}

/** Large enough to be quick, and small enough that nothing else has to wait for it. */
const PIECE_BYTES = 1_048_576;
