/*
 * Runs the session keeper with the client and stored files against a test service that can swallow
 * its answers. Each call of `run` is one start of the program: folder, key store and client are
 * shared, so the second start's keeper learns of the sign-in from the record that the first left
 * behind. The first is stopped dead in the middle of a renewal; the second must finish it with the
 * same handle and then sign out, though answers are lost there too.
 */
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { DEFAULT_TIMING } from '../../../../src/main/local/account/account-build.ts';
import { createAccountServiceClient } from '../../../../src/main/local/account/service/account-service-client.ts';
import {
  ALWAYS_ONLINE,
  type Scheduler,
  SYSTEM_SCHEDULER,
} from '../../../../src/main/local/account/session/scheduler.ts';
import { createSessionKeeper } from '../../../../src/main/local/account/session/session-keeper.ts';
import { accountFiles } from '../../../../src/main/local/account/stored/account-files.ts';
import { osSealedDeviceKeyStore } from '../../../../src/main/local/account/stored/device-key-store.ts';
import { sealedAccountRecordStore } from '../../../../src/main/local/account/stored/sign-in-record-store.ts';
import { ADA, accountServiceForTest } from '../../../support/account-service.ts';
import { memoryKeyStore } from '../../../support/memory-key-store.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';
import { transportTo } from '../../../support/transport-to.ts';
import { accountRecord } from './account-record.ts';

/** In it no time passes any more. */
const KILLED: Scheduler = { ...SYSTEM_SCHEDULER, after: () => () => {} };

it('goes on after lost answers and a kill, until the person signs out', async () => {
  const { service, signIn } = await accountServiceForTest();
  const { origin } = service;
  const transport = transportTo([origin]);
  const client = createAccountServiceClient({ origin, transport, timeoutMs: 20_000 });
  const directory = join(await temporaryFolder(), 'account');
  const keyStore = memoryKeyStore();

  async function run(scheduler = SYSTEM_SCHEDULER) {
    const files = accountFiles({ directory, keyStore, installationId: accountRecord().deviceId });
    const { key } = await osSealedDeviceKeyStore(files, keyStore).loadOrCreate();
    const records = sealedAccountRecordStore(files);
    const keeper = createSessionKeeper({
      service: client,
      records,
      deviceKey: () => key,
      scheduler,
      network: ALWAYS_ONLINE,
      timing: DEFAULT_TIMING,
      log: () => {},
      onEnded: reason => expect.fail(reason),
    });
    const kept = await records.load();
    // Nothing is stored yet on the first start, so that keeper has no sign-in until `adoptNew`.
    if (kept.state === 'ok') keeper.resumeFrom(kept.value);
    const readAccount = async () => {
      const session = await keeper.ensureSession();
      if (!session.ok) return session.code;
      const account = await client.readAccount(key, session.token);
      return account.ok && account.value.email;
    };
    return { key, keeper, records, readAccount };
  }

  const first = await run(KILLED);
  const device = { name: 'Desk', platform: 'windows', appVersion: '1.0.0' } as const;
  const started = await client.startSession(first.key, signIn(ADA, first.key), device);
  if (!started.ok) return expect.fail();
  const { accountId, deviceId, renewalHandle, sessionToken } = started.value;
  const record = accountRecord({ accountId, deviceId, renewalHandle, issuer: origin });
  await first.keeper.adoptNew(record, started.value, Date.now());
  expect(await first.readAccount()).toBe(ADA.email);

  // Without this the token would still be good and `readAccount` would not renew.
  first.keeper.invalidate(sessionToken);
  service.command({ do: 'lose-answer', route: 'renewSession' });
  // Not awaited, because the repeat after the lost answer hangs on a timer that this scheduler
  // never fires. The poll below waits until the service has used up the fault, so the renewal has
  // really reached it.
  void first.readAccount();
  await expect.poll(service.faultsLeft).toBe(0);

  const second = await run();
  // The mark was stored before the answer was known, so the new start can tell that the old handle
  // may be spent and has to be presented again.
  expect(second.keeper.currentRecord()).toMatchObject({ presenting: true, renewalHandle });
  service.command({ do: 'lose-answer', route: 'renewSession' });
  expect(await second.readAccount()).toBe(ADA.email);
  service.command({ do: 'lose-answer', route: 'endSession' });
  expect(await second.keeper.signOut(() => {})).toBe('pending');
  // The first sign-out stayed pending because its answer was lost; asking again gets through, and
  // the record goes.
  expect(await second.keeper.signOut(() => {})).toBe('told');
  expect(await second.records.load()).toEqual({ state: 'absent' });
});
