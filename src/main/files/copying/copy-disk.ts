/*
 * Adds to the shared disk operations the two that a copy needs besides: making a folder and asking
 * for free space.
 */
import { mkdir } from 'node:fs/promises';
import { freeBytes } from '../../utils/free-bytes.ts';
import { computerDisk, type Disk } from '../placing/disk.ts';

export interface CopyDisk extends Disk {
  /** One folder, not those above it. */
  readonly mkdir: (path: string) => Promise<unknown>;
  readonly freeBytes: typeof freeBytes;
}

export const copyDisk: CopyDisk = Object.freeze<CopyDisk>({
  ...computerDisk,
  // Without the recursive option, mkdir fails with EEXIST where something already stands; the
  // maker of folders handles that code itself.
  mkdir: path => mkdir(path),
  freeBytes,
});
