import { chmod, cp, mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { personKeeper } from '../../programs/backend/account/person.ts';
import { openDatabase } from '../../programs/engine/database/encrypted-database.ts';
import {
  migrate,
  missingMigrations,
  readMigrationChain,
} from '../../programs/engine/database/migrations.ts';
import { workspaceCalls } from '../../programs/engine/database/workspace-calls.ts';
import { inspectWorkspaceArchive } from '../../programs/engine/engine-module.ts';
import { restore } from '../../programs/engine/work/restore.ts';
import { databasePath } from '../../programs/engine/workspace/workspace-folders.ts';
import { fileStore } from '../../programs/shared/files/file-store.ts';
import { accountFiles } from '../../src/main/local/account/stored/account-files.ts';
import { osSealedDeviceKeyStore } from '../../src/main/local/account/stored/device-key-store.ts';
import { sealedAccountRecordStore } from '../../src/main/local/account/stored/sign-in-record-store.ts';
import { readSignInWay } from '../../src/main/local/account/stored/sign-in-way-file.ts';
import { localDataFolders } from '../../src/main/local/configuration/folders.ts';
import {
  DOCUMENTS_FILE,
  readDocumentsRecord,
} from '../../src/main/local/documents/documents-record.ts';
import { openLocalShellSettings } from '../../src/main/local/preferences/local-shell-settings.ts';
import { endingPorts, readEndingMark } from '../../src/main/local/quit/local-ending-mark.ts';
import { consumeRemovalTicket } from '../../src/main/local/removal/removal-ticket.ts';
import { openInstallationVault } from '../../src/main/local/vault/installation/open-vault.ts';
import { deriveLocalKey, type KeyPurpose } from '../../src/main/local/vault/purpose-keys.ts';
import {
  decodeRecoveryRecord,
  openWithRecoveryKey,
} from '../../src/main/local/vault/recovery/recovery-record.ts';
import { localPinStore } from '../../src/main/local/vault/unlock/pin-store.ts';
import { createSettingsStores } from '../../src/main/page-gate/settings-stores.ts';
import { createSiteFilter } from '../../src/main/web-safety/site-filter.ts';
import { createUserPartitions } from '../../src/main/web-safety/user-partitions.ts';
import { developmentKeyStore } from '../../src/platform/key-store.ts';
import type { WorkspaceRoots } from '../../src/shared/contracts/engine-module.ts';
import { isRecord } from '../../src/shared/strict-read.ts';
import { SHIPPED_LAYOUT } from '../support/shipped.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

/**
 * What a person's computer holds since an earlier version must open in every later one. `profile` is
 * a whole profile folder, written by the program itself with keys that were made for it alone.
 *
 * A new format adds its sample so: let the program write it once, put the file into `profile`, where
 * it lies for a person too, and open it in a test below. A sample is never written anew: a format
 * that changes adds a second one.
 */
const SAMPLES = join(import.meta.dirname, 'profile');
const WRITTEN_AT = Date.UTC(2026, 11, 31, 12);
const PIN = '481 516';
const RECOVERY_KEY = 'DT86-NYHW-1MCD-SE88-565Y-AK6B-2528-H0H5';

/** A copy, since opening may change it. */
async function profile() {
  const folder = await temporaryFolder();
  await cp(SAMPLES, folder, { recursive: true });
  const key = join(folder, 'development-key');
  await chmod(key, 0o600);
  return { folder, keyStore: developmentKeyStore(key), ...localDataFolders(folder, 'linux') };
}

async function installation() {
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

it('opens the installation, with its recovery key and certificate', async () => {
  const { vault } = await installation();
  expect(vault.events).toEqual([]);
  expect(vault.status().recovery).toBe('confirmed');
  expect(vault.neverBound()).toBe(true);
  await vault.checkRecoveryKey(RECOVERY_KEY);
});

it('opens the PIN with its counter, and the standing of the account', async () => {
  const { vault, keyStore, unlock: directory } = await installation();
  const { installationId, keyId } = vault;
  let now = WRITTEN_AT;
  const pins = localPinStore({ directory, keyStore, installationId, keyId, now: () => now });
  expect(await pins.accountStanding()).toBe(WRITTEN_AT);
  // Four wrong ones came before. What was never a PIN counts too, without the slow hash.
  expect(await pins.verify(undefined)).toMatchObject({ retryAfterSeconds: 30 });
  now += 30_000;
  expect(await pins.verify(PIN)).toEqual({ ok: true });
});

it('opens what ties the computer to its account', async () => {
  const { account: directory, keyStore, vault } = await installation();
  const files = accountFiles({ directory, keyStore, installationId: vault.installationId });
  const stored = await osSealedDeviceKeyStore(files, keyStore).load();
  expect(stored.state === 'ok' && stored.key.thumbprint).toBe(
    'jq1EyCXekqjSfZKeMjI865C0A2-Kzx1Im2qkPInKNX0',
  );
  expect(await sealedAccountRecordStore(files).load()).toMatchObject({
    state: 'ok',
    record: { presentingSinceMs: WRITTEN_AT + 1, renewalRepeatSeconds: 60 },
  });
  expect(await readSignInWay(files)).toBe('google');
});

it('opens the workspace', async () => {
  const { engineRoot, fileStorageRoot, keyFor } = await installation();
  await expectWorkspace({ root: engineRoot, fileStoreRoot: fileStorageRoot }, keyFor);
});

it.each([
  ['a backup', 'workspace.kelvora-backup'],
  [
    "an update's own backup",
    'local/upgrade-backups/before-update-2026-12-31T120000000/workspace.kelvora-backup',
  ],
])('opens %s, with the recovery key that it carries', async (_, backup) => {
  const { vault, folder, keyFor } = await installation();
  const archivePath = join(folder, backup);
  const { recoveryRecord } = await inspectWorkspaceArchive(archivePath);
  const carried = openWithRecoveryKey(decodeRecoveryRecord(recoveryRecord), RECOVERY_KEY);
  expect(carried).toEqual(vault.installationKey);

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
  await expectWorkspace(roots, keyFor);
});

it('reads what the person chose and accepted', async () => {
  const { folder, shellPreferences } = await profile();
  const settings = await openLocalShellSettings({ file: shellPreferences, fallbackLanguage: 'en' });
  expect([
    settings.shellLanguage(),
    settings.workspaceLanguage(),
    settings.keptZoom(),
    settings.idleLockMinutes(),
    settings.closeNoticeSaid(),
    settings.startedBuild(),
    settings.openAtLogin(),
  ]).toEqual(['he', 'ar', { factor: 1.25, magnification: 2 }, 30, true, '1.0.0-sample', true]);
  expect(await readDocumentsRecord(join(folder, 'local', DOCUMENTS_FILE))).toMatchObject({
    accepted: { terms: { version: 'local-1-0' }, privacy: { version: 'local-1-0' } },
    sentAt: '2026-12-31T12:00:00.000Z',
    declined: { terms: 'later' },
  });

  const stores = createSettingsStores({ folder, packaged: true, log: () => expect.fail() });
  expect(stores.open().get('main-window-bounds')).toMatchObject({ width: 1000, height: 700 });
  const partitions = createUserPartitions({ stores, sessionData: folder });
  expect(partitions.listAllUserPartitions()).toEqual(['persist:sample']);
  const filter = createSiteFilter({ stores, categoryOf: () => null });
  filter.refreshLists();
  expect(filter.getEffectiveFilterPolicyState().machinePolicyOverride).toBe('strict');
  await stores.written();
});

it('understands a version that is still closing, and one that handed a removal over', async () => {
  const { folder } = await profile();
  expect(readEndingMark(endingPorts(folder))).toEqual({ pid: 4815, at: WRITTEN_AT });
  const ticket = '7346bc5068d8b5ff242b3c5bd47e0720600dfdae9d36403f9a92444c669eb848';
  expect(consumeRemovalTicket(folder, { ticket, pid: 4815 }, WRITTEN_AT)).toBe(true);
});

async function expectWorkspace(
  { root, fileStoreRoot }: WorkspaceRoots,
  keyFor: (purpose: KeyPurpose) => Buffer,
) {
  const database = openDatabase(databasePath(root), keyFor('database'));
  onTestFinished(() => void database.close());
  const chain = await readMigrationChain(SHIPPED_LAYOUT.migrationsRoot);
  migrate(database, missingMigrations(database, chain));
  const calls = workspaceCalls(database);
  expect(calls.listNotes({ after: null }).notes).toMatchObject([
    { text: 'A note of an earlier day' },
  ]);
  const { person } = calls.readPerson({});
  const keeper = await personKeeper({
    readPerson: async () => (isRecord(person) ? person : null),
    writePerson: async () => {},
  });
  expect(keeper.current()).toMatchObject({ language: 'he' });

  const store = fileStore(fileStoreRoot, keyFor('fileStorage'));
  const file = await store.open('0c5be1a4-93d7-4f53-9f0e-2b7a6d1c8e22');
  let text = '';
  for await (const piece of file?.read() ?? []) text += piece;
  await file?.close();
  expect(text).toBe('A file of an earlier day');
}
