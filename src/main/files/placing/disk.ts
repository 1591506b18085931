import { link, lstat, open, realpath, rename, rm, stat } from 'node:fs/promises';
import { flushFolder } from '../../../shared/atomic-file.ts';

/** The person's disk, as far as saving touches it. */
export type Disk = typeof computerDisk;

export const computerDisk = Object.freeze({
  ...{ link, lstat, open, rename, rm, stat },
  realpath: (path: string) => realpath(path),
  flushFolder: (folder: string) => flushFolder(folder),
});
