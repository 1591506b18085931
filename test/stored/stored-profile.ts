import { chmod, cp, mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { openDatabase } from '../../programs/engine/database/encrypted-database.ts';
import {
  migrate,
  missingMigrations,
  readMigrationChain,
} from '../../programs/engine/database/migrations.ts';
import { workspaceCalls } from '../../programs/engine/database/workspace-calls.ts';
import { restore } from '../../programs/engine/work/restore.ts';
import { databasePath } from '../../programs/engine/workspace/workspace-folders.ts';
import { localDataFolders } from '../../src/main/local/configuration/folders.ts';
import { openInstallationVault } from '../../src/main/local/vault/installation/open-vault.ts';
import { deriveLocalKey, type KeyPurpose } from '../../src/main/local/vault/purpose-keys.ts';
import { developmentKeyStore } from '../../src/platform/key-store.ts';
import { SHIPPED_LAYOUT } from '../support/shipped.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

/**
 * What a person's computer holds since an earlier version must open in every later one. `profile` is
 * a whole profile folder, written by the program itself with keys that were made for it alone.
 *
 * A new format adds its sample so: let the program write it once, put the file into `profile`, where
 * it lies for a person too, and open it in a test beside this file. A sample is never written anew: a format
 * that changes adds a second one.
 */
const SAMPLES = join(import.meta.dirname, 'profile');
export const WRITTEN_AT = Date.UTC(2026, 11, 31, 12);
export const RECOVERY_KEY = 'DT86-NYHW-1MCD-SE88-565Y-AK6B-2528-H0H5';

/** A copy, since opening may change it. */
export async function profile() {
  const folder = await temporaryFolder();
  await cp(SAMPLES, folder, { recursive: true });
  const key = join(folder, 'development-key');
  await chmod(key, 0o600);
  return { folder, keyStore: developmentKeyStore(key), ...localDataFolders(folder, 'linux') };
}

export async function installation() {
  const at = await profile();
  const vault = await openInstallationVault({
    directory: at.vault,
    keyStore: at.keyStore,
    workspaceExists: async () => true,
    now: () => WRITTEN_AT,
  });
  const keyFor = (purpose: KeyPurpose) => deriveLocalKey(vault.installationKey, purpose);
  return { ...at, vault, keyFor };
}

/** The workspace of a backup, in a folder of its own. */
export async function restored(archivePath: string, keyFor: (purpose: KeyPurpose) => Buffer) {
  const folder = await temporaryFolder();
  const roots = { root: join(folder, 'engine'), fileStoreRoot: join(folder, 'files') };
  await mkdir(roots.root);
  const keys = {
    database: keyFor('database'),
    backup: keyFor('backup'),
    fileStorage: keyFor('fileStorage'),
  };
  const ignore = () => {};
  const work = { goOn: async () => {}, step: ignore, phase: ignore, bytes: ignore };
  await restore({ ...roots, archivePath }, keys, work);
  return roots;
}

/** As the engine opens it. */
export async function openedDatabase(root: string, keyFor: (purpose: KeyPurpose) => Buffer) {
  const database = openDatabase(databasePath(root), keyFor('database'));
  onTestFinished(() => void database.close());
  const chain = await readMigrationChain(SHIPPED_LAYOUT.migrationsRoot);
  migrate(database, missingMigrations(database, chain));
  return workspaceCalls(database);
}
