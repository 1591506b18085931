import { mkdir, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { EngineKeys, WorkspaceRoots } from '../../../src/shared/contracts/engine-module.ts';
import { requireSound, withDatabase } from '../database/encrypted-database.ts';
import {
  type ChainReference,
  migrate,
  missingMigrations,
  sameMigrationChain,
} from '../database/migrations.ts';
import {
  databasePath,
  localDatabaseExists,
  requireNoSwitch,
} from '../workspace/workspace-folders.ts';
import { type BackUpSettings, backUp } from './back-up.ts';
import type { WorkContext } from './work-context.ts';

const DEFAULT_KEPT_BACKUPS = 2;
const BACKUP_NAME = /^before-update-\d{4}-\d{2}-\d{2}T\d{9}\.kelvora-backup$/;

export interface UpgradeWorkspaceSettings extends WorkspaceRoots {
  readonly backupFolder: string;
  readonly chain: ChainReference;
  readonly keepBackups?: number;
  readonly recoveryRecord?: Uint8Array;
}

/** Brings the locked workspace's database to the chain, after a backup of the whole workspace. */
export async function upgradeWorkspace(
  { backupFolder, chain, keepBackups = DEFAULT_KEPT_BACKUPS, ...source }: UpgradeWorkspaceSettings,
  keys: EngineKeys,
  work: WorkContext,
) {
  await mkdir(backupFolder, { recursive: true, mode: 0o700 });
  const backup = newBackupName();
  const archivePath = join(backupFolder, backup);
  const removeOld = () => removeOldBackups(backupFolder, backup, keepBackups);
  try {
    const result = await upgradeDatabase({ ...source, archivePath, chain }, keys, work);
    return { ...result, removedBackups: await removeOld() };
  } catch (error) {
    // An update that fails at every start must not fill the disk with its backups.
    await removeOld();
    throw error;
  }
}

/** The same with a backup of what the settings name, at their path. */
export async function upgradeDatabase(
  { chain, ...source }: BackUpSettings & { readonly chain: ChainReference },
  keys: EngineKeys,
  work: WorkContext,
) {
  requireNoSwitch(source.root);
  if (!localDatabaseExists(source.root)) return { upgraded: false, applied: [] };
  work.phase('preparing');
  const migrations = await sameMigrationChain(chain);
  const path = databasePath(source.root);
  const missing = withDatabase(path, keys.database, database =>
    missingMigrations(database, migrations),
  );
  if (missing.length === 0) return { upgraded: false, applied: [] };
  work.phase('backing-up');
  await backUp(source, keys, work);
  withDatabase(path, keys.database, database => {
    migrate(database, missing, (done, total) => work.phase('migrating', done, total));
    work.phase('verifying');
    requireSound(database);
  });
  return { upgraded: true, applied: missing.map(({ name }) => name) };
}

/** Named by the time, so that the names' order is that of their making. */
function newBackupName(): string {
  const time = new Date().toISOString().replaceAll(/[:.Z]/g, '');
  return `before-update-${time}.kelvora-backup`;
}

/** Keeps the new one whatever its name says: the clock may have been set back. */
async function removeOldBackups(
  folder: string,
  newest: string,
  kept: number,
): Promise<readonly string[]> {
  const backups = (await readdir(folder)).filter(name => BACKUP_NAME.test(name));
  const others = backups.filter(name => name !== newest);
  if (others.length === backups.length) return [];
  const old = others.sort().slice(0, Math.max(0, others.length + 1 - kept));
  for (const name of old) await rm(join(folder, name), { force: true });
  return old;
}
