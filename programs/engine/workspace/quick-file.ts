import { closeSync, fstatSync, openSync, readSync } from 'node:fs';
import type { Source } from '../../shared/files/blocks.ts';

/**
 * Opens a file whose reads hold up everything else: in the worker nothing else waits, and an
 * asynchronous read takes several times as long as a small file does.
 */
export async function withQuickFile<T>(
  path: string,
  beforeRead: (at: number) => Promise<void>,
  work: (file: Source) => Promise<T>,
): Promise<T> {
  const file = openSync(path, 'r');
  try {
    return await work({
      size: fstatSync(file).size,
      async read(into, at) {
        await beforeRead(at);
        return readSync(file, into, 0, into.length, at);
      },
    });
  } finally {
    closeSync(file);
  }
}
