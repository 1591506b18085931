import { mkdir, statfs } from 'node:fs/promises';
import { computerDisk, type Disk } from '../placing/disk.ts';

export interface CopyDisk extends Disk {
  /** One folder, not those above it. */
  readonly mkdir: (path: string) => Promise<unknown>;
  /** Null when nobody can tell. */
  readonly freeBytes: (folder: string) => Promise<number | null>;
}

export const copyDisk: CopyDisk = Object.freeze<CopyDisk>({
  ...computerDisk,
  mkdir: path => mkdir(path),
  freeBytes: folder =>
    statfs(folder).then(
      ({ bavail, bsize }) => bavail * bsize,
      () => null,
    ),
});
