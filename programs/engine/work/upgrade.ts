/*
 * Both entry points run one shared sequence and differ only in the backup, which they pass into it
 * as a callback. The sequence finds which migrations the database lacks, backs up, applies them
 * and checks the result. No backup is made where there is no local database or no migration is
 * missing.
 */
import type { EngineKeys } from '../../../src/shared/contracts/engine-module.ts';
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
import { backUpForUpdate, type UpdateBackupSettings } from './update-backup.ts';
import type { WorkContext } from './work-context.ts';

interface UpgradeWorkspaceSettings extends UpdateBackupSettings {
  readonly chain: ChainReference;
}

/** Brings the locked workspace's database to the chain, after a backup of the whole workspace. */
export async function upgradeWorkspace(
  { chain, ...source }: UpgradeWorkspaceSettings,
  keys: EngineKeys,
  work: WorkContext,
) {
  // Stays empty when the upgrade ends before its backup step, since only the callback fills it.
  let removedBackups: readonly string[] = [];
  const result = await upgrade(source.root, chain, keys, work, async () => {
    removedBackups = await backUpForUpdate(source, keys, work);
  });
  return { ...result, removedBackups };
}

/** The same with a backup of the database alone, at the settings' path. */
export function upgradeDatabase(
  { chain, ...source }: BackUpSettings & { readonly chain: ChainReference },
  keys: EngineKeys,
  work: WorkContext,
) {
  return upgrade(source.root, chain, keys, work, () => backUp(source, keys, work));
}

async function upgrade(
  root: string,
  chain: ChainReference,
  keys: EngineKeys,
  work: WorkContext,
  backUpFirst: () => Promise<unknown>,
) {
  requireNoSwitch(root);
  if (!localDatabaseExists(root)) return { upgraded: false, applied: [] };
  work.phase('preparing');
  const migrations = await sameMigrationChain(chain);
  const path = databasePath(root);
  // This list is applied after the backup without being worked out again, so nothing else may
  // migrate the database in between.
  const missing = withDatabase(path, keys.database, database =>
    missingMigrations(database, migrations),
  );
  if (missing.length === 0) return { upgraded: false, applied: [] };
  work.phase('backing-up');
  // A backup that fails rejects here, so the migration does not start.
  await backUpFirst();
  withDatabase(path, keys.database, database => {
    migrate(database, missing, (done, total) => work.phase('migrating', done, total));
    // A throw from the check fails the whole upgrade, although the migrations have run by then.
    work.phase('verifying');
    requireSound(database);
  });
  return { upgraded: true, applied: missing.map(({ name }) => name) };
}
