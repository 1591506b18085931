/*
 * Checks what an opening makes of the folder it finds: a new installation where nothing is there,
 * a refusal where a key seems to be lost, or a repair where a part can be made anew. The tests
 * mostly open once, harm files or the key store, and open again. They then compare the events, the
 * error code or the bytes on disk, since a refusal has to leave the folder as it was.
 */
import { cp, mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { generateCertificateKeyPair } from '../../../../src/main/local/vault/certificate/installation-certificate.ts';
import { buildEnvelope } from '../../../../src/main/local/vault/installation/vault-files.ts';
import { type Computer, computer } from './computer.ts';

const DAY_MS = 86_400_000;

/**
 * Turns events into strings that compare in order: a kind `certificate-issued` with the reason
 * `absent` becomes `certificate-issued: absent`, and an event without a reason is its kind alone.
 */
const kinds = (events: readonly { kind: string; reason?: string }[]) =>
  events.map(({ kind, reason }) => (reason === undefined ? kind : `${kind}: ${reason}`));

describe('a first opening', () => {
  it('makes the installation, tells its recovery key once, and later ones change nothing', async () => {
    const { open, content } = await computer();
    const first = await open();
    expect(first.created).toBe(true);
    expect(kinds(first.events)).toEqual([
      'installation-created',
      'recovery-key-created',
      'certificate-key-created',
      'certificate-issued: absent',
    ]);
    const told = first.takeNewRecoveryKey();
    // Seven groups of four characters with a hyphen and one group without: 32 characters, 39 with
    // the hyphens.
    expect(told?.recoveryKey).toMatch(/^([0-9A-Z]{4}-){7}[0-9A-Z]{4}$/);
    expect(first.takeNewRecoveryKey()).toBeNull();
    expect(first.status()).toMatchObject({ recovery: 'unconfirmed', recordId: told?.recordId });

    // The recovery key is still unconfirmed here, and even so the second opening neither replaces
    // it nor writes a byte. The snapshot is compared after `checkRecoveryKey`, so checking a key
    // must not write either.
    const before = await content();
    const second = await open();
    expect(second).toMatchObject({
      created: false,
      events: [],
      installationId: first.installationId,
    });
    expect(second.installationKey).toEqual(first.installationKey);
    expect(second.certificate.pin).toBe(first.certificate.pin);
    expect(second.takeNewRecoveryKey()).toBeNull();
    await second.checkRecoveryKey(told?.recoveryKey);
    expect(await content()).toEqual(before);
  });

  it("that loses against another at the same moment leaves all that is the winner's", async () => {
    const { open } = await computer();
    // The callback serves as a hook into the middle of an opening: while the outer one waits for
    // its answer, a second opening runs to its end and leaves its files. The inner call uses the
    // default callback, so it does not nest further.
    const loser = open({
      async workspaceExists() {
        await open();
        return false;
      },
    });
    await expect(loser).rejects.toMatchObject({ code: 'LOCAL_KEY_MISMATCH' });
    expect((await open()).neverBound()).toBe(true);
  });

  // The mark is taken from a real installation, the folder is emptied, and the mark alone is put
  // back. For the second case the key store then loses its key, so the mark can no longer be
  // unsealed.
  it.each<[string, (on: Computer) => Promise<unknown>]>([
    ['whole', async () => {}],
    ['unreadable', async on => on.keyStore.loseKey()],
  ])('succeeds where a crash left nothing but a %s mark', async (_, harm) => {
    const on = await computer();
    await on.open();
    const mark = await readFile(on.path('neverBound'));
    await rm(on.directory, { recursive: true });
    await mkdir(on.directory);
    await writeFile(on.path('neverBound'), mark);
    await harm(on);
    expect((await on.open()).neverBound()).toBe(true);
    // Opened twice, because the first opening makes the installation and the second has to read
    // what the first one left.
    expect((await on.open()).neverBound()).toBe(true);
  });
});

describe('an opening that must not make a new key', () => {
  // Each case gives the expected code and the harm that leads to it. The harm is done to a
  // complete installation, so one damage at a time decides the code.
  const cases: Record<string, readonly [string, (on: Computer) => Promise<unknown>]> = {
    'the key is gone': ['LOCAL_KEY_MISSING', on => rm(on.path('installationKey'))],
    'only the recovery record is left': [
      'LOCAL_KEY_MISSING',
      on => Promise.all([rm(on.path('installationKey')), rm(on.path('record'))]),
    ],
    'another computer': ['LOCAL_KEY_UNOPENABLE', async on => on.keyStore.loseKey()],
    'a torn key file': ['LOCAL_KEY_DAMAGED', on => writeFile(on.path('installationKey'), '{"f')],
    'the certificate key in its place': [
      'LOCAL_KEY_MISMATCH',
      on => cp(on.path('certificateKey'), on.path('installationKey')),
    ],
    "another installation's key": [
      'LOCAL_KEY_MISMATCH',
      async on => {
        // The other installation uses the same key store, so its key file can be unsealed here.
        // The refusal must therefore come from whose key it is, not from a failed unsealing.
        const other = await computer();
        await other.open({ keyStore: on.keyStore });
        await cp(other.path('installationKey'), on.path('installationKey'));
      },
    ],
    'a key that the record does not name': [
      'LOCAL_KEY_MISMATCH',
      async on => {
        // The other members stay as they were, so only the key id disagrees with the key file.
        const record = JSON.parse(await readFile(on.path('record'), 'utf8'));
        await writeFile(on.path('record'), JSON.stringify({ ...record, keyId: 'A'.repeat(22) }));
      },
    ],
    'a weak key store': ['LOCAL_KEYSTORE_WEAK', async on => (on.keyStore.protection = 'weak')],
    'no key store': [
      'LOCAL_KEYSTORE_UNAVAILABLE',
      async on => (on.keyStore.protection = 'unavailable'),
    ],
  };

  it.each(Object.entries(cases))('%s', async (_, [code, harm]) => {
    const on = await computer();
    (await on.open()).dispose();
    await harm(on);
    // Taken after the harm, so that the comparison below shows what the refused opening did and
    // not what the test did.
    const before = await on.content();
    await expect(on.open()).rejects.toMatchObject({ name: 'LocalShellError', code });
    expect(await on.content()).toEqual(before);
  });

  // A workspace implies that a key once existed, so an empty vault beside it counts as a loss and
  // not as a first start.
  it('an empty vault beside a workspace', async () => {
    const { open, content } = await computer();
    const opening = open({ workspaceExists: async () => true });
    await expect(opening).rejects.toMatchObject({ code: 'LOCAL_KEY_MISSING' });
    expect(await content()).toEqual([]);
  });
});

describe('an opening that completes or mends', () => {
  it('adopts a key without its record and replaces a recovery key nobody confirmed', async () => {
    const { open, path } = await computer();
    const old = (await open()).takeNewRecoveryKey();
    // Without the record each following opening has to adopt the key it finds. The three rounds
    // differ in the recovery key: unconfirmed but kept by option, unconfirmed and replaced, then
    // confirmed and kept.
    await rm(path('record'));

    const kept = await open({ renewRecoveryKey: false });
    expect(kinds(kept.events)).toEqual(['installation-adopted']);
    await kept.checkRecoveryKey(old?.recoveryKey);

    await rm(path('record'));
    const renewed = await open();
    expect(kinds(renewed.events)).toEqual([
      'recovery-key-replaced: never-shown',
      'installation-adopted',
    ]);
    const told = renewed.takeNewRecoveryKey();
    await renewed.acknowledgeRecoveryKey(told?.recordId);

    await rm(path('record'));
    const confirmed = await open();
    expect(kinds(confirmed.events)).toEqual(['installation-adopted']);
    expect(confirmed.status()).toMatchObject({ recovery: 'confirmed', recoveryAcknowledged: true });
  });

  it('knows of a recovery key that was shown and not confirmed before the program ended', async () => {
    const { open } = await computer();
    const first = await open();
    await first.acknowledgeRecoveryKey(first.takeNewRecoveryKey()?.recordId);
    // Opens anew for each question, so the answer comes from the files and not from what `first`
    // remembers.
    const isOpen = async () => (await open()).status().hasUnconfirmedSuccessor;
    expect(await isOpen()).toBe(false);
    await first.createRecoveryKey();
    expect(await isOpen()).toBe(true);
    // Withdraws the successor and stays with the confirmed key; acknowledging a successor, as done
    // below, settles the question the other way.
    await first.keepRecoveryKey();
    expect(await isOpen()).toBe(false);
    const { recordId } = await first.createRecoveryKey();
    await first.acknowledgeRecoveryKey(recordId);
    expect(await isOpen()).toBe(false);
  });

  it('never replaces the recovery record of a later version', async () => {
    const { open, path } = await computer();
    await open();
    const later = JSON.stringify({ format: 'kelvora-local-recovery-record', version: 2 });
    await writeFile(path('recoveryRecord'), later);
    // Sends the opening down the path that would replace an unconfirmed recovery key. An unknown
    // version must stop it, since overwriting could destroy a key that somebody still holds.
    await rm(path('record'));
    const vault = await open();
    expect(vault.status().recovery).toBe('unusable');
    await expect(vault.createRecoveryKey()).rejects.toMatchObject({
      code: 'LOCAL_RECOVERY_RECORD_UNSUPPORTED',
    });
    expect(await readFile(path('recoveryRecord'), 'utf8')).toBe(later);
  });

  it('makes certificate and record anew where they cannot be used', async () => {
    const { directory, open, path } = await computer();
    const first = await open();
    const temporary = join(directory, '.installation.json.0123456789abcdef.tmp');
    await writeFile(temporary, 'torn');
    await writeFile(join(directory, 'request-secret.sealed'), 'retired');
    // Valid JSON that is no record, so it is rebuilt. Removing the certificate key has a second
    // effect: a new key is made, and the old certificate then fails as `wrong-key`.
    await writeFile(path('record'), '{}');
    await rm(path('certificateKey'));
    const mended = await open();
    expect(kinds(mended.events)).toEqual([
      'stale-temporary-files-removed',
      'certificate-key-created',
      'certificate-issued: wrong-key',
      'installation-record-rebuilt',
      'retired-request-secret-removed',
    ]);
    expect(mended.installationKey).toEqual(first.installationKey);
    // 6600 days are about 18 years. The certificate is due by then, but it is issued again for the
    // same key, so the pin stays.
    const late = await open({ now: () => Date.now() + 6600 * DAY_MS });
    expect(kinds(late.events)).toEqual(['certificate-issued: renew-due']);
    expect(late.certificate.pin).toBe(mended.certificate.pin);
  });

  it('makes a certificate key anew whose halves do not belong together', async () => {
    const { keyStore, open, path } = await computer();
    const { installationId } = await open();
    const key = () =>
      generateCertificateKeyPair().privateKey.export({ type: 'pkcs8', format: 'der' });
    // Keeps the private half of one key and takes the last 64 bytes of another, so length and
    // layout stay right while the halves disagree.
    const der = key();
    // The public half stands last.
    key().copy(der, der.length - 64, der.length - 64);
    // Sealed with the proper store, purpose and installation, so the envelope opens and the fault
    // can only be found in the key itself.
    const envelope = buildEnvelope(keyStore, 'certificate-key', installationId, der, Date.now());
    await writeFile(path('certificateKey'), envelope);
    expect(kinds((await open()).events)).toEqual([
      'certificate-key-replaced: wrong-key-type',
      'certificate-issued: wrong-key',
    ]);
    expect((await open()).events).toEqual([]);
  });

  it("knows whether a workspace was ever bound, and takes no other installation's word", async () => {
    const on = await computer();
    expect((await on.open()).neverBound()).toBe(true);
    await (await on.open()).noteBound();
    expect((await on.open()).neverBound()).toBe(false);
    const other = await computer();
    // This mark says "never bound" and comes from the same key store, yet it belongs to another
    // installation. Believing it would undo the `noteBound` above.
    await other.open({ keyStore: on.keyStore });
    await cp(other.path('neverBound'), on.path('neverBound'));
    expect((await on.open()).neverBound()).toBe(false);
  });

  it('hands out nothing once it is disposed', async () => {
    const { open } = await computer();
    const vault = await open();
    // Not awaited on purpose: the vault is disposed while the work is under way, and the pending
    // call has to reject instead of handing out a key.
    const waiting = vault.createRecoveryKey();
    vault.dispose();
    const closed = { code: 'LOCAL_INSTALLATION_CLOSED' };
    await expect(waiting).rejects.toMatchObject(closed);
    await expect(vault.checkRecoveryKey('')).rejects.toMatchObject(closed);
    expect(vault.takeNewRecoveryKey()).toBeNull();
    // The key's own buffer is overwritten, so code that still holds this reference has only zeros
    // left.
    expect(vault.installationKey.every(byte => byte === 0)).toBe(true);
    expect(vault.recoveryRecordBytes()).toHaveLength(113);
  });
});
