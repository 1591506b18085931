import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { copyFile, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { flushFile, flushFolder } from '../shared/atomic-file.ts';
import { codeOf } from '../shared/coded-error.ts';
import { succeeds } from '../shared/guarded.ts';
import { clearLeftFolders, makeRunFolder, takeRunFolderAway } from '../shared/run-folders.ts';

/** Holds a file for which the person has not chosen a place. */
export type WaitingFile = ReturnType<typeof openWaitingFile>;

const FOLDER = 'kelvora-download';
/** Names what is being copied onto another disk. */
const BESIDE = 'beside';
const COPY = /^\.kelvora-[A-Za-z0-9-]{6,36}\.download$/;

export function openWaitingFile() {
  const folder = makeRunFolder(tmpdir(), FOLDER);
  const path = join(folder, 'file');
  return Object.freeze({
    path,
    /**
     * Moves the file to the chosen path, also on another disk, where it gets its name only once it is complete. Flushes
     * the file and its folder, because the user is told next that it was saved.
     */
    async moveTo(chosen: string) {
      try {
        await flushFile(path);
        await rename(path, chosen);
      } catch (error) {
        if (codeOf(error, null) !== 'EXDEV') throw error;
        await copyTo(chosen);
      }
      // Some disks can't flush folders.
      await flushFolder(dirname(chosen)).catch(() => {});
    },
    takeAway: () => takeRunFolderAway(folder),
  });

  async function copyTo(chosen: string) {
    // If other users could guess this name, they could put a link there that leads to one of the user's own files.
    const copy = join(dirname(chosen), `.kelvora-${randomUUID()}.download`);
    await writeFile(join(folder, BESIDE), copy);
    try {
      await copyFile(path, copy, constants.COPYFILE_EXCL);
      await flushFile(copy);
      await rename(copy, chosen);
    } finally {
      await rm(copy, { force: true });
    }
  }
}

/** What a run has left that was killed: nobody chooses a place for it any more. */
export function clearAbandonedFiles(): Promise<void> {
  return clearLeftFolders(tmpdir(), FOLDER, async folder => {
    const copy = await readFile(join(folder, BESIDE), 'utf8').catch(() => '');
    if (COPY.test(basename(copy))) await succeeds(rm(copy, { force: true }));
  });
}
