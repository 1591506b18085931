import { link, lstat, open, realpath, rename, rm, stat } from 'node:fs/promises';

/** The person's disk, as far as saving touches it. */
export interface Disk {
  readonly link: typeof link;
  readonly lstat: typeof lstat;
  readonly open: typeof open;
  readonly realpath: (path: string) => Promise<string>;
  readonly rename: typeof rename;
  readonly rm: typeof rm;
  readonly stat: typeof stat;
}

export const computerDisk: Disk = Object.freeze({
  ...{ link, lstat, open, rename, rm, stat },
  realpath: (path: string) => realpath(path),
});
