import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { flushFolder, renameWhenFree, unlessMissing } from '../../../src/shared/atomic-file.ts';
import type { EngineKeys, WorkspaceRoots } from '../../../src/shared/contracts/engine-module.ts';
import { deleteTree } from '../../../src/shared/delete-tree.ts';
import { UNFINISHED } from '../../shared/files/file-store.ts';
import { linkedFilesOf } from '../archive/linked-files.ts';
import { deleteDiscarded, discard } from '../workspace/discarded.ts';
import { linkTree } from '../workspace/folder-tree.ts';
import { backUp } from './back-up.ts';
import type { WorkContext } from './work-context.ts';

const DEFAULT_KEPT_BACKUPS = 2;
/** The ending is that of earlier versions, which kept the whole workspace in one file. */
const NAME = /^before-update-\d{4}-\d{2}-\d{2}T\d{9}(\.kelvora-backup)?$/;
const ARCHIVE = 'workspace.kelvora-backup';

export interface UpdateBackupSettings extends WorkspaceRoots {
  readonly backupFolder: string;
  readonly keepBackups?: number;
  readonly recoveryRecord?: Uint8Array;
}

/**
 * Makes the backup that an update keeps for itself: a folder with a backup file, which can be
 * restored like any other, and the workspace's files as links. So the largest workspace is backed
 * up as quickly as a small one, and takes no room twice. Answers the older ones that it replaced.
 */
export async function backUpForUpdate(
  { root, fileStoreRoot, backupFolder, keepBackups, recoveryRecord }: UpdateBackupSettings,
  keys: EngineKeys,
  work: WorkContext,
): Promise<readonly string[]> {
  const name = newName();
  const unfinished = join(backupFolder, `${name}${UNFINISHED}`);
  const archivePath = join(unfinished, ARCHIVE);
  await clearBrokenOff(root, backupFolder);
  try {
    await mkdir(unfinished, { recursive: true, mode: 0o700 });
    const linkedFiles = await linkTree(fileStoreRoot, linkedFilesOf(archivePath), {
      goOn: work.goOn,
      onProgress: (done, total) => work.step('files', done, total),
    });
    await backUp({ root, archivePath, linkedFiles, recoveryRecord }, keys, work);
    await renameWhenFree(unfinished, join(backupFolder, name));
    await flushFolder(backupFolder);
  } catch (error) {
    // Where files can't be linked it may just have filled the disk.
    await deleteTree(unfinished).catch(() => {});
    throw error;
  }
  return removeOlder(root, backupFolder, name, keepBackups);
}

/** An update that ends its worker at every start must not fill the disk with what it leaves. */
async function clearBrokenOff(root: string, backupFolder: string): Promise<void> {
  const names = await unlessMissing(readdir(backupFolder), []);
  const brokenOff = names.filter(name => name.endsWith(UNFINISHED));
  const deleted = brokenOff.map(name => deleteTree(join(backupFolder, name)));
  // What another program holds goes with the next update.
  await Promise.allSettled([...deleted, deleteDiscarded(root)]);
}

/** Keeps the new one whatever its name says: the clock may have been set back. */
async function removeOlder(
  root: string,
  backupFolder: string,
  newest: string,
  keepBackups = DEFAULT_KEPT_BACKUPS,
): Promise<readonly string[]> {
  const names = await readdir(backupFolder);
  const others = names.filter(name => NAME.test(name) && name !== newest).sort();
  const removed: string[] = [];
  for (const name of others.slice(0, Math.max(0, others.length + 1 - keepBackups))) {
    await discard(root, join(backupFolder, name)).then(
      () => removed.push(name),
      () => {},
    );
  }
  return removed;
}

/** Named by the time, so that the names' order is that of their making. */
function newName(): string {
  return `before-update-${new Date().toISOString().replaceAll(/[:.Z]/g, '')}`;
}
