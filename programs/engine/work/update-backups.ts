import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { flushFolder, renameWhenFree, unlessMissing } from '../../../src/shared/atomic-file.ts';
import type { EngineKeys, WorkspaceRoots } from '../../../src/shared/contracts/engine-module.ts';
import { UNFINISHED } from '../../shared/files/file-store.ts';
import { linkedFilesOf } from '../archive/linked-files.ts';
import { discard } from '../workspace/discarded.ts';
import { linkTree } from '../workspace/linked-tree.ts';
import { backUp } from './back-up.ts';
import type { WorkContext } from './work-context.ts';

const DEFAULT_KEPT_BACKUPS = 2;
const NAME = /^before-update-\d{4}-\d{2}-\d{2}T\d{9}$/;
const ARCHIVE = 'workspace.kelvora-backup';

export interface UpdateBackupSettings extends WorkspaceRoots {
  readonly backupFolder: string;
  readonly keepBackups?: number;
  readonly recoveryRecord?: Uint8Array;
}

/**
 * The backups that updates make for themselves: each a folder with a backup file, which can be
 * restored like any other, and the workspace's files as links. So the largest workspace is backed
 * up as quickly as a small one, and takes no room twice.
 */
export function updateBackups(settings: UpdateBackupSettings) {
  const { root, fileStoreRoot, backupFolder, keepBackups = DEFAULT_KEPT_BACKUPS } = settings;
  let newest: string | null = null;

  const names = () => unlessMissing(readdir(backupFolder), []);
  const remove = async (old: readonly string[]) => {
    for (const name of old) await discard(root, join(backupFolder, name));
    return old;
  };

  return Object.freeze({
    async make(keys: EngineKeys, work: WorkContext): Promise<void> {
      const name = newName();
      const unfinished = join(backupFolder, `${name}${UNFINISHED}`);
      const archivePath = join(unfinished, ARCHIVE);
      await mkdir(unfinished, { recursive: true, mode: 0o700 });
      const linkedFiles = await linkTree(fileStoreRoot, linkedFilesOf(archivePath), {
        goOn: work.goOn,
        onProgress: (done, total) => work.step('files', done, total),
      });
      const { recoveryRecord } = settings;
      await backUp({ root, archivePath, linkedFiles, recoveryRecord }, keys, work);
      await renameWhenFree(unfinished, join(backupFolder, name));
      await flushFolder(backupFolder);
      newest = name;
    },
    async clearUnfinished(): Promise<void> {
      await remove((await names()).filter(name => name.endsWith(UNFINISHED)));
    },
    /** Keeps the new one whatever its name says: the clock may have been set back. */
    async removeOld(): Promise<readonly string[]> {
      if (newest === null) return [];
      const others = (await names()).filter(name => NAME.test(name) && name !== newest).sort();
      return remove(others.slice(0, Math.max(0, others.length + 1 - keepBackups)));
    },
  });
}

/** Named by the time, so that the names' order is that of their making. */
function newName(): string {
  return `before-update-${new Date().toISOString().replaceAll(/[:.Z]/g, '')}`;
}
