/*
 * Checks that stored files and the list of them agree after a kill or on a full disk. `workspace`
 * lays out two files in a temporary folder, and `killable` runs a small program on such a folder,
 * first to its end to count its changes to the disk, then once for each change, cut off there.
 * `restart` then clears up and mends as a new start would. The tests compare what is listed with
 * what lies on the disk.
 */
import { randomUUID } from 'node:crypto';
import { link, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { expect, test } from 'vitest';
import { followedFiles } from '../../../programs/backend/files/kept-files.ts';
import {
  fileStore,
  removeUnfinished,
  withFile,
} from '../../../programs/shared/files/file-store.ts';
import { killable } from '../../support/killable.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

/** A workspace with two files, on a disk that can be full. */
async function workspace() {
  const root = await temporaryFolder();
  const store = fileStore(root, new Uint8Array(32).fill(3));
  // While `isFull` is set, writes through `files` fail, those of the list included, but removing
  // still works.
  const disk = { isFull: false };
  const files: typeof store = {
    ...store,
    async write(...given) {
      if (disk.isFull) throw Object.assign(new Error(), { code: 'ENOSPC' });
      return store.write(...given);
    },
  };
  // `restart` puts a new list here. The methods below look it up at each call and so work with the
  // newest one.
  let keptFiles = followedFiles(files);
  // Content first, then the entry, with the size that the store reports. The content of a file is
  // its own name, so 'Plan' has 4 bytes.
  const add = async (name: string, id = randomUUID()) => {
    const size = await files.write(id, Readable.from([Buffer.from(name)]));
    await keptFiles.keep({ id, name, size, keptAt: new Date().toISOString() });
    return id;
  };
  // Each in a folder of its own, so that every run changes the disk as often.
  const plan = await add('Plan', '10000000-0000-4000-8000-000000000000');
  const film = await add('Film', '20000000-0000-4000-8000-000000000000');
  return {
    root,
    disk,
    add,
    plan,
    film,
    write: (id: string, text: string) => files.write(id, Readable.from([Buffer.from(text)])),
    remove: (...ids: string[]) => keptFiles.remove(ids),
    // Clears unfinished writes away before a fresh list is made and mended, so nothing that was
    // held in memory helps.
    async restart() {
      await removeUnfinished(root);
      keptFiles = followedFiles(files);
      await keptFiles.mend();
    },
    /** What is listed, each with its size in the list and in truth. */
    async listed() {
      const all = await keptFiles.all();
      return Promise.all(
        all.map(async ({ id, name, size }) => [
          name,
          size,
          await withFile(files, id, async file => file.length),
        ]),
      );
    },
    // Contents lie in folders named after the first two characters of their id, so a longer name
    // at the top is something left over.
    names: async () => (await readdir(root)).filter(name => name.length > 2),
    contents: async () => (await readdir(root, { recursive: true })).filter(isContent),
  };
}

const isContent = (path: string) => /^..[/\\]/.test(path);
/**
 * Name, size in the list and size in truth, in the order of `listed`.
 */
const PLAN = ['Plan', 4, 4];
const FILM = ['Film', 4, 4];
const SONG = ['Song', 4, 4];

test('wherever a removal is killed, all of the files are there as before or none', async () => {
  const threeFiles = async () => {
    const made = await workspace();
    await made.add('Song', '30000000-0000-4000-8000-000000000000');
    return made;
  };
  const run = await killable(join(import.meta.dirname, 'removing-program.ts'));
  // Without a change to stop at, the program runs through and reports how many changes it made.
  // With one it is cut off and gives null.
  const { changes } = await run((await threeFiles()).root);
  expect(changes).toBeGreaterThan(4);
  const ends = new Set<number>();
  // Each round needs a new workspace, since the one before was left half changed.
  for (let change = 1; change <= changes; change += 1) {
    const { root, restart, listed, names, contents } = await threeFiles();
    expect(await run(root, change)).toBeNull();
    await restart();
    const all = await listed();
    // Film and Song go together: three files or Plan alone, but never two.
    expect(all).toEqual(all.length === 3 ? [SONG, FILM, PLAN] : [PLAN]);
    // The list is one more.
    expect(await contents()).toHaveLength(all.length + 1);
    expect(await names()).toEqual([]);
    ends.add(all.length);
  }
  // Both outcomes must have come up, or the loop would have shown only one half of the promise.
  expect(ends.size).toBe(2);
});

test('wherever an upload is killed, the file is listed or nothing of it stays', async () => {
  const run = await killable(join(import.meta.dirname, 'adding-program.ts'));
  const { changes } = await run((await workspace()).root);
  expect(changes).toBeGreaterThan(4);
  const ends = new Set<number>();
  for (let change = 1; change <= changes; change += 1) {
    const { root, restart, listed, names, contents } = await workspace();
    expect(await run(root, change)).toBeNull();
    await restart();
    const all = await listed();
    // Film is not touched here, so the outcomes are three files or two.
    expect(all).toEqual(all.length === 3 ? [SONG, FILM, PLAN] : [FILM, PLAN]);
    expect(await contents()).toHaveLength(all.length + 1);
    expect(await names()).toEqual([]);
    ends.add(all.length);
  }
  expect(ends.size).toBe(2);
});

test('a full disk lets files go, though it takes no new list', async () => {
  const { root, disk, film, remove, restart, listed, names, contents, add } = await workspace();
  const backup = join(root, 'of-an-update');
  // A second hard link keeps Film's bytes on the disk under another name. Film must leave the list
  // all the same, and the clean-up must leave this name alone.
  await link(join(root, film.slice(0, 2), film), backup);
  const song = await add('Song');
  disk.isFull = true;
  await remove(song, film);
  // The second round shows that the removal lasts without a new list: after a restart Film and
  // Song are still gone. The 2 contents are Plan and the list.
  for (const _ of ['now', 'after a restart']) {
    expect([await listed(), (await contents()).length]).toEqual([[PLAN], 2]);
    await restart();
  }
  disk.isFull = false;
  // Film returns under its old id, and the earlier removal must not hide it.
  await add('Film', film);
  await restart();
  expect(await listed()).toEqual([FILM, PLAN]);
  expect(await names()).toEqual(['of-an-update']);
});

test('what was written again just before a kill is listed as large as it is', async () => {
  const { write, plan, restart, listed } = await workspace();
  // Changes the content but not its entry, as a kill between the two would leave it. The list says
  // 4 and 'longer' has 6 bytes, so mending has to correct the entry.
  await write(plan, 'longer');
  await restart();
  expect(await listed()).toEqual([FILM, ['Plan', 6, 6]]);
});
