/*
 * Plays the life of one computer through the workspace access, with a running backend, an account
 * service and a vault behind it, and checks by page requests when a session is served. `installed`
 * holds what lasts from run to run, and its `run` builds a new access object over that. A test
 * ends one run before it begins the next, and starts each access object before it asks anything
 * else of it. The status from `page` is the evidence: 200 for an open workspace, 401 for one that
 * is locked or has no PIN yet.
 */
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createWorkspaceAccess } from '../../../../src/main/local/access/workspace-access.ts';
import { LocalAccountChannel } from '../../../../src/main/local/programs/account-channel.ts';
import { LOCAL_BACKEND_CHILD } from '../../../../src/main/local/programs/child-definitions.ts';
import { sessionCookies } from '../../../../src/main/local/session/session-cookies.ts';
import { localPinStore } from '../../../../src/main/local/vault/unlock/pin-store.ts';
import { MESSAGE } from '../../../../src/shared/contracts/child-protocol.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import type { Fields } from '../../../../src/shared/strict-read.ts';
import { runningBackend } from '../../../programs/backend/running-backend.ts';
import { accountComputer } from '../../../support/account-client.ts';
import { accountServiceForTest } from '../../../support/account-service.ts';
import { memorySession } from '../../../support/memory-session.ts';
import { computer } from '../vault/computer.ts';
import { IN_USE } from './rig.ts';

const PIN = '481516';

/** The account channel to the true program, which runs here in place of a process of its own. */
function channelTo(backend: Awaited<ReturnType<typeof runningBackend>>) {
  const messages = listenerList<[unknown]>();
  const channel = new LocalAccountChannel();
  const launcher = channel.wrap({
    kind: 'here',
    launch: () => ({
      pid: undefined,
      send(message) {
        // `send` reports success at once. The backend's answer reaches the channel later, as a
        // message of its own, when the promise settles.
        void backend.tell(message as Fields).then(messages.tell);
        return true;
      },
      onMessage: messages.add,
      // No exit is ever reported and `kill` does nothing, so the backend's life does not depend on
      // the channel. It ends with the test, through the `close` registered in `workspace`.
      onExit: () => {},
      onOutput: () => {},
      kill: () => {},
    }),
  });
  launcher.launch({ name: LOCAL_BACKEND_CHILD, entry: '', args: [], env: {} });
  // No process is there to say that it is ready, so this is told by hand. It must follow the
  // launch, because listeners can only be added through the object that `launch` returns.
  messages.tell({ type: MESSAGE.ready });
  return channel;
}

/** One computer whose true vault, PIN store, backend and cookies outlive a run of the program. */
async function installed() {
  const home = await computer();
  const workspace = async () => {
    const made = await runningBackend();
    // Closing waits for the end of the test and not of a run, so a second run finds the same
    // backend, with the workspace that the first one made.
    onTestFinished(made.close);
    return made;
  };
  const own = await workspace();
  const service = await accountServiceForTest();
  const person = await accountComputer(service);

  // Without an argument a run meets the backend of the earlier runs. Another backend plays a
  // computer whose workspace is gone while its vault and PIN are still there.
  async function run(backend = own) {
    const vault = await home.open();
    const { session, jar } = memorySession();
    const account = person.run();
    await account.start();
    const access = createWorkspaceAccess({
      channel: channelTo(backend),
      account,
      pins: localPinStore({
        directory: join(home.directory, 'unlock'),
        keyStore: home.keyStore,
        installationId: vault.installationId,
        // Joins secret and salt, fills up with zero bytes and cuts at 32, so no costly hashing is
        // done. A 6-byte secret and a 16-byte salt would leave 10 zero bytes at the end. The same
        // input gives the same key in a later run.
        derive: async (secret, salt) => Buffer.concat([secret, salt, Buffer.alloc(32)], 32),
      }),
      cookies: sessionCookies(session),
      front: { setLocked: () => {} },
      recovery: vault,
      issuer: service.service.origin,
      loopbackHttp: true,
      signals: IN_USE,
    });
    const token = () => jar.get('auth_token')?.value ?? 'none';
    return {
      access,
      account,
      vault,
      token,
      /** What a page with this session gets from the backend. */
      async page(held = token()) {
        const headers = { 'x-kelvora-local-hop': backend.hop, cookie: `auth_token=${held}` };
        return (await fetch(`http://${backend.address}/ws/session`, { headers })).status;
      },
      async end() {
        // The access object goes first, because it was built on the account and the vault.
        await access.stop();
        await account.stop();
        vault.dispose();
      },
    };
  }
  return { run, workspace };
}

/**
 * Leaves the workspace made and the account confirmed but no PIN set, a state in which pages are
 * still refused.
 */
async function firstRun({
  access,
}: Awaited<ReturnType<Awaited<ReturnType<typeof installed>>['run']>>) {
  expect(await access.start()).toMatchObject({ ok: true, snapshot: { state: 'first-run' } });
  expect(await access.firstRun()).toMatchObject({ ok: true });
  expect(await access.confirmAccount()).toMatchObject({ ok: true });
}

test('from the first run to a forgotten PIN, nothing is served but to an open workspace', async () => {
  const home = await installed();
  const first = await home.run();
  // Kept from the first run, because the second one needs it when the PIN is no longer accepted.
  const recoveryKey = first.vault.takeNewRecoveryKey()?.recoveryKey ?? '';
  await firstRun(first);
  expect(await first.page()).toBe(401);
  expect(await first.access.setPin(PIN)).toMatchObject({ ok: true });
  expect(await first.page()).toBe(200);

  // Read before the lock, so the requests below cover both the cookie that is left and the old
  // token. Both must fail: the lock has to end the session at the backend, not just drop the
  // cookie.
  const oldSession = first.token();
  expect(await first.access.lock('os-lock')).toMatchObject({ snapshot: { state: 'locked' } });
  expect([await first.page(), await first.page(oldSession)]).toEqual([401, 401]);
  await first.end();

  const second = await home.run();
  expect(await second.access.start()).toMatchObject({ ok: true, snapshot: { state: 'locked' } });
  // Five wrong tries use up the patience, so the sixth is told to wait although its PIN is right.
  for (let attempt = 1; attempt <= 5; attempt += 1) await second.access.unlock('000001');
  expect(await second.access.unlock(PIN)).toMatchObject({ code: 'LOCAL_PIN_WAIT' });
  expect(await second.access.unlockWithRecoveryKey(recoveryKey)).toMatchObject({ ok: true });
  // The recovery key alone opens no page. A new PIN has to be set first.
  expect(await second.page()).toBe(401);
  expect(await second.access.setPin('902174')).toMatchObject({ ok: true });
  expect(await second.page()).toBe(200);
  await second.account.signOut();
  expect(await second.access.signInAgain('902174')).toMatchObject({ ok: true });
  await second.end();
});

test('whoever puts the workspace aside begins no other one, whose PIN would open it', async () => {
  const home = await installed();
  const first = await home.run();
  await firstRun(first);
  expect(await first.access.setPin(PIN)).toMatchObject({ ok: true });
  await first.end();

  // The new backend has no workspace, but the PIN of the first run is still stored, so the state
  // is locked and not first-run.
  const emptied = await home.run(await home.workspace());
  expect(await emptied.access.start()).toMatchObject({ ok: true, snapshot: { state: 'locked' } });
  expect(await emptied.access.firstRun()).toMatchObject({ code: 'LOCAL_ACCESS_NOT_NOW' });
  // The owner, whose workspace was lost, may begin anew.
  expect(await emptied.access.unlock(PIN)).toMatchObject({ snapshot: { state: 'first-run' } });
  // A lock takes the first run away again, so the PIN must be given once more before a workspace
  // can be made.
  expect(await emptied.access.lock('os-lock')).toMatchObject({ snapshot: { state: 'locked' } });
  await emptied.access.unlock(PIN);
  expect(await emptied.access.firstRun()).toMatchObject({ ok: true });
  await emptied.end();
});
