import { type FileHandle, mkdir, open } from 'node:fs/promises';
import { join } from 'node:path';
import { flushFolder } from '../../../src/shared/atomic-file.ts';
import type { ArchiveEntry, ReadReports } from './archive-reader.ts';

/** Writes what a backup holds into two new folders. */
export interface Extractor extends Required<Pick<ReadReports, 'onEntry' | 'onData'>> {
  /** All of it is on the disk, or the failure is thrown. */
  finish(): Promise<void>;
  /** Lets go of the files after a failure. */
  close(): Promise<void>;
}

/** Flushing one file after the other would wait for the disk each time. */
const FLUSHED_TOGETHER = 16;

export async function extractor(
  roots: Readonly<Record<ArchiveEntry['area'], string>>,
): Promise<Extractor> {
  const folders: string[] = [];
  const flushes = new Set<Promise<void>>();
  let current: FileHandle | null = null;

  const makeFolder = async (path: string) => {
    await mkdir(path, { mode: 0o700 });
    folders.push(path);
  };
  const finishFile = async () => {
    const file = current;
    current = null;
    if (!file) return;
    const flush = file.sync().finally(() => file.close());
    flushes.add(flush);
    // A failure stays in the set and is thrown by the next wait for it.
    flush.then(
      () => flushes.delete(flush),
      () => {},
    );
    if (flushes.size >= FLUSHED_TOGETHER) await Promise.race(flushes);
  };

  for (const root of Object.values(roots)) await makeFolder(root);
  return Object.freeze({
    async onEntry({ area, path, folder }: ArchiveEntry) {
      await finishFile();
      const target = join(roots[area], ...path);
      if (folder) await makeFolder(target);
      else current = await open(target, 'wx', 0o600);
    },
    async onData(chunk: Uint8Array) {
      await current?.appendFile(chunk);
    },
    async finish() {
      await finishFile();
      await Promise.all(flushes);
      for (const folder of folders) await flushFolder(folder);
    },
    async close() {
      await current?.close();
      await Promise.allSettled(flushes);
    },
  });
}
