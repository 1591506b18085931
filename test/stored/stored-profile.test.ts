/*
 * Opens a sample profile with the program's own readers and checks that what was written earlier
 * still comes out: keys, PIN, account, workspace, backups, settings and the marks of a closing
 * program. Each test takes a fresh copy, so a reader that writes or counts a try cannot disturb
 * another test. `installation` also opens the vault, from whose key the keys for the single
 * purposes are derived; tests that need no vault take `profile`. `expectWorkspace` is shared, so a
 * restored backup has to hold the same content as the installation.
 */
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { personKeeper } from '../../programs/backend/account/person.ts';
import { inspectWorkspaceArchive } from '../../programs/engine/engine-module.ts';
import { fileStore } from '../../programs/shared/files/file-store.ts';
import { accountFiles } from '../../src/main/local/account/stored/account-files.ts';
import { osSealedDeviceKeyStore } from '../../src/main/local/account/stored/device-key-store.ts';
import { sealedAccountRecordStore } from '../../src/main/local/account/stored/sign-in-record-store.ts';
import { readSignInWay } from '../../src/main/local/account/stored/sign-in-way-file.ts';
import {
  DOCUMENTS_FILE,
  readDocumentsRecord,
} from '../../src/main/local/documents/documents-record.ts';
import { openLocalShellSettings } from '../../src/main/local/preferences/local-shell-settings.ts';
import { endingPorts, readEndingMark } from '../../src/main/local/quit/local-ending-mark.ts';
import { consumeRemovalTicket } from '../../src/main/local/removal/removal-ticket.ts';
import type { KeyPurpose } from '../../src/main/local/vault/purpose-keys.ts';
import {
  decodeRecoveryRecord,
  openWithRecoveryKey,
} from '../../src/main/local/vault/recovery/recovery-record.ts';
import { localPinStore } from '../../src/main/local/vault/unlock/pin-store.ts';
import { createSettingsStores } from '../../src/main/page-gate/settings-stores.ts';
import { createSiteFilter } from '../../src/main/web-safety/site-filter.ts';
import { createUserPartitions } from '../../src/main/web-safety/user-partitions.ts';
import type { WorkspaceRoots } from '../../src/shared/contracts/engine-module.ts';
import { isRecord } from '../../src/shared/strict-read.ts';
import {
  installation,
  openedDatabase,
  profile,
  RECOVERY_KEY,
  restored,
  WRITTEN_AT,
} from './stored-profile.ts';

const PIN = '481 516';

it('opens the installation, with its recovery key and certificate', async () => {
  const { vault } = await installation();
  expect(vault.events).toEqual([]);
  expect(vault.status().recovery).toBe('confirmed');
  expect(vault.neverBound()).toBe(true);
  // Has no expectation of its own: a recovery key that does not fit must reject, and that fails
  // the test.
  await vault.checkRecoveryKey(RECOVERY_KEY);
});

it('opens the PIN with its counter, and the standing of the account', async () => {
  const { vault, keyStore, unlock: directory } = await installation();
  const { installationId, keyId } = vault;
  // The PIN store asks for the time through a function, so changing this variable moves its clock
  // without waiting.
  let now = WRITTEN_AT;
  const pins = localPinStore({ directory, keyStore, installationId, keyId, now: () => now });
  expect(await pins.accountStanding()).toBe(WRITTEN_AT);
  // Four wrong ones came before. What was never a PIN counts too, without the slow hash.
  expect(await pins.verify(undefined)).toMatchObject({ retryAfterSeconds: 30 });
  // Exactly the 30 seconds that were asked for. The right PIN must be accepted at the very end of
  // the wait, not a moment after it.
  now += 30_000;
  expect(await pins.verify(PIN)).toEqual({ ok: true });
});

it('opens what ties the computer to its account', async () => {
  const { account: directory, keyStore, vault } = await installation();
  const files = accountFiles({ directory, keyStore, installationId: vault.installationId });
  const stored = await osSealedDeviceKeyStore(files, keyStore).load();
  // If the key did not load, the left side is `false` and the comparison fails. The check also
  // lets TypeScript read `value`.
  expect(stored.state === 'ok' && stored.value.thumbprint).toBe(
    'jq1EyCXekqjSfZKeMjI865C0A2-Kzx1Im2qkPInKNX0',
  );
  expect(await sealedAccountRecordStore(files).load()).toMatchObject({
    state: 'ok',
    value: { presentingSinceMs: WRITTEN_AT + 1, renewalRepeatSeconds: 60 },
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
  // Takes the path alone, without a key: the recovery record has to be readable before anything
  // else in the archive can be opened.
  const { recoveryRecord } = await inspectWorkspaceArchive(archivePath);
  // The chain for someone who has just the archive and the recovery key: read the record, open it,
  // and get the installation key.
  const carried = openWithRecoveryKey(decodeRecoveryRecord(recoveryRecord), RECOVERY_KEY);
  // `keyFor` derives from the vault's key. Because the carried key equals it, the restore below
  // also shows that the carried key would be enough.
  expect(carried).toEqual(vault.installationKey);
  const roots = await restored(archivePath, keyFor);
  await expectWorkspace(roots, keyFor);
});

it('reads what the person chose and accepted', async () => {
  const { folder, shellPreferences } = await profile();
  // The fallback is `en`, while the stored languages are `he` and `ar`, so a setting that was not
  // read cannot pass for one that was.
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

  // Anything that the stores log fails the test, so a complaint about the old files does not go
  // unnoticed.
  const stores = createSettingsStores({ folder, packaged: true, log: () => expect.fail() });
  expect(stores.open().get('main-window-bounds')).toMatchObject({ width: 1000, height: 700 });
  const partitions = createUserPartitions({ stores, sessionData: folder });
  expect(partitions.listAllUserPartitions()).toEqual(['persist:sample']);
  const filter = createSiteFilter({ stores, categoryOf: () => null });
  filter.refreshLists();
  expect(filter.getEffectiveFilterPolicyState().machinePolicyOverride).toBe('strict');
  // Awaited last, so that the stores' work on the temporary folder does not outlast the test.
  await stores.written();
});

it('understands a version that is still closing, and one that handed a removal over', async () => {
  const { folder } = await profile();
  expect(readEndingMark(endingPorts(folder))).toEqual({ pid: 4815, at: WRITTEN_AT });
  const ticket = '7346bc5068d8b5ff242b3c5bd47e0720600dfdae9d36403f9a92444c669eb848';
  // Judged at the moment of the sample, not at the real time, so the result does not depend on the
  // day on which the tests run. The process id is the one in the ending mark above.
  expect(consumeRemovalTicket(folder, { ticket, pid: 4815 }, WRITTEN_AT)).toBe(true);
});

/**
 * Checks one note, the person and one file. The roots and `keyFor` must belong together, since the
 * database and the file store are each opened with a key of their own.
 */
async function expectWorkspace(
  { root, fileStoreRoot }: WorkspaceRoots,
  keyFor: (purpose: KeyPurpose) => Buffer,
) {
  // Applies the missing migrations before anything is read, so the old note and person are checked
  // as they look after them.
  const calls = await openedDatabase(root, keyFor);
  expect(calls.listNotes({ after: null }).notes).toMatchObject([
    { text: 'A note of an earlier day' },
  ]);
  const { person } = calls.readPerson({});
  // The keeper gets what the database gave, or null if that is no record. Its writes are dropped,
  // so this check leaves the stored person as it was.
  const keeper = await personKeeper({
    readPerson: async () => (isRecord(person) ? person : null),
    writePerson: async () => {},
  });
  expect(keeper.current()).toMatchObject({ language: 'he' });

  const store = fileStore(fileStoreRoot, keyFor('fileStorage'));
  const file = await store.open('0c5be1a4-93d7-4f53-9f0e-2b7a6d1c8e22');
  let text = '';
  // A missing file yields no pieces. The text then stays empty and the comparison below fails,
  // instead of an error in the loop.
  for await (const piece of file?.read() ?? []) text += piece;
  await file?.close();
  expect(text).toBe('A file of an earlier day');
}
