import { lstat, realpath } from 'node:fs/promises';
import { dirname, isAbsolute, relative, sep } from 'node:path';
import { codeOf } from '../../../shared/coded-error.ts';
import type { WorkspaceRoots } from '../engine/engine-module.ts';
import type { WorkspaceOperationCode } from './workspace-backup-errors.ts';

/** Why no backup can be saved at the path; null when one can. */
export async function targetRefusal(
  archivePath: string,
  { root, fileStoreRoot }: WorkspaceRoots,
): Promise<WorkspaceOperationCode | null> {
  if (await isTaken(archivePath)) return 'LOCAL_BACKUP_TARGET_EXISTS';
  const folder = await realFolder(dirname(archivePath));
  for (const workspace of [root, fileStoreRoot]) {
    if (holds(await realFolder(workspace), folder)) return 'LOCAL_BACKUP_TARGET_INSIDE_WORKSPACE';
  }
  return null;
}

/** Also by a link that leads nowhere. */
async function isTaken(path: string): Promise<boolean> {
  try {
    await lstat(path);
    return true;
  } catch (error) {
    if (codeOf(error, null) === 'ENOENT') return false;
    throw error;
  }
}

function realFolder(folder: string): Promise<string> {
  return realpath(folder).catch(() => folder);
}

function holds(outer: string, inner: string): boolean {
  const way = relative(outer, inner);
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}
