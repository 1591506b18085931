import { access, constants, lstat, realpath } from 'node:fs/promises';
import { dirname, isAbsolute, relative, sep } from 'node:path';
import { unlessMissing } from '../../../shared/atomic-file.ts';
import type { WorkspaceRoots } from '../../../shared/contracts/engine-module.ts';
import type { WorkspaceOperationCode } from './workspace-backup-errors.ts';

/** Why no backup can be saved at the path; null when one can. */
export async function targetRefusal(
  archivePath: string,
  { root, fileStoreRoot }: WorkspaceRoots,
): Promise<WorkspaceOperationCode | null> {
  // A link that leads nowhere takes the name too.
  if (await unlessMissing(lstat(archivePath), null)) return 'LOCAL_BACKUP_TARGET_EXISTS';
  const folder = dirname(archivePath);
  for (const workspace of [root, fileStoreRoot]) {
    if (await liesIn(workspace, folder)) return 'LOCAL_BACKUP_TARGET_INSIDE_WORKSPACE';
  }
  // A drive that is write-protected, or away again.
  return access(folder, constants.W_OK).then(
    () => null,
    () => 'LOCAL_BACKUP_FAILED',
  );
}

/** Also for the folder itself, and wherever links lead. */
export async function liesIn(folder: string, path: string): Promise<boolean> {
  const way = relative(await realPlace(folder), await realPlace(path));
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

function realPlace(path: string): Promise<string> {
  return realpath(path).catch(() => path);
}
