/*
 * Moves a workspace to a new computer by means of a backup and its recovery key, across three
 * starts of that computer. The first start leaves an unconfirmed sign-in behind, the second
 * chooses the archive and proves the key, and the third finishes the restore and sets a PIN. The
 * order matters, since a correct key leads to a restart rather than to an open workspace. A second
 * test covers the refusal when the target was in use before.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import {
  applicationCore,
  type WorkerEngine,
} from '../../../../src/main/local/application/application-core.ts';
import { createFirstRestoreFlow } from '../../../../src/main/local/application/first-restore-flow.ts';
import type { InstallationVault } from '../../../../src/main/local/vault/installation/open-vault.ts';
import { firstRun, upToSignIn } from '../../../support/first-run.ts';
import { applicationOptions } from './application-options.ts';
import { installation } from './running-application.ts';

test('a backup opens on a new computer, with nothing but its recovery key', async () => {
  const old = await installation();
  const before = await old.start();
  const recoveryKey = await firstRun(before);
  const boundEmail = before.state().access?.boundEmail;
  const way = await before.application.accountClient()?.lastSignInWay();
  // Both values are compared again after the restore, so they must be real here: two missing
  // values would match each other later.
  expect([boundEmail, way]).toEqual([expect.stringContaining('•••@'), expect.any(String)]);
  const archive = join(old.home, 'mine.kelvora-backup');
  await before.application.backUp(archive);
  await before.application.shutdown();

  const computer = await installation(old.rig);
  const first = await computer.start();
  // The key from this computer's own unfinished first run. It does not belong to the backup, so it
  // serves below as a well-formed but wrong key.
  const unusedKey = await upToSignIn(first);
  await first.application.signIn('google');
  await first.shows('confirm-account');
  await first.application.shutdown();

  // The sign-in that nobody confirmed is still there, and so is a restore that was killed.
  await mkdir(join(computer.userData, 'local.restoring'));
  const second = await computer.start();
  const { application, shows, state } = second;
  await shows('result');
  // The leftover folder of the killed restore is reported as a failed restore before the first run
  // can go on.
  expect(state().result).toMatchObject({ kind: 'restore', ok: false });
  application.dismissResult();
  await shows('first-run');
  expect(application.accountClient()?.current()).not.toBeNull();
  expect(await application.inspectBackup(archive)).toEqual({
    restorable: true,
    code: null,
    madeAt: null,
  });
  await application.restore(archive);
  await shows('recover-key');
  // Leaving the key screen forgets the choice of archive, so `restore` is called again below.
  application.leaveFirstRestore();
  await shows('first-run');

  await application.restore(archive);
  await application.restoreWithKey(unusedKey);
  // A wrong key keeps the person on the same screen, and the right key can follow without choosing
  // the archive again.
  expect([second.screen(), state().lastError?.code]).toEqual([
    'recover-key',
    'LOCAL_RECOVERY_KEY_WRONG',
  ]);
  await application.restoreWithKey(recoveryKey);
  // The right key ends this run with a request to restart; the outcome is told by the third start.
  expect([second.screen(), second.events]).toEqual(['restoring', ['restart']]);
  // The sign-in left over from the first start is dropped here, and a new one is ignored while the
  // restore waits for its restart.
  expect(application.accountClient()?.current()).toBeNull();
  await application.signIn('google');
  expect(second.screen()).toBe('restoring');
  await application.shutdown();

  const third = await computer.start();
  await third.shows('result');
  expect(third.state().result).toMatchObject({ ok: true, newComputer: true });
  third.application.dismissResult();
  await third.shows('pin-setup');
  // The key was typed before the restart, and is not asked for again.
  expect(third.state().access?.pinSetupAllowed).toBe(true);
  await third.application.lockNow();
  // Locking takes back the permission to set a PIN. It needs the recovery key once more, as the
  // next calls show.
  expect(third.state().access?.pinSetupAllowed).toBe(false);
  await third.application.unlockWithRecoveryKey(unusedKey);
  expect(third.state().lastError?.code).toBe('LOCAL_RECOVERY_KEY_WRONG');
  await third.application.unlockWithRecoveryKey(recoveryKey);
  await third.application.setPin('271828');
  await third.shows(null);
  // The backup brings the bound address and the last way of signing in, but no live sign-in, so
  // the person must sign in again with the new PIN.
  expect(third.application.signInAgainWanted()).toBe(true);
  expect(third.state().access?.boundEmail).toBe(boundEmail);
  expect(await third.application.accountClient()?.lastSignInWay()).toBe(way);
  expect(await third.application.signInAgain('271828', 'google')).toMatchObject({ ok: true });
  expect(third.application.signInAgainWanted()).toBe(false);
  await third.application.shutdown();
  // Nobody is told again what they have read.
  await (await computer.start()).shows('locked');
});

test("none takes the place of a workspace that was somebody's before", async () => {
  const core = applicationCore(applicationOptions(), () => false);
  // Stubs for what the flow looks up before it decides. `neverBound` answering false marks the
  // workspace as one that already belonged to somebody.
  Object.assign(core.made, {
    engine: {} as WorkerEngine,
    installation: { neverBound: () => false } as InstallationVault,
  });
  const { inspect, choose } = createFirstRestoreFlow(core);
  const code = 'LOCAL_RESTORE_TARGET_NOT_EMPTY';
  // Inspecting reports the reason, and choosing anyway must end in a failed result with the same
  // code.
  expect(await inspect('/archive')).toMatchObject({ restorable: false, code });
  await choose('/archive');
  expect(core.store.current()).toMatchObject({ result: { kind: 'restore', ok: false, code } });
});
