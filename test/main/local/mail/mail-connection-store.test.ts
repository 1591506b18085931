/*
 * Checks the sealed mailbox store on files in a temporary folder: records come back as written,
 * malformed ones are refused in both directions, and a failed write leaves the earlier record in
 * place. `computer` prepares a folder, a key store and a first store for each test. Its `run`
 * opens further stores over the same folder, as a later start would, and its `put` seals a file
 * without passing through the store's own checks.
 */
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { sealConnectionEnvelope } from '../../../../src/main/local/connections/stored/connection-envelope.ts';
import {
  type ConnectionStoreOptions,
  createConnectionStore,
} from '../../../../src/main/local/connections/stored/connection-store.ts';
import { LOCAL_MAIL_SCOPES } from '../../../../src/main/local/mail/mail-channel-protocol.ts';
import {
  factsOf,
  isWorkAccount,
  MAILBOXES,
  type MailRecord,
} from '../../../../src/main/local/mail/mail-record.ts';
import { deriveLocalKey } from '../../../../src/main/local/vault/purpose-keys.ts';
import {
  type ConnectionProvider,
  MICROSOFT_PERSONAL_DIRECTORY_ID,
} from '../../../../src/shared/contracts/connection-providers.ts';
import { memoryKeyStore } from '../../../support/memory-key-store.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';
import { mailRecord } from './mail-records.ts';

const INSTALLATION = '9b1f4c1e-2f64-4a52-8a39-0c5b7d0c1a11';
const INSTALLATION_KEY = Buffer.alloc(32, 3);

/**
 * Options given to `run` win over those given to `computer`, which win over the defaults.
 */
async function computer(options: Partial<ConnectionStoreOptions> = {}) {
  const directory = join(await temporaryFolder(), 'mail');
  const keyStore = memoryKeyStore();
  const key = deriveLocalKey(INSTALLATION_KEY, 'mailConnections');
  // The key is only the default of the argument. A call that passes its own options gets no key
  // unless it names `key` or `installationKey` itself.
  const run = (more: Partial<ConnectionStoreOptions> = { key }) =>
    createConnectionStore(MAILBOXES, {
      directory,
      installationId: INSTALLATION,
      keyStore,
      ...options,
      ...more,
    });
  const store = run();
  await store.prepare();
  /** Puts a record there as another version of the program could have. */
  const put = (provider: ConnectionProvider, record: object) => {
    // Format, version and purpose have to agree with what the store expects, since a test reads
    // such a file back as valid. The provider is part of the purpose.
    const purpose = `mail-connection-${provider}`;
    const kind = { format: 'kelvora-mail-connection-sealed', version: 1, purpose, maxFileBytes: 0 };
    return writeFile(
      store.file(provider),
      sealConnectionEnvelope(kind, keyStore, key, INSTALLATION, record, [], Date.now()),
    );
  };
  return { directory, keyStore, key, run, store, put };
}

/**
 * Matches by name, code and reason and leaves the message free, so rewording a message breaks no
 * test.
 */
const refusal = (reason: string) =>
  expect.objectContaining({ name: 'MailStoreError', code: 'LOCAL_MAIL_STORE_FAILED', reason });

describe('the mailboxes of a computer', () => {
  it('are kept each in a file of its own, for every later run', async () => {
    const { store, run, directory } = await computer();
    const records = [mailRecord('microsoft'), mailRecord('google')];
    for (const record of records) await store.write(record);
    // Sorted because `readdir` promises no order.
    expect((await readdir(directory)).sort()).toEqual([
      'mail-google.sealed',
      'mail-microsoft.sealed',
    ]);
    expect(await readFile(store.file('google'), 'utf8')).not.toContain('example.com');
    // This store gets the installation key instead of the derived one and must still open the
    // files, so both ways have to lead to the same key.
    const later = run({ installationKey: INSTALLATION_KEY });
    for (const record of records) {
      expect(await later.read(record.provider)).toEqual({ kind: 'ok', record });
      await later.remove(record.provider);
      // Removing a mailbox that is already gone succeeds quietly.
      await later.remove(record.provider);
      expect(await later.read(record.provider)).toEqual({ kind: 'absent' });
    }
  });

  it('are read as they were written before domains were kept', async () => {
    const { store, put } = await computer();
    // Leaves the member out altogether, which is not the same as null. The store fills in null
    // when it reads such a record.
    const { hostedDomain: _, ...old } = mailRecord('google');
    await put('google', old);
    const record = { ...old, hostedDomain: null };
    expect(await store.read('google')).toEqual({ kind: 'ok', record });
  });

  // Makes a Microsoft record that of a private person, for whom the full list of requested scopes
  // is not a valid grant.
  const personal = { directoryId: MICROSOFT_PERSONAL_DIRECTORY_ID };
  const { mail, requested } = LOCAL_MAIL_SCOPES.microsoft;
  // Each record breaks one rule. A missing refresh token is wrong only in the state `connected`; a
  // later test stores one with `needs-reconnect`. For too many scopes, `Array(31).keys()` adds '0'
  // to '30', which makes 31 on top of those of the mail.
  it.each<[string, MailRecord]>([
    ['connected without a refresh token', mailRecord('google', { refreshToken: null })],
    ['with a short refresh token', mailRecord('google', { refreshToken: 'x'.repeat(15) })],
    ['with a quote in it', mailRecord('google', { refreshToken: `${'x'.repeat(20)}"` })],
    ['with a domain in capitals', mailRecord('google', { hostedDomain: 'Example.com' })],
    ['with a domain at Microsoft', mailRecord('microsoft', { hostedDomain: 'example.com' })],
    ['without leave to send', mailRecord('microsoft', { grantedScopes: ['Mail.ReadWrite'] })],
    ['with a scope twice', mailRecord('microsoft', { grantedScopes: [...mail, ...mail] })],
    ['with a blank in a scope', mailRecord('microsoft', { grantedScopes: [...mail, 'a b'] })],
    [
      'with too many scopes',
      mailRecord('microsoft', { grantedScopes: [...mail, ...Array(31).keys()].map(String) }),
    ],
    [
      'of a private person with colleagues',
      mailRecord('microsoft', { ...personal, grantedScopes: requested }),
    ],
    ['with a name that turns the text', mailRecord('google', { displayName: 'Noa\u202e' })],
  ])('cannot be %s', async (_, record) => {
    const { store, put } = await computer();
    // The refusal comes before any file exists, hence `absent`. The same record put there directly
    // is `damaged`, so the rules hold for reading as well as for writing.
    await expect(store.write(record)).rejects.toThrow(refusal('record'));
    expect(await store.read(record.provider)).toEqual({ kind: 'absent' });
    await put(record.provider, record);
    expect(await store.read(record.provider)).toEqual({ kind: 'unreadable', failure: 'damaged' });
  });

  it('tell the backend program neither their tokens nor scopes that nobody asked for', async () => {
    const { store } = await computer();
    // The additional scope stays in the stored record and is dropped only by `factsOf`, which also
    // leaves out the hosted domain and the refresh token.
    const grantedScopes = [...mail, 'Mail.Read'];
    await store.write(mailRecord('microsoft', { grantedScopes }));
    const read = await store.read('microsoft');
    expect(read).toMatchObject({ record: { grantedScopes } });
    const { hostedDomain: _, refreshToken: __, ...facts } = mailRecord('microsoft');
    expect(factsOf(mailRecord('microsoft', { grantedScopes }))).toEqual({
      ...facts,
      grantedScopes: mail,
    });
  });

  it('are work accounts by their directory or domain', () => {
    expect([mailRecord('microsoft'), mailRecord('google')].map(isWorkAccount)).toEqual([
      true,
      true,
    ]);
    // Microsoft accounts are told apart by the directory, Google accounts by whether there is a
    // hosted domain.
    expect(isWorkAccount(mailRecord('microsoft', personal))).toBe(false);
    expect(isWorkAccount(mailRecord('google', { hostedDomain: null }))).toBe(false);
  });

  it('stay as they are when they cannot be written', async () => {
    // Read anew at each publishing, so one store can fail and recover within the test.
    let publishes = true;
    const { store, keyStore } = await computer({
      beforePublish: () => {
        if (!publishes) throw new Error('The disk is full.');
      },
    });
    const kept = { kind: 'ok', record: mailRecord('google') };
    const next = mailRecord('google', { state: 'needs-reconnect', refreshToken: null });
    await store.write(kept.record);
    publishes = false;
    await expect(store.write(next)).rejects.toThrow(refusal('write'));
    expect(await store.read('google')).toEqual(kept);
    publishes = true;
    // Here the disk would take the file, but the second argument answers false. That stops the
    // write with the same reason and leaves the old record.
    await expect(store.write(next, () => false)).rejects.toThrow(refusal('write'));
    expect(await store.read('google')).toEqual(kept);
    // A weak key store blocks reading and writing alike, with a code of its own instead of the
    // store's. Nothing is lost by it: the record can be read again once the protection is back.
    keyStore.protection = 'weak';
    const away = expect.objectContaining({ code: 'LOCAL_KEYSTORE_WEAK' });
    await expect(store.write(next)).rejects.toThrow(away);
    await expect(store.read('google')).rejects.toThrow(away);
    keyStore.protection = 'available';
    expect(await store.read('google')).toEqual(kept);
    await store.write(next);
    expect(await store.read('google')).toEqual({ kind: 'ok', record: next });
  });

  it('count as written only when they open again', async () => {
    const { run, key, keyStore } = await computer();
    // The key is lost just before the file is published, so the writing itself goes through and
    // only the reopening fails. The reason is therefore `verify` and not `write`.
    const store = run({ key, beforePublish: () => keyStore.loseKey() });
    await expect(store.write(mailRecord('google'))).rejects.toThrow(refusal('verify'));
  });

  it('are out of reach once the store is closed, whose key is its own', async () => {
    const { store, key, run } = await computer();
    // Wipes the caller's buffer once the store exists. The write that follows must not depend on
    // it.
    key.fill(0);
    await store.write(mailRecord('google'));
    store.close();
    const closed = refusal('closed');
    await expect(store.read('google')).rejects.toThrow(closed);
    await expect(store.write(mailRecord('google'))).rejects.toThrow(closed);
    await expect(store.remove('google')).rejects.toThrow(closed);
    // A store without a usable key is refused when it is made, not at its first use. A key of 31
    // bytes is one short of the 32 that the installation key has.
    for (const keys of [{}, { key }, { key: Buffer.alloc(31, 1) }]) {
      expect(() => run({ key: undefined, ...keys })).toThrow(refusal('key'));
    }
    // A relative folder and one with a line break in its path are refused at creation too.
    for (const directory of ['mail', '/tmp/ma\nil']) {
      expect(() => run({ installationKey: INSTALLATION_KEY, directory })).toThrow(
        refusal('record'),
      );
    }
  });
});
