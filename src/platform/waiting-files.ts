import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { copyFile, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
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
    /** Onto another disk too, and there under its name only once it is whole. */
    async moveTo(chosen: string) {
      try {
        await rename(path, chosen);
      } catch (error) {
        if (codeOf(error, null) !== 'EXDEV') throw error;
        await copyTo(chosen);
      }
    },
    takeAway: () => takeRunFolderAway(folder),
  });

  async function copyTo(chosen: string) {
    // Others may write there too: under a name that they know, a link would lead it into another file.
    const copy = join(dirname(chosen), `.kelvora-${randomUUID()}.download`);
    await writeFile(join(folder, BESIDE), copy);
    try {
      await copyFile(path, copy, constants.COPYFILE_EXCL);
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
