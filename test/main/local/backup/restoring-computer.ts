import {
  readForeignBackup,
  restoreForeignBackup,
} from '../../../../src/main/local/backup/first-restore.ts';
import { finishFirstRestore } from '../../../../src/main/local/backup/first-restore-swap.ts';
import { workerEngine } from '../../../../src/main/local/engine/engine-facade.ts';
import { engineWorkerEntry } from '../../../../src/main/local/engine/engine-worker-client.ts';
import { childProcessLauncher } from '../../../../src/main/local/programs/child-process-launcher.ts';
import { developmentKeyStore } from '../../../../src/platform/key-store.ts';
import { dieBefore } from '../../../support/die-before.ts';

/**
 * A process of its own, so that it can be killed: restores a backup on a computer without a
 * workspace, and starts again. Dies by itself before its change of the disk with the given number.
 */
export interface RestoringComputer {
  readonly engineModule: string;
  readonly migrationsRoot: string;
  readonly keyFile: string;
  readonly local: string;
  readonly archivePath: string;
  readonly recoveryKey: string;
  readonly diesBefore: number;
}

const { diesBefore, ...given }: RestoringComputer = JSON.parse(process.argv[2] ?? '');
const changes = dieBefore(diesBefore);

const { local, engineModule } = given;
const { engine, stop } = workerEngine(await import(engineModule), {
  launcher: childProcessLauncher(),
  entry: engineWorkerEntry(engineModule, process.platform),
  environment: {},
});
const chain = await engine.loadRepositoryMigrationChain(given.migrationsRoot);
const keyStore = developmentKeyStore(given.keyFile);
const options = { engine, chain, keyStore, local, platform: process.platform };
const backup = await readForeignBackup(options, given.archivePath);
const refusal = await restoreForeignBackup(options, backup, given.recoveryKey);
stop();
await finishFirstRestore(local);
console.log(JSON.stringify({ refusal, changes: changes() }));
process.exit();
