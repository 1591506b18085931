import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import type { DiskReserve } from '../../../src/shared/disk-reserve.ts';
import { succeeds } from '../../../src/shared/guarded.ts';
import { serialQueue } from '../../../src/shared/queues.ts';
import { type Guard, parseJson } from '../../../src/shared/strict-read.ts';
import { type FileStore, withFile } from '../../shared/files/file-store.ts';
import { SealedFileError } from '../../shared/files/sealed-file.ts';
import { changeOf } from '../../shared/list-changes.ts';

/** A list that is kept sealed among the workspace's files, and whole at every moment. */
export function storedList<Item>(
  files: Pick<FileStore, 'open' | 'write'>,
  id: string,
  areItems: Guard<readonly Item[]>,
  { mayBeginAnew = false, reserve }: StoredListOptions = {},
) {
  const turns = serialQueue();
  let kept: readonly Item[] | null = null;
  let isWritten = true;
  let written: Written<Item> | null = null;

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

  async function write(all: readonly Item[]) {
    const text = textOf(all, written);
    const put = () => files.write(id, Readable.from([text]));
    await (reserve?.use(put) ?? put());
    written = { all, text };
    isWritten = true;
  }

  return Object.freeze({
    all: () =>
      turns.run(async () => {
        kept ??= await read();
        return kept;
      }),
    /** One after the other; a change that could not be kept did not happen. */
    change: (next: (all: readonly Item[]) => readonly Item[]) =>
      turns.run(async () => {
        const before = kept ?? (await read());
        const after = next(before);
        if (after !== before || !isWritten) await write(after);
        kept = after;
      }),
    /**
     * The same for what is so already, whatever the disk takes: what it refuses goes with the next
     * change. Answers whether the disk has it.
     */
    note: (next: (all: readonly Item[]) => readonly Item[]) =>
      turns.run(async () => {
        const before = kept ?? (await read());
        kept = next(before);
        if (kept !== before) isWritten = false;
        return isWritten || succeeds(write(kept));
      }),
  });
}

interface StoredListOptions {
  /** Only for a list without which nothing is lost. */
  readonly mayBeginAnew?: boolean;
  /** For one that must also be written where the disk is full. */
  readonly reserve?: Pick<DiskReserve, 'use'> | undefined;
}

interface Written<Item> {
  readonly all: readonly Item[];
  readonly text: Buffer;
}

/** Where items only came to the front of thousands, as most do, the others are not put into words anew. */
function textOf<Item>(all: readonly Item[], written: Written<Item> | null): Buffer {
  if (written && written.all.length > 0) {
    const { at, gone, come } = changeOf(written.all, all);
    if (at === 0 && gone === 0 && come.length > 0)
      return Buffer.concat([
        Buffer.from(`${JSON.stringify(come).slice(0, -1)},`),
        written.text.subarray(1),
      ]);
  }
  return Buffer.from(JSON.stringify(all));
}
