/*
 * Prepares the folder of each item below the chosen root and makes sure that it really lies in
 * there. prepare walks the item's path part by part, looks at each folder, makes what is missing
 * and ends with checkInside, which compares real paths. The root must itself be free of links, or
 * that comparison would refuse folders that are in their right place.
 */
import { unlessMissing } from '../../../shared/atomic-file.ts';
import { codeOf } from '../../../shared/coded-error.ts';
import { isPathInside, pathRules } from '../../utils/path-rules.ts';
import { createFailureCode, readFailureCode } from '../placing/disk-failures.ts';
import { flushChangedFolder } from '../placing/flush-changed-folder.ts';
import type { CopyDisk } from './copy-disk.ts';
import { CopyEnded, diskStep } from './copy-ended.ts';
import { safeCopyName } from './copy-names.ts';

interface CopyFolderPorts {
  readonly platform: NodeJS.Platform;
  readonly disk: Pick<CopyDisk, 'flushFolder' | 'lstat' | 'mkdir' | 'realpath'>;
}

/** The folders of one copy, all inside the one that the person chose. */
export function copyFolders({ platform, disk }: CopyFolderPorts, root: string) {
  const { dirname, join } = pathRules(platform);
  const hasCase = platform !== 'win32' && platform !== 'darwin';
  // Windows and macOS usually ignore case, so there `C:\Data` and `c:\data` have to count as the
  // same folder. Used for comparing only; the disk gets the path as it was.
  const key = (path: string) => (hasCase ? path : path.toLowerCase());

  const look = (folder: string) =>
    diskStep('a folder on the way cannot be read', readFailureCode, () =>
      unlessMissing(disk.lstat(folder), null),
    );

  /** Creates a folder. Does nothing if another copy operation has just created it. */
  const make = (folder: string) =>
    diskStep('a folder could not be made', createFailureCode, async () => {
      try {
        await disk.mkdir(folder);
      } catch (error) {
        if (codeOf(error, null) !== 'EEXIST') throw error;
      }
      const ports = { platform, flushFolder: disk.flushFolder };
      // The folder exists by now, so a failed flush of its parent does not end the copy.
      await flushChangedFolder(dirname(folder), ports).catch(() => {});
    });

  async function checkInside(folder: string): Promise<void> {
    const refused = () => 'location_refused' as const;
    const real = await diskStep('the folder cannot be resolved', refused, () =>
      disk.realpath(folder),
    );
    // The root itself is allowed, as an item without a folder path goes straight into it.
    if (key(real) !== key(root) && !isPathInside(key(root), key(real), platform)) {
      throw new CopyEnded('location_refused', 'the folder leads outside the chosen folder');
    }
  }

  return Object.freeze({
    /** Asked again before a file is placed: somebody may have put a link in the folder's stead. */
    checkInside,
    /** Makes what is missing of the path. */
    async prepare(folderPath: string | null): Promise<string> {
      let folder = root;
      for (const part of folderPath?.split('/') ?? []) {
        // Each part is made safe on its own: `..` loses its dots and becomes `_`, and so does the
        // empty part in `a//b`.
        folder = join(folder, safeCopyName(part));
        let found = await look(folder);
        if (found === null) {
          await make(folder);
          // Looked at afresh, because make lets EEXIST pass, and what somebody else put there may
          // be a file or a link.
          found = await look(folder);
        }
        if (!found?.isDirectory()) {
          const reason = 'a folder on the way is a link or not a folder';
          throw new CopyEnded('location_refused', reason);
        }
      }
      await checkInside(folder);
      return folder;
    },
  });
}
