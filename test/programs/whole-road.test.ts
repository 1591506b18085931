/*
 * Takes the real programs along the whole way: start, sign-in, storing, sudden death, lock and
 * stop. The helper workspace puts the front, the account channel and the supervisor together and
 * returns the few actions a page or a person could take. The test signs in through the channel,
 * stores a note and a file through the front, and reads both again after killing each program. At
 * the end it searches everything left on disk for the stored words.
 */
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdir, readdir, readFile } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { request } from 'node:https';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { WebSocket } from 'ws';
import { publishedKeys } from '../../src/main/local/account/service/published-keys.ts';
import { createLocalFront } from '../../src/main/local/front/local-front.ts';
import { LOCAL_DEFAULT_ROUTES } from '../../src/main/local/front/prepare-local-shell.ts';
import { LocalAccountChannel } from '../../src/main/local/programs/account-channel.ts';
import {
  localChildDefinitions,
  localPageServerDefinition,
} from '../../src/main/local/programs/child-definitions.ts';
import { childProcessLauncher } from '../../src/main/local/programs/child-process-launcher.ts';
import { LocalSupervisor } from '../../src/main/local/programs/supervisor/local-supervisor.ts';
import { LOCAL_HOST, LOCAL_ORIGIN } from '../../src/shared/contracts/local-constants.ts';
import { MATERIAL, SECRET } from '../main/local/front/front-rig.ts';
import { accountComputer } from '../support/account-client.ts';
import { accountServiceForTest } from '../support/account-service.ts';
import { SHIPPED_LAYOUT } from '../support/shipped.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';
import { transportTo } from '../support/transport-to.ts';

const installationKey = new Uint8Array(32).fill(7);

/** The three true programs as processes of their own, with a person bound and signed in. */
async function workspace(issuer: string) {
  const home = await temporaryFolder();
  const folder = async (name: string) => {
    await mkdir(join(home, name));
    return join(home, name);
  };
  // Its only tie to the programs is that it wraps their launcher below.
  const channel = new LocalAccountChannel({ publishedKeys: publishedKeys(transportTo([issuer])) });
  const front = createLocalFront({ routes: LOCAL_DEFAULT_ROUTES });
  onTestFinished(() => front.close());
  await front.listen();
  const surroundings = { parentEnvironment: process.env, platform: process.platform };
  const output: string[] = [];
  const locale = { language: 'en', timezone: 'UTC', currency: 'USD', country: 'US' };
  const paths = {
    ...SHIPPED_LAYOUT,
    engineRoot: await folder('engine'),
    fileStorageRoot: await folder('files'),
    backendWorkingDirectory: await folder('backend'),
    workingCopyRoot: await folder('copies'),
  };
  const children = [
    ...localChildDefinitions({
      ...surroundings,
      installationKey,
      paths,
      locale: { ...locale, displayName: 'Kelvora' },
    }),
    localPageServerDefinition({ ...surroundings, paths: SHIPPED_LAYOUT }),
  ];
  // Waits of 10 ms keep the restarts short, and nine launches a minute leave room for one kill of
  // each program.
  const restart = { maxLaunches: 9, windowMs: 60_000, initialBackoffMs: 10, maxBackoffMs: 10 };
  const supervisor = new LocalSupervisor({
    children: children.map(child => ({ ...child, restart })),
    launcher: channel.wrap(childProcessLauncher()),
    front: {
      setUpstream: front.setUpstream,
      open: () => front.open(MATERIAL),
    },
    hasSingleInstanceLock: () => true,
    onOutputLine: (name, line) => output.push(`${name}: ${line}`),
  });
  onTestFinished(() => supervisor.stop());
  // Compared together with the output, so that a failed start shows what the programs printed.
  // Exactly one line is expected; a further one from any program fails here.
  expect([await supervisor.start(), output]).toEqual([
    'running',
    [expect.stringContaining('LOCAL_MAIL_SYNC')],
  ]);

  let cookie = '';
  /** Connected as the workspace's own page. */
  const asPage = () => ({
    host: '127.0.0.1',
    port: front.port,
    servername: LOCAL_HOST,
    ca: MATERIAL.certificatePem,
    headers: { host: LOCAL_HOST, 'x-kelvora-local-secret': SECRET, cookie },
  });
  return {
    home,
    supervisor,
    channel,
    opened(token: string) {
      cookie = `auth_token=${token}`;
      front.setLocked(false);
    },
    async ask(method: string, path: string, body = '') {
      const asked = request({ ...asPage(), method, path }).end(body);
      // The listener is added in the same turn as the request, before a response can arrive.
      const [response] = (await once(asked, 'response')) as [IncomingMessage];
      return { status: response.statusCode, text: await text(response) };
    },
    /** What a page that just opened is told. */
    async hear() {
      const address = `wss://127.0.0.1:${front.port}/ws/notes`;
      const page = new WebSocket(address, { ...asPage(), origin: LOCAL_ORIGIN });
      const [told] = await once(page, 'message');
      page.terminate();
      return JSON.parse(String(told));
    },
    async kill(name: string) {
      // Looked up by name each time, because a restart changes the pid. Just after the kill the
      // supervisor may still report the old process as running, so the phase alone would end the
      // wait too early.
      const running = () => supervisor.state().children.find(child => child.name === name)?.pid;
      const pid = running();
      if (pid) process.kill(pid, 'SIGKILL');
      await expect
        .poll(() => supervisor.state().phase === 'running' && running() !== pid)
        .toBe(true);
    },
  };
}

test('a workspace is bound, kept through the death of each program, and locked', async () => {
  const rig = await accountServiceForTest();
  const { origin: issuer } = rig.service;
  const { home, supervisor, channel, opened, ask, hear, kill } = await workspace(issuer);
  const account = (await accountComputer(rig)).run();
  await account.start();
  onTestFinished(account.stop);
  await account.signIn();

  // The order is fixed: three values of the challenge go into the statement, the statement into
  // signIn, its pendingId into confirm, and only that gives the session token. Each failure is
  // thrown with its code, which also narrows the type for the next step.
  const challenge = await channel.challenge();
  if (!challenge.ok) throw new Error(challenge.code);
  const { audience, windowJkt, requestId } = challenge.value;
  const stated = await account.requestStatement(audience, windowJkt, requestId);
  if (!stated.ok) throw new Error(stated.code);
  const { statement } = stated;
  const pending = await channel.signIn({
    statement,
    issuer,
    loopbackHttp: true,
    purpose: 'sign-in',
  });
  if (!pending.ok || pending.value.outcome !== 'pending') throw new Error('not pending');
  const created = await channel.confirm(pending.value.pendingId, 'he');
  if (!created.ok) throw new Error(created.code);
  opened(created.value.session.token);

  // Both contents hold the words "very private", which the search at the end looks for.
  const [note, file] = [randomUUID(), randomUUID()];
  await ask('PUT', `/ws/notes/${note}`, JSON.stringify({ text: 'a very private note' }));
  await ask('PUT', `/ws/files/${file}`, 'a very private file');
  // Everything is read again after each kill, so a program that was restarted earlier is tested
  // again beside the next one.
  for (const name of ['engine', 'backend', 'pages']) {
    await kill(name);
    expect((await ask('GET', '/desktop')).status).toBe(200);
    expect((await ask('GET', `/ws/files/${file}`)).text).toBe('a very private file');
    expect(await hear()).toEqual([]);
    expect(JSON.parse((await ask('GET', '/ws/notes')).text)).toMatchObject({
      notes: [{ id: note, text: 'a very private note' }],
    });
  }

  // The one session made above is revoked. The next request still sends its cookie and gets 401.
  expect(await channel.lock('idle')).toEqual({ ok: true, value: { revoked: 1 } });
  expect((await ask('GET', '/ws/session')).status).toBe(401);
  // Stopped before the folder is listed, so the programs no longer change files while they are
  // read.
  await supervisor.stop();
  const entries = await readdir(home, { recursive: true, withFileTypes: true });
  const files = entries.filter(entry => entry.isFile());
  // Without files the loop below would pass with nothing looked at.
  expect(files.length).toBeGreaterThan(1);
  for (const { parentPath, name } of files) {
    expect((await readFile(join(parentPath, name))).includes('very private')).toBe(false);
  }
});
