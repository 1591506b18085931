/*
 * Checks how a typed recovery key brings an installation back and how a newer one takes the place
 * of an older. The recovery tests set up an installation, remove a file or let the key store lose
 * its key, recover, and open again to compare with the first vault. Refusals are held to leave the
 * folder unchanged. The last group follows a new key through its creation, its confirmation and an
 * interruption between the two.
 */
import { cp, mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { generateRecoveryKey } from '../../../../src/main/local/vault/recovery/recovery-key.ts';
import { type Computer, computer } from './computer.ts';

/**
 * The returned vault stays open, so its key in memory can be compared with the one that comes back
 * from disk.
 */
async function installed() {
  const on = await computer();
  const vault = await on.open();
  const told = vault.takeNewRecoveryKey();
  return { on, vault, told: told?.recoveryKey ?? '', installationId: vault.installationId };
}

describe('recovering an installation', () => {
  it('brings the same key back where its file is gone', async () => {
    const { on, vault, told, installationId } = await installed();
    expect(await (await computer()).inspect()).toMatchObject({
      installation: 'none',
      keyFile: 'absent',
      recovery: 'none',
    });
    await rm(on.path('installationKey'));
    expect(await on.inspect()).toMatchObject({
      installation: 'present',
      installationId,
      keyFile: 'absent',
      recovery: 'unconfirmed',
      recoveryCreatedAt: vault.status().recoveryCreatedAt,
    });
    const { keyId } = vault;
    expect(await on.recover(told)).toEqual({ installationId, keyId, previousKeyFileKeptAs: null });

    const back = await on.open();
    expect(back.installationKey).toEqual(vault.installationKey);
    expect(back.events).toEqual([]);
    // Typing the key proves that the person has it, so recovery also confirms it.
    expect(back.status().recovery).toBe('confirmed');
  });

  it('moves to a new key store and keeps the old key file, also without the record', async () => {
    const { on, vault, told } = await installed();
    const old = await readFile(on.path('installationKey'));
    on.keyStore.loseKey();
    await rm(on.path('record'));
    // Months count from 0, so 11 becomes the 12 in the file name below. The fixed time makes a
    // second recovery ask for the same name.
    const at = () => Date.UTC(2026, 11, 25, 20, 7, 47, 123);
    const kept = 'installation-key.sealed.replaced-20261225T200747123Z';
    expect(await on.recover(told, at)).toMatchObject({ previousKeyFileKeptAs: kept });
    expect(await readFile(join(on.directory, kept))).toEqual(old);

    const adopted = await on.open();
    expect(adopted.installationKey).toEqual(vault.installationKey);
    expect(adopted.status().recovery).toBe('confirmed');
    await adopted.checkRecoveryKey(told);

    on.keyStore.loseKey();
    // The first name is taken by now, so a number is added, beginning with 2.
    expect(await on.recover(told, at)).toMatchObject({ previousKeyFileKeptAs: `${kept}-2` });
    on.keyStore.loseKey();
    // Fills the names from 3 to 99. With none left, recovery has to fail before it touches the key
    // file, because the old one could not be kept.
    for (let taken = 3; taken <= 99; taken += 1) {
      await writeFile(join(on.directory, `${kept}-${taken}`), '');
    }
    const before = await readFile(on.path('installationKey'));
    await expect(on.recover(told, at)).rejects.toThrow('There is no free name');
    expect(await readFile(on.path('installationKey'))).toEqual(before);
  });

  it('lets a workspace that was never begun still begin without a proof, and no other', async () => {
    const { on, told } = await installed();
    // Losing the key also makes the sealed mark unreadable, so the answer to `neverBound` has to
    // survive the change of key store.
    on.keyStore.loseKey();
    await on.recover(told);
    const vault = await on.open();
    expect(vault.neverBound()).toBe(true);

    await vault.noteBound();
    on.keyStore.loseKey();
    await on.recover(told);
    expect((await on.open()).neverBound()).toBe(false);
  });

  // Used whole as a record of an unknown version, and without its first brace as broken JSON.
  const later = JSON.stringify({ format: 'kelvora-local-recovery-record', version: 2 });
  // The optional last function changes the key before it is typed. A changed first character is
  // reported as mistyped, while a well-formed key that does not fit is reported as wrong. In the
  // rows about the record the key file still opens, so the record is judged before the question
  // whether recovery is needed.
  it.each<[string, string, (on: Computer) => Promise<unknown>, ((told: string) => string)?]>([
    ['LOCAL_RECOVERY_NOT_NEEDED', 'the key still opens', async () => {}],
    ['LOCAL_RECOVERY_NONE', 'there is no record', on => rm(on.path('recoveryRecord'))],
    [
      'LOCAL_RECOVERY_RECORD_UNSUPPORTED',
      'the record is of a later version',
      on => writeFile(on.path('recoveryRecord'), later),
    ],
    [
      'LOCAL_RECOVERY_RECORD_DAMAGED',
      'the record is torn',
      on => writeFile(on.path('recoveryRecord'), later.slice(1)),
    ],
    [
      'LOCAL_RECOVERY_RECORD_FOREIGN',
      "the record is another installation's",
      async on => cp((await installed()).on.path('recoveryRecord'), on.path('recoveryRecord')),
    ],
    [
      'LOCAL_RECOVERY_KEY_MISTYPED',
      'a character is wrong',
      async on => on.keyStore.loseKey(),
      told => (told.startsWith('A') ? 'B' : 'A') + told.slice(1),
    ],
    [
      'LOCAL_RECOVERY_KEY_WRONG',
      "the recovery key is another workspace's",
      async on => on.keyStore.loseKey(),
      () => generateRecoveryKey().text.toString(),
    ],
    [
      'LOCAL_KEYSTORE_FAILED_SELF_CHECK',
      'the key store cannot open what it seals',
      async on => {
        // Sealing still works, so a key file could be written that nobody can open; the recovery
        // has to notice this before it replaces anything.
        on.keyStore.failing = ['open'];
      },
    ],
  ])('refuses with %s when %s, and writes nothing', async (code, _, harm, typed = told => told) => {
    const { on, told } = await installed();
    await harm(on);
    const before = await on.content();
    await expect(on.recover(typed(told))).rejects.toMatchObject({ code });
    expect(await on.content()).toEqual(before);
  });
});

describe('a newer recovery key', () => {
  const wrong = { code: 'LOCAL_RECOVERY_KEY_WRONG' };

  it('ends every earlier one once it is confirmed, and not before', async () => {
    const { on, vault, told } = await installed();
    const { recordId } = vault.status();
    await vault.acknowledgeRecoveryKey(recordId);
    const newer = await vault.createRecoveryKey();
    // The program ends here.
    const later = await on.open();
    expect(later.status()).toMatchObject({ recovery: 'confirmed', recordId });
    await later.checkRecoveryKey(told);

    await vault.checkRecoveryKey(told);
    // With a newer key pending, confirming the old record again is refused, so a late confirmation
    // cannot pass for one of the new key.
    await expect(vault.acknowledgeRecoveryKey(recordId)).rejects.toMatchObject({
      code: 'LOCAL_RECOVERY_KEY_SUPERSEDED',
    });
    await vault.acknowledgeRecoveryKey(newer.recordId);
    // The vault that made the change and one opened from disk must agree.
    for (const opened of [vault, await on.open()]) {
      expect(opened.status()).toMatchObject({ recovery: 'confirmed', recordId: newer.recordId });
      await expect(opened.checkRecoveryKey(told)).rejects.toMatchObject(wrong);
      await opened.checkRecoveryKey(newer.recoveryKey);
    }
  });

  it('opens the workspace also where its confirmation was only half written', async () => {
    const { on, vault } = await installed();
    // A folder in the place of the confirmation file makes that write fail, which breaks the
    // confirmation off midway.
    await mkdir(on.path('recoveryAcknowledged'));
    const newer = await vault.createRecoveryKey();
    await expect(vault.acknowledgeRecoveryKey(newer.recordId)).rejects.toThrow();
    await rm(on.path('recoveryAcknowledged'), { recursive: true });

    const later = await on.open();
    expect(later.status().recovery).toBe('unconfirmed');
    // Creates yet another key without confirming it, which must not push out the one whose
    // confirmation was interrupted.
    await later.createRecoveryKey();
    await (await on.open()).checkRecoveryKey(newer.recoveryKey);

    // The same confirmation can be repeated once the obstacle is gone.
    await vault.acknowledgeRecoveryKey(newer.recordId);
    expect(vault.status().recovery).toBe('confirmed');
  });
});
