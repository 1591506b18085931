import { readdir, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { UpdateFile } from '../signed/update-manifest.ts';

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
