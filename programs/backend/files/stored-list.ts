import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { serialQueue } from '../../../src/shared/queues.ts';
import { type Guard, parseJson } from '../../../src/shared/strict-read.ts';
import { type FileStore, withFile } from '../../shared/files/file-store.ts';
import { SealedFileError } from '../../shared/files/sealed-file.ts';

/** A list that is kept sealed among the workspace's files, and whole at every moment. */
export interface StoredList<Item> {
  all(): Promise<readonly Item[]>;
  /** One after the other; a change that could not be kept did not happen. */
  change(next: (all: readonly Item[]) => readonly Item[]): Promise<void>;
}

export function storedList<Item>(
  files: Pick<FileStore, 'open' | 'write'>,
  id: string,
  areItems: Guard<readonly Item[]>,
  /** Only for a list without which nothing is lost. */
  { mayBeginAnew = false } = {},
): StoredList<Item> {
  const turns = serialQueue();
  let kept: readonly Item[] | null = null;

  async function read(): Promise<readonly Item[]> {
    try {
      return await readWhole();
    } catch (error) {
      if (mayBeginAnew && error instanceof SealedFileError) return [];
      throw error;
    }
  }

  async function readWhole(): Promise<readonly Item[]> {
    const content = await withFile(files, id, file => buffer(file.read()));
    if (!content) return [];
    const found = parseJson(content);
    if (!areItems(found)) throw new SealedFileError('damaged');
    return found;
  }

  return Object.freeze<StoredList<Item>>({
    all: () =>
      turns.run(async () => {
        kept ??= await read();
        return kept;
      }),
    change: next =>
      turns.run(async () => {
        const before = kept ?? (await read());
        const after = next(before);
        if (after !== before)
          await files.write(id, Readable.from([Buffer.from(JSON.stringify(after))]));
        kept = after;
      }),
  });
}
