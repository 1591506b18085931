import { lstat, realpath } from 'node:fs/promises';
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
  const folder = await realFolder(dirname(archivePath));
  for (const workspace of [root, fileStoreRoot]) {
    if (holds(await realFolder(workspace), folder)) return 'LOCAL_BACKUP_TARGET_INSIDE_WORKSPACE';
  }
  return null;
}

function realFolder(folder: string): Promise<string> {
  return realpath(folder).catch(() => folder);
}

function holds(outer: string, inner: string): boolean {
  const way = relative(outer, inner);
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}
