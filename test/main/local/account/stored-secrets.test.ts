/*
 * Checks what the account keeps on disk: the device key, the sign-in record and the way of the
 * last sign-in. They go through sealed files in one folder that are bound to a slot and an
 * installation. Reading from a second run shows what was really stored, as it shares only the
 * folder and the key store with the first. The three differ in how they fail: an unusable key is
 * replaced, an unusable record is reported with a reason, and an unreadable way counts as none.
 */
import { createPublicKey, generateKeyPairSync, verify } from 'node:crypto';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import {
  ACCOUNT_FILES,
  accountFiles,
} from '../../../../src/main/local/account/stored/account-files.ts';
import { ecThumbprint } from '../../../../src/main/local/account/stored/device-key.ts';
import { osSealedDeviceKeyStore } from '../../../../src/main/local/account/stored/device-key-store.ts';
import {
  decodeAccountRecord,
  encodeAccountRecord,
} from '../../../../src/main/local/account/stored/sign-in-record.ts';
import { sealedAccountRecordStore } from '../../../../src/main/local/account/stored/sign-in-record-store.ts';
import {
  readSignInWay,
  writeSignInWay,
} from '../../../../src/main/local/account/stored/sign-in-way-file.ts';
import { memoryKeyStore } from '../../../support/memory-key-store.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';
import { accountRecord } from './account-record.ts';

const HERE = '9b1f4c1e-2f64-4a52-8a39-0c5b7d0c1a11';
const ELSEWHERE = '00000000-2f64-4a52-8a39-0c5b7d0c1a11';

/**
 * The folder and the key store are made once, and `run` only puts new stores on top of them, so
 * sealed files survive from run to run. The spread at the end hands out the stores of a first run
 * directly.
 */
async function computer() {
  const directory = join(await temporaryFolder(), 'account');
  const keyStore = memoryKeyStore();
  /** What a new run makes, here or after the files came to another installation. */
  const run = (installationId = HERE) => {
    const files = accountFiles({ directory, keyStore, installationId });
    const keys = osSealedDeviceKeyStore(files, keyStore);
    return { files, keys, records: sealedAccountRecordStore(files) };
  };
  return { directory, keyStore, run, ...run() };
}

describe('the device key', () => {
  it('has the thumbprint that everybody computes for the same public key', () => {
    // The key of the examples of RFC 9449.
    const x = 'l8tFrhx-34tV3hRICRDY9zCkDlpBhF42UQUfWVAWBFs';
    const y = '9VE4jf_Ok_o64zbTTlcuNJajHmt6v9TDVrU0CdvGRDA';
    // Others work this out from the public key alone. A different member order or encoding here
    // would make them take the key for another one.
    expect(ecThumbprint({ kty: 'EC', crv: 'P-256', x, y })).toBe(
      '0ZcOCORZNYy-DWpqq30jZyJGHTN0d2HglBV3uiguA4I',
    );
  });

  it('is made once, stays the same in every run, and signs in the raw form', async () => {
    const { keys, run, directory } = await computer();
    expect(await keys.load()).toEqual({ state: 'absent' });
    // Both calls start before there is a key. The second has to end up with the key of the first,
    // or the two callers would sign with different keys.
    const [first, second] = await Promise.all([keys.loadOrCreate(), keys.loadOrCreate()]);
    expect([first.created, second.created]).toEqual([true, false]);
    const later = await run().keys.loadOrCreate();
    expect([second, later].map(({ key }) => key.thumbprint)).toEqual(
      Array(2).fill(first.key.thumbprint),
    );
    expect(await readdir(directory)).toEqual(['.spare', 'device-key.sealed']);

    const key = createPublicKey({ key: { ...later.key.publicJwk }, format: 'jwk' });
    for (const input of [Buffer.alloc(0), Buffer.from('header.claims')]) {
      const signature = later.key.sign(input);
      // The raw form is r and s at 32 bytes each. DER, which Node gives by default, varies in
      // length and would fail this check and the next.
      expect(signature).toHaveLength(64);
      expect(verify('sha256', input, { key, dsaEncoding: 'ieee-p1363' }, signature)).toBe(true);
    }
  });

  it('is one also when two runs make it at the same time', async () => {
    const { run } = await computer();
    const runs = [run(), run()];
    // Both runs have seen that there is no key before either makes one, so the loser must notice
    // the winner's key instead of writing over it. Either may win, hence the sorting below.
    for (const { keys } of runs) await keys.load();
    const made = await Promise.all(runs.map(({ keys }) => keys.loadOrCreate()));
    expect(made.map(({ created }) => created).sort()).toEqual([false, true]);
    expect(new Set(made.map(({ key }) => key.thumbprint)).size).toBe(1);
  });

  it.each([
    ['on another curve', generateKeyPairSync('ec', { namedCurve: 'P-384' })],
    ['of another kind', generateKeyPairSync('rsa', { modulusLength: 2048 })],
  ])('makes way for a new one when it is %s', async (_, { privateKey }) => {
    const { files, keys } = await computer();
    // Written through `files`, so the seal is good and only the type of the key is wrong.
    await files.write('device-key', privateKey.export({ format: 'der', type: 'pkcs8' }));
    expect(await keys.load()).toEqual({ state: 'unusable', reason: 'wrong-key-type' });
    const replaced = await keys.loadOrCreate();
    expect(replaced).toMatchObject({ created: true, replacedBecause: 'wrong-key-type' });
    expect(await keys.load()).toMatchObject({ state: 'ok' });
  });

  it('does not follow its file to another installation', async () => {
    const { keys, run } = await computer();
    await keys.loadOrCreate();
    // The folder and the key store are the same and only the installation id differs, so the
    // file's tie to its installation is what gets it refused.
    const other = run(ELSEWHERE).keys;
    expect(await other.loadOrCreate()).toMatchObject({ replacedBecause: 'wrong-installation' });
  });

  it('is neither made nor replaced while the key store is away', async () => {
    const { keyStore, keys, directory } = await computer();
    keyStore.protection = 'weak';
    // No key file exists yet, and this still rejects: an answer of `absent` would invite the
    // caller to make a key under weak protection.
    await expect(keys.load()).rejects.toMatchObject({ code: 'LOCAL_KEYSTORE_WEAK' });
    keyStore.protection = 'available';
    const { key } = await keys.loadOrCreate();
    keyStore.protection = 'unavailable';
    // Rejecting is what keeps the key. Taken for unusable, it would be replaced, and the
    // thumbprint below would differ.
    await expect(keys.loadOrCreate()).rejects.toMatchObject({ code: 'LOCAL_KEYSTORE_UNAVAILABLE' });
    keyStore.protection = 'available';
    expect((await keys.loadOrCreate()).key.thumbprint).toBe(key.thumbprint);
    expect(await readdir(directory)).toEqual(['.spare', 'device-key.sealed']);
  });
});

describe('the sign-in record', () => {
  // `presenting` is true because version 2 adds `presentingSinceMs`, which is refused on a record
  // that presents nothing.
  const FIRST_VERSION = {
    accountId: '0b5f2c52-6d0e-4c5f-9a37-6a2f4f0f6a11',
    deviceId: '7f0d2b1e-52a4-4b0e-8a55-1c9f3f0b7d22',
    issuer: 'https://account.example.org',
    signupCompletedVia: 'google',
    signedInAtMs: 1_700_000_000_000,
    renewalHandle: `ren_${'a'.repeat(43)}`,
    presenting: true,
    signOutPending: false,
  };
  // Entry i holds what version i + 1 added: version 1 adds nothing, and version 3 has the members
  // of the first three entries. A further version needs an entry here, its defaults in `UNSAID`
  // and its number in the list of the test below.
  const ADDED = [
    {},
    { presentingSinceMs: 1_700_000_000_001, renewalRepeatSeconds: 60 },
    { deletionDueAt: '2027-01-30T12:00:00.123456789Z' },
    { chainStartFresh: true },
    { chainStartProvisional: true },
  ];
  const UNSAID = {
    presentingSinceMs: null,
    renewalRepeatSeconds: 0,
    deletionDueAt: null,
    chainStartFresh: false,
    chainStartProvisional: false,
  };
  const decode = (value: unknown) => decodeAccountRecord(Buffer.from(JSON.stringify(value)));

  it.each([1, 2, 3, 4, 5])('is read as version %i wrote it', v => {
    const members = Object.assign({}, FIRST_VERSION, ...ADDED.slice(0, v));
    expect(decode({ v, ...members })).toEqual({ ...UNSAID, ...members });
    // A version has its members exactly.
    expect(decode({ v: v + 1, ...members })).toBeNull();
    // These members are too many for the version before, so the lower number is refused as well.
    // Version 1 has none before it, and the `false` of the comparison passes.
    expect(v > 1 && decode({ v: v - 1, ...members })).toBeFalsy();
  });

  it('is written in its newest version, whatever the order of its members', () => {
    const record = accountRecord({ signupCompletedVia: '' });
    const turned = Object.fromEntries(Object.entries(record).reverse()) as typeof record;
    const text = encodeAccountRecord(turned).toString();
    // `JSON.parse` keeps the order of the text for such names, so this pins the order in which
    // members are written, not just which ones there are.
    expect(Object.keys(JSON.parse(text)).join()).toBe(
      'v,accountId,deviceId,issuer,signupCompletedVia,signedInAtMs,renewalHandle,presenting,' +
        'presentingSinceMs,renewalRepeatSeconds,signOutPending,deletionDueAt,chainStartFresh,' +
        'chainStartProvisional',
    );
    expect(decodeAccountRecord(Buffer.from(text))).toEqual(record);
  });

  it.each<[string, object]>([
    ['a presentation that nobody is making', { presentingSinceMs: 1 }],
    ['a repeat window of more than an hour', { renewalRepeatSeconds: 3601 }],
    ['a way with a capital letter', { signupCompletedVia: 'Google' }],
    ['a way that is too long', { signupCompletedVia: 'a'.repeat(41) }],
    ['an issuer with a path', { issuer: 'https://account.example.org/v1' }],
    ['a handle of another kind', { renewalHandle: `ses_${'a'.repeat(43)}` }],
    ['a date that does not exist', { deletionDueAt: '2027-13-30T12:00:00Z' }],
    ['a member of a later version', { somethingNew: true }],
  ])('is refused with %s', (_, change) => {
    // The same record with 3600 seconds decodes, so the null below comes from the one change and
    // not from the rest of the record.
    expect(decode({ v: 5, ...accountRecord(), renewalRepeatSeconds: 3600 })).not.toBeNull();
    expect(decode({ v: 5, ...accountRecord(), ...change })).toBeNull();
  });

  it('is kept until it is removed, and a refused save leaves the earlier one', async () => {
    const { keyStore, records, run, directory } = await computer();
    keyStore.protection = 'unavailable';
    // With no file there is nothing to unseal, so a missing key store does not hide that no record
    // is kept.
    expect(await records.load()).toEqual({ state: 'absent' });
    keyStore.protection = 'available';
    const record = accountRecord();
    await records.save(record);
    keyStore.failing = ['seal'];
    await expect(records.save({ ...record, signOutPending: true })).rejects.toThrow();
    keyStore.failing = [];
    // Read by a new run, so the answer comes from the disk and not from what the first store may
    // remember.
    expect(await run().records.load()).toEqual({ state: 'ok', value: record });
    const text = await readFile(join(directory, 'account.sealed'), 'utf8');
    expect(text).not.toContain(record.renewalHandle);
    await records.remove();
    await records.remove();
    expect(await records.load()).toEqual({ state: 'absent' });
  });

  it('tells why a file is none', async () => {
    const { files, keys, records, directory } = await computer();
    await files.write('account-record', Buffer.from('{"v":5}'));
    expect(await records.load()).toEqual({ state: 'unusable', reason: 'malformed' });
    await keys.loadOrCreate();
    const key = await readFile(join(directory, ACCOUNT_FILES['device-key']));
    // Copied as raw bytes, since `files.write` would seal them for the record's own slot and the
    // mix-up would not show.
    await writeFile(join(directory, ACCOUNT_FILES['account-record']), key);
    expect(await records.load()).toEqual({ state: 'unusable', reason: 'wrong-slot' });
  });
});

it('remembers the way of the last sign-in, and takes whatever else lies there for none', async () => {
  const { files, keyStore } = await computer();
  expect(await readSignInWay(files)).toBeNull();
  await writeSignInWay(files, 'apple');
  expect(await readSignInWay(files)).toBe('apple');
  // A weak key store gives null here, where the `load` of the device key rejects.
  keyStore.protection = 'weak';
  expect(await readSignInWay(files)).toBeNull();
  keyStore.protection = 'available';
  // An unknown version, an unknown way and a member too many. Each is refused as a whole, so the
  // `apple` in the first and the last is not picked out.
  for (const text of [
    '{"v":2,"way":"apple"}',
    '{"v":1,"way":"fax"}',
    '{"v":1,"way":"apple","a":1}',
  ]) {
    await files.write('sign-in-way', Buffer.from(text));
    expect(await readSignInWay(files)).toBeNull();
  }
});
