/*
 * Plays out whole lives of an installation: first start, lock, backup, restore, lost keys and
 * removal. `installation` gives a computer whose folders outlive the applications started on it,
 * so what a later start shows comes from the disk. A test shuts one application down before it
 * starts the next, and between the two it may tear or delete files, as a crash or a curious person
 * would. Cards are awaited with `shows`, results and errors are read from `state`.
 */
import { existsSync } from 'node:fs';
import { copyFile, mkdir, readFile, rm, stat, truncate, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { operationNote } from '../../../../src/main/local/backup/operation-note.ts';
import { viewFor } from '../../../../src/main/local/cards/local-window-view.ts';
import { UNFINISHED_TASKS_FILE } from '../../../../src/shared/contracts/local-constants.ts';
import { firstRun, PIN } from '../../../support/first-run.ts';
import { applicationOptions } from './application-options.ts';
import { installation } from './running-application.ts';

test('a person lives with the program from the first start to the removal', async () => {
  const computer = await installation();
  // Replaced as soon as the application subscribes; calling it afterwards plays the locking of the
  // computer's screen.
  let lockScreen = () => {};
  const onLockScreen = (hear: () => void) => {
    lockScreen = hear;
    return () => {};
  };
  // The other signals keep their defaults, and only the one for the lock screen is taken over.
  const { lockSignals } = applicationOptions();
  const first = await computer.start({ lockSignals: { ...lockSignals, onLockScreen } });
  const recoveryKey = await firstRun(first);
  expect(first.front.isLocked).toBe(false);
  expect(first.jar.has('auth_token')).toBe(true);

  await first.application.lockNow();
  await first.shows('locked');
  expect(first.front.isLocked).toBe(true);
  expect(first.jar.has('auth_token')).toBe(false);
  await first.application.unlock('000000');
  expect(first.state().lastError?.code).toBe('LOCAL_PIN_WRONG');
  await first.application.unlock(PIN);
  await first.shows(null);

  await first.application.removePreviousDevice();
  // Refused, since there is no previous device to remove at this moment. The error is left
  // standing on purpose, so that the lock after it can be seen to clear it.
  expect(first.state().lastError?.code).toBe('LOCAL_ACCESS_NOT_NOW');
  lockScreen();
  await first.shows('locked');
  expect(first.state().lastError).toBeNull();
  await first.application.unlock(PIN);
  await first.shows(null);

  const archive = join(computer.home, 'mine.kelvora-backup');
  await first.application.backUp(archive);
  expect(first.state().result).toEqual({ kind: 'backup', ok: true, code: null });
  first.application.dismissResult();
  const half = `${archive}-half`;
  await copyFile(archive, half);
  // Cuts off the last tenth: of 1,000 bytes, 900 remain.
  await truncate(half, Math.round((await stat(archive)).size * 0.9));
  // The look before a restore is quick, and the restore itself would find the end missing.
  const sound = { restorable: true, code: null, madeAt: expect.any(Number) };
  expect(await first.application.inspectBackup(half)).toEqual(sound);
  const damaged = { ...sound, restorable: false, code: 'LOCAL_RESTORE_ARCHIVE_DAMAGED' };
  expect(await first.application.checkBackup(half)).toEqual(damaged);
  expect(await first.application.checkBackup(archive)).toEqual(sound);
  // One file that does not hold what it should. The backup succeeds all the same and counts it,
  // and the restore later reports the same count.
  await tearFile(computer.userData);
  await first.application.backUp(`${archive}-2`);
  expect(first.state().result).toMatchObject({ ok: true, damagedFiles: 1 });
  // Written after the backup was made, so it must be gone once the restore has put the older
  // workspace in place.
  const brokenOff = join(computer.userData, 'local/wc', UNFINISHED_TASKS_FILE);
  await writeFile(brokenOff, 'a recording that the backup does not have');
  await first.application.restore(`${archive}-2`);
  expect(existsSync(brokenOff)).toBe(false);
  expect(first.state().result).toMatchObject({ kind: 'restore', ok: true, damagedFiles: 1 });
  first.application.dismissResult();
  await first.shows('locked');
  await first.application.shutdown();
  expect(first.log.at(-1)).toBe('stopped');

  const second = await computer.start();
  await second.shows('locked');
  // The recovery key alone does not open the workspace; a new PIN has to be set first.
  await second.application.unlockWithRecoveryKey(recoveryKey);
  await second.shows('pin-setup');
  await second.application.setPin('271828');
  await second.shows(null);

  expect(second.application.openRemoval()).toBe(true);
  await second.application.confirmRemovalPin('271828');
  await second.application.removeWorkspace('delete');
  // The ticket for the removal must be handed over before the program quits.
  expect(second.events).toEqual([expect.stringContaining('"ticket"'), 'quit']);
  expect(existsSync(join(computer.userData, 'local'))).toBe(false);
  const lines = [...first.log, ...second.log].join('\n');
  // Checked over the logs of both starts together, the path of the home folder included.
  for (const secret of [recoveryKey, PIN, computer.home]) expect(lines).not.toContain(secret);
});

/**
 * Plants a file with wrong content among the workspace's files. The folder carries the first two
 * characters of the file's name, here `0a`.
 */
async function tearFile(userData: string) {
  const place = join(userData, 'local/files/0a');
  await mkdir(place, { recursive: true });
  await writeFile(join(place, '0a6e5c1d-70f4-4d0c-9f3e-1b2a3c4d5e6f'), 'torn');
}

test('every start says how the last backup ended, until the person has read it', async () => {
  const computer = await installation();
  const first = await computer.start();
  await firstRun(first);
  const archive = join(computer.home, 'mine.kelvora-backup');
  first.application.onState(({ operation }) => {
    // Shuts down in the middle of the backup, at its first step of stopping the programs. A
    // listener cannot wait, so the shutdown is awaited again below, which means that calling it
    // twice has to work.
    if (operation?.step === 'stopping') void first.application.shutdown();
  });
  await first.application.backUp(archive);
  await first.application.shutdown();
  const code = 'LOCAL_BACKUP_CANCELLED';
  // What a write of the note leaves when it breaks off before the rename. It must neither hide the
  // real note nor stay in the folder.
  const halfNote = join(computer.userData, `local/.last-operation.json.${'0'.repeat(16)}.tmp`);
  await writeFile(halfNote, '');
  // The first round leaves the result unread, so the second must show it again; the second
  // dismisses it.
  for (let start = 0; start < 2; start += 1) {
    const unread = await computer.start();
    expect(unread.state().result).toEqual({ kind: 'backup', ok: false, code });
    if (start === 1) unread.application.dismissResult();
    await unread.application.shutdown();
  }
  expect(existsSync(halfNote)).toBe(false);

  const next = await computer.start();
  await next.shows('locked');
  await next.application.unlock(PIN);
  // Refused at once, since its drive is away.
  await next.application.backUp(join(computer.home, 'drive/mine.kelvora-backup'));
  const refused = { kind: 'backup', ok: false, code: 'LOCAL_BACKUP_FAILED' };
  // Read from the disk and not from the state, because the next start has nothing else to go by.
  expect(await operationNote(join(computer.userData, 'local')).read()).toEqual(refused);
  await tearFile(computer.userData);
  // The program ends while the workspace is still on its way back.
  next.application.onState(({ operation }) => {
    if (operation?.step === 'starting') void next.application.shutdown();
  });
  await next.application.backUp(archive);
  await next.application.shutdown();
  // As on a drive that was taken out.
  await rm(archive);
  // With the archive gone, success can only be known from the note, which also carries the count
  // of the one torn file.
  const saved = { kind: 'backup', ok: true, code: null, damagedFiles: 1 };
  expect((await computer.start()).state().result).toEqual(saved);
});

test('whoever deletes the plain files of the vault reads no recovery key', async () => {
  const computer = await installation();
  const first = await computer.start();
  const recoveryKey = await firstRun(first);
  await first.application.shutdown();

  const vault = join(computer.userData, 'local', 'vault');
  // Without these files the vault looks as if no PIN and no confirmed recovery key existed. The
  // next start must not take that as leave to show a key.
  for (const file of ['recovery-acknowledged.json', 'installation.json', 'unlock/pin.sealed']) {
    await readFile(join(vault, file));
    await rm(join(vault, file));
  }
  const second = await computer.start();
  await second.shows('pin-setup');
  expect(second.state().recoveryKey).toBeNull();
  // The old recovery key is still what opens the way to a new PIN, and only then is a new key
  // shown, which differs from the old one.
  await second.application.unlockWithRecoveryKey(recoveryKey);
  await second.application.setPin(PIN);
  await second.shows('recovery-key');
  expect(second.state().recoveryKey).not.toBe(recoveryKey);
  await second.application.lockNow();
  // A lock also takes the unconfirmed key out of the state; it can be acknowledged after the next
  // unlock.
  expect(second.state().recoveryKey).toBeNull();
  await second.application.unlock(PIN);
  await second.application.acknowledgeRecoveryKey();
  await second.shows(null);
});

test('whoever had not confirmed a new recovery key when the program ended is told so once', async () => {
  const computer = await installation();
  const first = await computer.start();
  await firstRun(first);
  // Shown but never acknowledged, so the old key stays in force and the next unlock says so.
  await first.application.renewRecoveryKey();
  await first.shows('recovery-key');
  await first.application.shutdown();

  const second = await computer.start();
  await second.shows('locked');
  await second.application.unlock(PIN);
  await second.shows('notice');
  expect(second.state().freshNotices).toEqual(['recovery-key-not-replaced']);
  second.application.dismissNotices();
  await second.shows(null);
  await second.application.shutdown();

  const third = await computer.start();
  await third.shows('locked');
  await third.application.unlock(PIN);
  // No notice this time, since it was dismissed in the start before.
  await third.shows(null);
});

test("the recovery key that brings back the computer's own key also allows a new PIN", async () => {
  const computer = await installation();
  const first = await computer.start();
  const recoveryKey = await firstRun(first);
  await first.application.shutdown();

  const vault = join(computer.userData, 'local', 'vault');
  await writeFile(join(vault, 'installation-key.sealed'), 'torn');
  // Both the sealed key and the PIN are unreadable. One entry of the recovery key must cover both,
  // so the PIN card follows without a second question.
  await writeFile(join(vault, 'unlock/pin.sealed'), 'torn');
  const second = await computer.start();
  await second.shows('recover-key');
  await second.application.recoverInstallation(recoveryKey);
  await second.shows('pin-setup');
  await second.application.setPin(PIN);
  await second.shows(null);
});

test('a removal that broke off leaves a way in, whatever it had deleted', async () => {
  const computer = await installation();
  const vault = join(computer.userData, 'local', 'vault');
  const first = await computer.start();
  const recoveryKey = await firstRun(first);
  await first.application.shutdown();
  // A ticket with an empty object is enough for the next start to treat the removal as broken off.
  const breakOff = () => writeFile(join(computer.userData, 'remove-ticket.json'), '{}');
  // Asks the view and not the state, so it tells what the person is really offered. With no view
  // at all it gives `undefined`, which fails both expectations.
  const canKeep = ({ state }: typeof first) => viewFor(state())?.actions.includes('keepWhatIsLeft');

  await breakOff();
  await rm(join(vault, 'installation-key.sealed'));
  const second = await computer.start();
  expect(canKeep(second)).toBe(true);
  // The installation key is gone, so keeping what is left leads to the card for the recovery key
  // and not straight to the lock.
  await second.application.keepWhatIsLeft();
  await second.shows('recover-key');
  await second.application.shutdown();

  const third = await computer.start();
  // The recovery was not finished in the start before, so the choice is made again. Once the key
  // is back, the fourth start goes to the lock without asking.
  await third.application.keepWhatIsLeft();
  await third.application.recoverInstallation(recoveryKey);
  await third.shows('locked');
  await third.application.shutdown();

  const fourth = await computer.start();
  await fourth.shows('locked');
  await fourth.application.shutdown();

  await breakOff();
  await rm(vault, { recursive: true });
  const fifth = await computer.start();
  // With the whole vault deleted there is nothing to keep, and only finishing the removal is
  // offered.
  expect(canKeep(fifth)).toBe(false);
  await fifth.application.finishRemoval();
  await fifth.application.shutdown();

  // The second stage never ran here.
  const last = await computer.start();
  await last.application.keepWhatIsLeft();
  // What remains is a fresh workspace, which begins with a new recovery key.
  await last.shows('recovery-key');
});
