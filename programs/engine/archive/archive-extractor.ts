/*
 * Unpacks a backup through the reader's callbacks: an entry makes a folder or opens a file, and
 * the data after it goes into that file. At most one file is open at a time.
 */
import { closeSync, mkdirSync, openSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { TreeReports } from '../workspace/folder-tree.ts';
import type { OpenArchive } from './archive-head.ts';
import { type ArchiveEntry, type ReadArchive, readArchive } from './archive-reader.ts';

/** Writes what a backup holds into two new folders; nothing is flushed to the disk yet. */
export async function extractArchive(
  archive: OpenArchive,
  key: Uint8Array,
  roots: Readonly<Record<ArchiveEntry['area'], string>>,
  { goOn, onProgress }: TreeReports,
): Promise<ReadArchive> {
  let current: number | null = null;
  const finishFile = () => {
    if (current !== null) closeSync(current);
    current = null;
  };
  // Not recursive, so a root that already exists makes this throw before anything is read.
  for (const root of Object.values(roots)) mkdirSync(root, { mode: 0o700 });
  try {
    return await readArchive(archive, key, {
      goOn,
      onBytes: onProgress,
      onEntry({ area, path, folder }) {
        finishFile();
        const target = join(roots[area], ...path);
        if (folder) mkdirSync(target, { mode: 0o700 });
        else current = openSync(target, 'wx', 0o600);
      },
      onData(chunk) {
        if (current !== null) writeFileSync(current, chunk);
      },
    });
  } finally {
    // No entry follows the last file to close it, and a failure may leave one open.
    finishFile();
  }
}
