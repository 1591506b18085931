import { once } from 'node:events';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { BackendAccounts } from '../../../../src/main/local/access/access-ports.ts';
import { createWorkspaceAccess } from '../../../../src/main/local/access/workspace-access.ts';
import { accountStandIn } from '../../../../src/main/local/account/account-stand-in.ts';
import type {
  AccountAsk,
  AccountOp,
  AccountReply,
} from '../../../../src/main/local/programs/account-messages.ts';
import { sessionCookies } from '../../../../src/main/local/session/session-cookies.ts';
import { localPinStore } from '../../../../src/main/local/vault/unlock/pin-store.ts';
import { refused } from '../../../../src/shared/coded-error.ts';
import { runningBackend } from '../../../programs/backend/running-backend.ts';
import { memorySession } from '../../../support/memory-session.ts';
import { computer } from '../vault/computer.ts';

const PIN = '481516';

async function freeOrigin() {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const address = server.address();
  server.close();
  await once(server, 'close');
  return `http://127.0.0.1:${typeof address === 'object' ? address?.port : 0}`;
}

/** The account channel without its process: the same questions, put to the true program. */
function channelTo(backend: Awaited<ReturnType<typeof runningBackend>>): BackendAccounts {
  async function ask<Op extends AccountOp>(op: Op, members: AccountAsk[Op]) {
    const { ok, code, ...value } = await backend.ask(op, members);
    if (ok !== true) return refused(String(code));
    return { ok, value: value as unknown as AccountReply[Op] } as const;
  }
  return {
    isReady: () => true,
    onReady: () => () => {},
    status: () => ask('status', {}),
    challenge: () => ask('challenge', {}),
    signIn: input => ask('sign-in', input),
    confirm: (pendingId, language) => ask('confirm', { pendingId, language }),
    cancel: pendingId => ask('cancel', { pendingId }),
    unlock: method => ask('unlock', { method }),
    lock: reason => ask('lock', { reason }),
  };
}

/** One computer whose true vault, PIN store, backend and cookies outlive a run of the program. */
async function installed() {
  const home = await computer();
  const backend = await runningBackend();
  onTestFinished(backend.close);
  const issuer = await freeOrigin();

  async function run() {
    const vault = await home.open();
    const { session, jar } = memorySession();
    const account = accountStandIn({ serviceOrigin: issuer });
    await account.start();
    const access = createWorkspaceAccess({
      channel: channelTo(backend),
      account,
      pins: localPinStore({
        directory: join(home.directory, 'unlock'),
        keyStore: home.keyStore,
        installationId: vault.installationId,
        derive: async (secret, salt) => Buffer.concat([secret, salt, Buffer.alloc(32)], 32),
      }),
      cookies: sessionCookies(session),
      front: { setLocked: () => {} },
      recovery: vault,
      issuer,
      loopbackHttp: true,
    });
    const token = () => jar.get('auth_token')?.value ?? 'none';
    return {
      access,
      vault,
      token,
      /** What a page with this session gets from the backend. */
      async page(held = token()) {
        const headers = { 'x-kelvora-local-hop': backend.hop, cookie: `auth_token=${held}` };
        return (await fetch(`http://${backend.address}/ws/session`, { headers })).status;
      },
      async end() {
        await access.stop();
        await account.stop();
        vault.dispose();
      },
    };
  }
  return { run };
}

test('from the first run to a forgotten PIN, nothing is served but to an open workspace', async () => {
  const home = await installed();
  const first = await home.run();
  const recoveryKey = first.vault.takeNewRecoveryKey()?.recoveryKey ?? '';
  expect(await first.access.start()).toMatchObject({ ok: true, snapshot: { state: 'first-run' } });
  expect(await first.access.firstRun()).toMatchObject({ ok: true });
  expect(await first.access.confirmAccount()).toMatchObject({ ok: true });
  expect(await first.page()).toBe(401);
  expect(await first.access.setPin(PIN)).toMatchObject({ ok: true });
  expect(await first.page()).toBe(200);

  const oldSession = first.token();
  expect(await first.access.lock('os-lock')).toMatchObject({ snapshot: { state: 'locked' } });
  expect([await first.page(), await first.page(oldSession)]).toEqual([401, 401]);
  await first.end();

  const second = await home.run();
  expect(await second.access.start()).toMatchObject({ ok: true, snapshot: { state: 'locked' } });
  for (let attempt = 1; attempt <= 5; attempt += 1) await second.access.unlock('000001');
  expect(await second.access.unlock(PIN)).toMatchObject({ code: 'LOCAL_PIN_WAIT' });
  expect(await second.access.unlockWithRecoveryKey(recoveryKey)).toMatchObject({ ok: true });
  expect(await second.page()).toBe(401);
  expect(await second.access.setPin('902174')).toMatchObject({ ok: true });
  expect(await second.page()).toBe(200);
  expect(await second.access.signInAgain('902174')).toMatchObject({ ok: true });
  await second.end();
});
