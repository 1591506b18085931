/*
 * Checks how the account of a connected drive is kept and read back. The first test sends a record
 * through a connection store that is built for DRIVES in a temporary folder; the others call the
 * two readers of a files record directly. There, readFilesRecord gives an acceptable record back
 * equal or answers null, and filesFactsOf cuts a record down to what the workspace may learn. The
 * records come from filesRecord, with single fields changed to suit the case.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { DRIVES } from '../../../../src/main/local/cloud-files/drives.ts';
import {
  filesFactsOf,
  readFilesRecord,
} from '../../../../src/main/local/cloud-files/files-record.ts';
import { createConnectionStore } from '../../../../src/main/local/connections/stored/connection-store.ts';
import type { StoredAccount } from '../../../../src/main/local/connections/stored/stored-account.ts';
import { MICROSOFT_PERSONAL_DIRECTORY_ID } from '../../../../src/shared/contracts/connection-providers.ts';
import { memoryKeyStore } from '../../../support/memory-key-store.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';
import { filesRecord } from './files-records.ts';

test('each drive lies in a sealed file of its own', async () => {
  const store = createConnectionStore(DRIVES, {
    directory: await temporaryFolder(),
    installationId: randomUUID(),
    key: randomBytes(32),
    keyStore: memoryKeyStore(),
  });
  for (const provider of ['microsoft', 'google'] as const) {
    // Without an address the record must still survive sealing and reading, since null is a valid
    // value there.
    const record = filesRecord(provider, { address: null });
    await store.write(record);
    expect(await store.read(provider)).toEqual({ kind: 'ok', record });
    // Both drives share one folder, so the provider in the name keeps them apart:
    // files-microsoft.sealed and files-google.sealed.
    expect(store.file(provider)).toMatch(new RegExp(`/files-${provider}.sealed$`));
    const sealed = JSON.parse(await readFile(store.file(provider), 'utf8'));
    expect(sealed).toMatchObject({ format: 'kelvora-files-connection-sealed' });
  }
});

test('the workspace hears only of what it asked for', () => {
  const { grantedScopes } = filesRecord();
  // The extra scope stays in the stored record, while the facts below list the scopes without it.
  const held = filesRecord('microsoft', { grantedScopes: [...grantedScopes, 'email'] });
  expect(readFilesRecord('microsoft', held)).toEqual(held);
  const facts = filesFactsOf(held);
  expect(facts).toMatchObject({ grants: ['own', 'shared'], grantedScopes });
  expect(facts).not.toHaveProperty('refreshToken');
});

const personal = { directoryId: MICROSOFT_PERSONAL_DIRECTORY_ID };
// True means that the record comes back equal, false that null does. A missing token passes with
// the state needs-reconnect and fails with connected. A scope given twice is refused, not merged.
test.each<[string, Partial<StoredAccount>, boolean]>([
  ['one that needs reconnecting', { refreshToken: null, state: 'needs-reconnect' }, true],
  ['a personal account', { ...personal, grantedScopes: ['Files.ReadWrite'] }, true],
  ['one without a token that is connected', { refreshToken: null }, false],
  ['a personal account that reads shared files', personal, false],
  ['one that opens no file', { grantedScopes: ['openid', 'User.Read'] }, false],
  ['one that reads shared files alone', { grantedScopes: ['Files.Read.All'] }, false],
  ['a scope twice', { grantedScopes: ['Files.ReadWrite', 'Files.ReadWrite'] }, false],
  ['a name that turns what follows it', { displayName: 'Noa\u200f' }, false],
  ['an account of Google', { directoryId: null }, false],
])('%s is a connection: %#', (_, changes, isOne) => {
  const record = filesRecord('microsoft', changes);
  expect(readFilesRecord('microsoft', record)).toEqual(isOne ? record : null);
});
