import { flushFolder as flushOnDisk, isUnsupported } from '../../../shared/atomic-file.ts';
import { errnoOf } from './disk-failures.ts';

export interface FlushPorts {
  readonly platform?: NodeJS.Platform | undefined;
  readonly flushFolder?: ((folder: string) => Promise<void>) | undefined;
}

/**
 * Flushes a folder after a file in it was placed or deleted, because otherwise a power failure could undo that, or
 * a memory stick that is pulled out. Does nothing on Windows, and on disks that can't flush folders. Throws if the
 * disk is gone or broken.
 */
export async function flushChangedFolder(
  folder: string,
  { platform = process.platform, flushFolder = flushOnDisk }: FlushPorts = {},
): Promise<void> {
  if (platform === 'win32') return;
  try {
    await flushFolder(folder);
  } catch (error) {
    // A folder into which the user may only write can't be opened.
    if (!isUnsupported(error) && errnoOf(error) !== 'EACCES') throw error;
  }
}
