/*
 * Times a backup, a restore and an update of one made workspace, and pairs each with the time the
 * disk needs for a plain copy. The three share one worker and build on each other: the restore
 * reads the archive that the backup wrote, and the update runs on the workspace that the restore
 * left. The update gets a migration chain with one more step than the program has, so that there
 * is something to apply.
 */
import { cp, readdir, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { deleteDiscarded } from '../../../programs/engine/workspace/discarded.ts';
import { engineKeysFrom } from '../../../src/main/local/backup/engine-keys.ts';
import { workerEngine } from '../../../src/main/local/engine/engine-facade.ts';
import { engineWorkerEntry } from '../../../src/main/local/engine/engine-worker-client.ts';
import { childProcessLauncher } from '../../../src/main/local/programs/child-process-launcher.ts';
import { deriveLocalKey } from '../../../src/main/local/vault/purpose-keys.ts';
import { msOf } from '../../measure.ts';
import type { Cost } from './costs.ts';
import { copyMs, settle } from './disk.ts';
import { LAYOUT, type MadeWorkspace } from './made-workspace.ts';

/** Backup, restore and update, each in the true worker and beside a copy of the same workspace. */
export async function engineCosts(workspace: MadeWorkspace): Promise<readonly Cost[]> {
  const { folder, root, fileStoreRoot, installationKey } = workspace;
  const { engine, stop } = workerEngine(await import(LAYOUT.engineModule), {
    launcher: childProcessLauncher(),
    entry: engineWorkerEntry(LAYOUT.engineModule, process.platform),
    environment: {},
  });
  const costs: Cost[] = [];
  // Adds one entry to `costs` for each piece of work. Copies that take 400 ms before and 600 ms
  // after give a `diskMs` of 500.
  const measure = async (name: string, work: () => Promise<unknown>) => {
    // Before and after, since the disk does other things too.
    const before = await copyMs(dirname(root));
    // Lets the disk finish what the copy left behind, so that the work doesn't pay for it.
    await settle(folder);
    const ms = await msOf(work);
    // `ms` is already fixed here, so the second copy doesn't count towards the work.
    costs.push({ name, ms, diskMs: (before + (await copyMs(dirname(root)))) / 2 });
  };
  try {
    const archivePath = join(folder, 'bench.kelvora-backup');
    const fileStorageKey = deriveLocalKey(installationKey, 'fileStorage');
    const options = { root, fileStoreRoot, archivePath, keys: engineKeysFrom(installationKey) };
    await measure('backup', () => engine.backupLocalWorkspace(options));
    await measure('restore', () => engine.restoreLocalWorkspace({ ...options, fileStorageKey }));
    await rm(archivePath);
    // What the restore replaced: the next start deletes it, and an update only where none came.
    await deleteDiscarded(root);
    // Prepared outside `measure`, so the update's time holds neither the copying of the migrations
    // nor the loading of the chain.
    const chain = await engine.loadRepositoryMigrationChain(await laterMigrations(folder));
    const backupFolder = join(folder, 'upgrade-backups');
    await measure('update', () =>
      engine.upgradeLocalWorkspace({ ...options, chain, backupFolder }),
    );
    return costs;
  } finally {
    // Ends the worker even when a step throws.
    stop();
  }
}

/** The migrations of a version after this one. */
async function laterMigrations(folder: string): Promise<string> {
  // Works on a copy, so the program's own migrations stay as they are.
  const later = join(folder, 'later');
  await cp(LAYOUT.migrationsRoot, later, { recursive: true });
  // With 12 entries in the folder, the new one is `0013-bench.sql`, which sorts after them if they
  // are numbered from 0001 without gaps.
  const number = (await readdir(join(later, 'migrations'))).length + 1;
  const name = `${String(number).padStart(4, '0')}-bench.sql`;
  await writeFile(join(later, 'migrations', name), 'CREATE TABLE bench (a);');
  return later;
}
