/*
 * Restores one computer's backup on another that nobody has used, and checks that the outcome is
 * either the untouched workspace or the complete restored one. `newComputer` makes the backup and
 * the unused profile; its `restore` reads and restores, and its `nextStart` finishes what was left
 * and tells which of the two it found. The last test runs the restore in a child process, kills it
 * at many moments and lets `nextStart` judge each time.
 */
import { spawn } from 'node:child_process';
import { randomBytes, randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { cp, mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { build } from 'esbuild';
import { describe, expect, it } from 'vitest';
import {
  readForeignBackup,
  restoreForeignBackup,
} from '../../../../src/main/local/backup/first-restore.ts';
import {
  decideFirstRestore,
  finishFirstRestore,
  swapPlaces,
} from '../../../../src/main/local/backup/first-restore-swap.ts';
import { operationNote } from '../../../../src/main/local/backup/operation-note.ts';
import { openInstallationVault } from '../../../../src/main/local/vault/installation/open-vault.ts';
import { generateRecoveryKey } from '../../../../src/main/local/vault/recovery/recovery-key.ts';
import {
  createRecoveryRecord,
  encodeRecoveryRecord,
} from '../../../../src/main/local/vault/recovery/recovery-record.ts';
import { developmentKeyStore } from '../../../../src/platform/key-store.ts';
import { keySource, runningEngine } from '../../../programs/engine/running-engine.ts';
import { contentsOf, fill, workspaceIn } from '../../../programs/engine/workspace-fixture.ts';
import { KILLS } from '../../../support/kills.ts';
import { SHIPPED, SHIPPED_LAYOUT } from '../../../support/shipped.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';
import type { RestoringComputer } from './restoring-computer.ts';

const KEY = randomBytes(32);
const { material, text: written } = generateRecoveryKey();
const RECOVERY_KEY = written.toString('latin1');
/**
 * Each record is sealed for the same recovery key, whatever installation key it holds. A record
 * with a foreign key can thus be opened and still not fit the backup.
 */
const recordOf = (installationKey: Uint8Array) =>
  createRecoveryRecord({
    installationKey,
    recoveryMaterial: material,
    installationId: randomUUID(),
    createdAt: 1,
  });
const RECORD = recordOf(KEY);
const DOCUMENTS = '{"accepted":"here"}';
const UPDATES = '{"accepted":"newest"}';

/** One computer's backup, and another computer on which nobody has signed in yet. */
async function newComputer(record: typeof RECORD | null = RECORD) {
  const folder = await temporaryFolder();
  const { engine } = await runningEngine();
  const old = workspaceIn(join(folder, 'old'));
  const archivePath = join(folder, 'mine.kelvora-backup');
  await fill(old, KEY, 'mine', 20);
  await engine.backupLocalWorkspace({
    ...old,
    archivePath,
    keys: keySource(KEY),
    recoveryRecord: record && encodeRecoveryRecord(record),
  });
  // Kept in memory to compare with later: the restored contents must equal these, and the archive
  // must not have changed by a byte.
  const saved = { bytes: await readFile(archivePath), contents: await contentsOf(old, KEY) };

  const profile = join(folder, 'new');
  const local = join(profile, 'local');
  const keyFile = join(folder, 'new.key');
  const keyStore = developmentKeyStore(keyFile);
  const openVault = () =>
    openInstallationVault({
      directory: join(local, 'vault'),
      keyStore,
      workspaceExists: async () => false,
      renewRecoveryKey: false,
    });
  // Opening creates the vault of the unused workspace. Its `installationId` is how `nextStart`
  // recognises that workspace later.
  const unused = await openVault();
  unused.dispose();
  // These two belong to the new computer and not to the backup, so they must survive either
  // outcome.
  await writeFile(join(local, 'documents.json'), DOCUMENTS);
  await mkdir(join(local, 'updates'));
  await writeFile(join(local, 'updates/update-state.json'), UPDATES);

  const chain = await engine.loadRepositoryMigrationChain(SHIPPED_LAYOUT.migrationsRoot);
  const options = { engine, chain, keyStore, local, platform: process.platform };
  return {
    ...{ options, archivePath, profile, local, keyFile },
    // Resolves to `null` on success or to a code where the recovery key or the record is refused;
    // a backup that cannot be taken at all rejects already while it is read.
    async restore(recoveryKey = RECOVERY_KEY) {
      const backup = await readForeignBackup(options, archivePath);
      return restoreForeignBackup(options, backup, recoveryKey);
    },
    /** What the next start finds. It is whole, whichever it is, and nothing lies beside it. */
    async nextStart(): Promise<'unused' | 'restored'> {
      // Looked up before anything is tidied, as the folder is gone afterwards.
      const brokeOff = (await readdir(profile)).includes('local.restoring');
      // A killed program's engine ends by itself, a moment later.
      let hasBrokenOff = false;
      await expect
        .poll(async () => {
          // The call stands before `||`, so it runs in every round of the poll, and a `true` from
          // an earlier round is not lost.
          hasBrokenOff = (await finishFirstRestore(local)) || hasBrokenOff;
          return readdir(profile);
        })
        .toEqual(['local']);
      expect(saved.bytes.equals(await readFile(archivePath))).toBe(true);
      expect(await readFile(join(local, 'documents.json'), 'utf8')).toBe(DOCUMENTS);
      expect(await readFile(join(local, 'updates/update-state.json'), 'utf8')).toBe(UPDATES);
      const vault = await openVault();
      const { installationId, installationKey } = vault;
      // `Buffer.from` copies the key, so the comparison below does not depend on what `dispose`
      // does to the vault's own bytes.
      const [key, neverBound] = [Buffer.from(installationKey), vault.neverBound()];
      vault.dispose();
      if (installationId === unused.installationId) {
        // An unused workspace reports a broken-off restore exactly when the half-made folder lay
        // beside it.
        expect([neverBound, hasBrokenOff]).toEqual([true, brokeOff]);
        expect((await readdir(local)).sort()).toEqual(['documents.json', 'updates', 'vault']);
        return 'unused';
      }
      // The restored vault takes over the identity and key of the old computer, and it counts as
      // bound, unlike the unused one.
      expect([installationId, key, neverBound]).toEqual([RECORD.installationId, KEY, false]);
      expect(vault.status().recovery).toBe('confirmed');
      // However often the program was killed.
      const restored = { kind: 'restore', ok: true, code: null, newComputer: true };
      expect(await operationNote(local).read()).toEqual(restored);
      expect(await contentsOf(workspaceIn(local), KEY)).toEqual(saved.contents);
      return 'restored';
    },
  };
}

describe('a backup of another computer', () => {
  it('is restored whole in place of a workspace that nobody used', async () => {
    const { restore, nextStart } = await newComputer();
    expect(await restore()).toBeNull();
    expect(await nextStart()).toBe('restored');
  });

  // In the first row the record is right and the key typed is not. In the second the key opens the
  // record, but the installation key inside is not the one the backup was made with.
  it.each([
    ['another recovery key', RECORD, 'LOCAL_RECOVERY_KEY_WRONG'],
    ["another backup's record", recordOf(randomBytes(32)), 'LOCAL_RESTORE_RECORD_MISMATCH'],
  ])('is refused with %s and leaves nothing behind', async (_, record, code) => {
    const { restore, profile, nextStart } = await newComputer(record);
    const other = generateRecoveryKey().text.toString('latin1');
    // `undefined` lets the default of `restore` step in, which is the right recovery key.
    expect(await restore(record === RECORD ? other : undefined)).toBe(code);
    expect(await readdir(profile)).toEqual(['local']);
    expect(await nextStart()).toBe('unused');
  });

  it('is refused at once where no key could bring it here, or where it would be lost', async () => {
    const { restore } = await newComputer(null);
    await expect(restore()).rejects.toMatchObject({ code: 'LOCAL_RESTORE_NO_RECOVERY_RECORD' });

    const { options, archivePath, local } = await newComputer();
    // A restore replaces this folder, so an archive inside it would go with it.
    const inside = join(local, 'mine.kelvora-backup');
    await cp(archivePath, inside);
    await expect(readForeignBackup(options, inside)).rejects.toMatchObject({
      code: 'LOCAL_BACKUP_TARGET_INSIDE_WORKSPACE',
    });
  });
});

it('is whole also where its news can be neither written nor read', async () => {
  const local = join(await temporaryFolder(), 'local');
  const { restoring } = swapPlaces(local);
  // A folder under the name of the note makes both writing and reading it fail, whatever rights
  // the test runs with.
  await mkdir(join(restoring, 'last-operation.json'), { recursive: true });
  await operationNote(restoring).ended({ kind: 'restore', ok: true, code: null });
  await decideFirstRestore(local);
  // `false` says that nothing broke off: the restore was decided, so it is carried through even
  // without its note.
  expect(await finishFirstRestore(local)).toBe(false);
  expect(await operationNote(local).read()).toBeNull();
});

it('leaves the unused workspace or the restored one, whole, wherever it is killed', async () => {
  const outfile = join(SHIPPED, 'restoring-computer.js');
  await build({
    entryPoints: [join(import.meta.dirname, 'restoring-computer.ts')],
    ...{ outfile, bundle: true, platform: 'node', format: 'esm', packages: 'external' },
  });
  const { archivePath, profile, local, keyFile, nextStart } = await newComputer();
  // A copy of the unused profile, since a round may end with the restored one. The key file lies
  // outside the profile and stays the same for all rounds.
  const template = `${profile}-unused`;
  await cp(profile, template, { recursive: true });

  // Runs the restore once in a process of its own over a fresh profile. `diesBefore` is handed to
  // the child, where 0 lets it run to the end; `killAfterMs` kills it from outside.
  async function run(diesBefore: number, killAfterMs?: number) {
    await rm(profile, { recursive: true });
    await cp(template, profile, { recursive: true });
    const { engineModule, migrationsRoot } = SHIPPED_LAYOUT;
    const settings: RestoringComputer = {
      ...{ engineModule, migrationsRoot, keyFile, local, archivePath, diesBefore },
      recoveryKey: RECOVERY_KEY,
    };
    const computer = spawn(process.execPath, [outfile, JSON.stringify(settings)], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    const timer = killAfterMs && setTimeout(() => computer.kill('SIGKILL'), killAfterMs);
    // The output is read while the process is awaited; `close` comes only when its streams have
    // ended too.
    const [said] = await Promise.all([text(computer.stdout), once(computer, 'close')]);
    clearTimeout(timer);
    // A killed child has usually said nothing, and empty text is no JSON.
    return said === '' ? null : JSON.parse(said);
  }

  const began = performance.now();
  // The undisturbed run yields the measures for the rest: how long a restore takes and how many
  // changes of the disk it makes.
  const { refusal, changes } = await run(0);
  const duration = performance.now() - began;
  expect(refusal).toBeNull();
  const outcomes = new Set<string>();
  for (let round = 1; round <= KILLS; round += 1) {
    // By turns at a moment of the engine's work, and between two changes of the disk.
    if (round % 2) await run(0, duration * Math.random());
    else await run(Math.ceil((changes * round) / KILLS));
    outcomes.add(await nextStart());
  }
  // Both outcomes must have occurred, or the kills all fell on one side of the decision and proved
  // half of it.
  expect([...outcomes].sort()).toEqual(['restored', 'unused']);
});
