import { mkdtempSync, rmSync } from 'node:fs';
import { copyFile, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { codeOf } from '../shared/coded-error.ts';
import { deleteTree } from '../shared/delete-tree.ts';
import { safely, succeeds } from '../shared/guarded.ts';
import { isOwnFolder } from '../shared/own-temporary-folder.ts';
import { isOtherRunAlive, runName } from '../shared/process-alive.ts';

/** Holds a file for which the person has not chosen a place. */
export interface WaitingFile {
  readonly path: string;
  /** Onto another disk too, and there under its name only once it is whole. */
  moveTo(chosen: string): Promise<void>;
  takeAway(): void;
}

const PREFIX = 'kelvora-download-';
/** With the run that made it. */
const FOLDER = new RegExp(`^${PREFIX}(\\d+(?:-\\d+)?)-`);
/** Names what is being copied onto another disk. */
const BESIDE = 'beside';
const COPY = /^\.kelvora-[A-Za-z0-9]{6}\.download$/;

/** None outlives the program. */
const folders = new Set<string>();
process.once('exit', () => folders.forEach(takeAway));

export function openWaitingFile(): WaitingFile {
  const folder = mkdtempSync(join(tmpdir(), `${PREFIX}${runName()}-`));
  folders.add(folder);
  const path = join(folder, 'file');
  return Object.freeze({
    path,
    async moveTo(chosen: string) {
      try {
        await rename(path, chosen);
      } catch (error) {
        if (codeOf(error, null) !== 'EXDEV') throw error;
        await copyTo(chosen);
      }
    },
    takeAway: () => takeAway(folder),
  });

  async function copyTo(chosen: string) {
    const copy = join(dirname(chosen), `.kelvora-${folder.slice(-6)}.download`);
    await writeFile(join(folder, BESIDE), copy);
    try {
      await copyFile(path, copy);
      await rename(copy, chosen);
    } finally {
      await rm(copy, { force: true });
    }
  }
}

/** What a run has left that was killed: nobody chooses a place for it any more. */
export async function clearAbandonedFiles(): Promise<void> {
  const names = await readdir(tmpdir()).catch(() => []);
  for (const name of names) {
    const owner = FOLDER.exec(name)?.[1];
    const folder = join(tmpdir(), name);
    if (owner === undefined || folders.has(folder) || isOtherRunAlive(owner)) continue;
    if (!isOwnFolder(folder)) continue;
    const copy = await readFile(join(folder, BESIDE), 'utf8').catch(() => '');
    if (COPY.test(basename(copy))) await succeeds(rm(copy, { force: true }));
    await succeeds(deleteTree(folder));
  }
}

/** What another program still reads, such as a virus scanner, goes at the end or the next start. */
function takeAway(folder: string) {
  const isAway = safely(() => {
    rmSync(folder, { recursive: true, force: true });
    return true;
  }, false);
  if (isAway) folders.delete(folder);
}
