import { randomBytes } from 'node:crypto';
import { lstat, open, readdir, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import {
  flushFolder,
  makeFolderDurably,
  renameWhenFree,
  unlessMissing,
} from '../../../src/shared/atomic-file.ts';
import { keyedQueue } from '../../../src/shared/queues.ts';
import { isUuid } from '../../../src/shared/strict-read.ts';
import { sourceOf } from './blocks.ts';
import { openSealed, sealTo } from './sealed-file.ts';

/**
 * The workspace's files, each sealed under the file-storage key and named by its id alone. None is
 * ever changed in place: an update's backup names the same files.
 */
export type FileStore = ReturnType<typeof fileStore>;

export interface StoredFile {
  readonly length: number;
  /** The content from `start` up to, but without, `end`. */
  read(start?: number, end?: number): AsyncIterable<Buffer>;
  close(): Promise<void>;
}

/**
 * What a write leaves when the program is killed; neither read nor backed up. It stands above the
 * files' own folders, where a start finds it without looking through all of them.
 */
export const UNFINISHED = '.unfinished';
/** The ending of the marks, which stand there too. A backup has them, since it has the list. */
export const TAKEN_OUT = '.removed';
/** It ends like the other, so that every backup knows it for a mark. */
const UNLISTED = `.unlisted${TAKEN_OUT}`;

export function fileStore(
  root: string,
  key: Uint8Array,
  /** For a few files, which need no folders. */
  { isFlat = false } = {},
) {
  const changes = keyedQueue<string>();
  const pathOf = (id: string) => {
    if (!isUuid(id)) throw new Error('A stored file is named by a UUID.');
    return isFlat ? join(root, id) : join(root, id.slice(0, 2), id);
  };
  const markOf = (id: string, ending = TAKEN_OUT) => join(root, `${id}${ending}`);
  const unfinishedPath = () => join(root, `${randomBytes(8).toString('hex')}${UNFINISHED}`);

  /** An update's backup may name the same content, so that it must not be cut off itself. */
  async function empty(mark: string) {
    const unfinished = unfinishedPath();
    try {
      await writeFile(unfinished, '', { flag: 'wx', mode: 0o600 });
      await renameWhenFree(unfinished, mark);
    } catch {
      // Not even a place for a name: the room counts more than the mark.
      await Promise.all([unfinished, mark].map(path => rm(path, { force: true })));
    }
  }

  /** Of which files there is such a mark. */
  async function marked(ending: string): Promise<readonly string[]> {
    const marks = (await readdir(root)).filter(name => name.endsWith(ending));
    return marks.map(name => name.slice(0, -ending.length)).filter(isUuid);
  }

  async function remove(id: string) {
    const path = pathOf(id);
    const removed = await changes.run(id, () => unlessMissing(rm(path), null));
    if (removed === null) return;
    // Else a power cut could bring back what the person was told is gone.
    await flushFolder(dirname(path));
  }

  return Object.freeze({
    /**
     * Keeps the whole content or, when it breaks off, what stood there before; answers its length.
     * Nothing can change the file between the last question, whether it may, and the write itself.
     */
    async write(
      id: string,
      content: AsyncIterable<Uint8Array>,
      mayReplace: () => Promise<boolean> = async () => true,
    ) {
      const path = pathOf(id);
      const unfinished = unfinishedPath();
      await makeFolderDurably(dirname(path));
      try {
        const file = await open(unfinished, 'wx', 0o600);
        let length: number;
        try {
          length = await sealTo(file, key, content);
          await file.sync();
        } finally {
          await file.close();
        }
        await changes.run(id, async () => {
          if (!(await mayReplace())) throw new Error('The file was changed meanwhile.');
          await renameWhenFree(unfinished, path);
        });
        await flushFolder(dirname(path));
        return length;
      } catch (error) {
        await rm(unfinished, { force: true });
        throw error;
      }
    },
    /** Null when there is no such file. Whoever opens it closes it. */
    async open(id: string): Promise<StoredFile | null> {
      const file = await unlessMissing(open(pathOf(id), 'r'), null);
      if (!file) return null;
      try {
        const sealed = await openSealed(await sourceOf(file), key);
        return Object.freeze({
          length: sealed.length,
          read: sealed.read,
          close() {
            sealed.close();
            return file.close();
          },
        });
      } catch (error) {
        await file.close();
        throw error;
      }
    },
    remove,
    /**
     * The same for a file that a list names, which a full disk may not let be written before there is
     * room again. Until `forget` a mark says so, also to the next start.
     */
    async takeOut(id: string) {
      const path = pathOf(id);
      // A new name needs no room.
      const moved = changes.run(id, () => unlessMissing(renameWhenFree(path, markOf(id)), null));
      if ((await moved) !== null)
        await Promise.all([root, dirname(path)].map(folder => flushFolder(folder)));
      await empty(markOf(id));
    },
    /** What was taken out and may still be named. Ends what a kill broke off: only before all else. */
    async takenOut() {
      const ids: string[] = [];
      for (const id of await marked(TAKEN_OUT)) {
        // A program that had it open has saved it once more.
        if (await unlessMissing(lstat(pathOf(id)), null)) await rm(markOf(id), { force: true });
        else {
          await empty(markOf(id));
          ids.push(id);
        }
      }
      return ids;
    },
    /** It is written before a list names it. Until `forget` a mark says so, also to the next start. */
    expect: (id: string) => writeFile(markOf(id, UNLISTED), '', { mode: 0o600 }),
    /** Removes what was expected and never listed; only before all else. */
    async removeUnlisted(isListed: (id: string) => boolean) {
      for (const id of await marked(UNLISTED)) {
        if (!isListed(id)) await remove(id);
        await rm(markOf(id, UNLISTED), { force: true });
      }
    },
    /** The list is as it should be: the marks of this file go. */
    async forget(id: string) {
      for (const ending of [TAKEN_OUT, UNLISTED]) await rm(markOf(id, ending), { force: true });
    },
  });
}

/** Does the work with the file open, and closes it however that ends; null when there is none. */
export async function withFile<T>(
  files: Pick<FileStore, 'open'>,
  id: string,
  work: (file: StoredFile) => Promise<T>,
): Promise<T | null> {
  const file = await files.open(id);
  if (!file) return null;
  try {
    return await work(file);
  } finally {
    await file.close();
  }
}

/** Clears away what killed writes left; only before anything is written. */
export async function removeUnfinished(root: string): Promise<void> {
  for (const name of await readdir(root)) {
    if (name.endsWith(UNFINISHED)) await rm(join(root, name), { force: true });
  }
}
