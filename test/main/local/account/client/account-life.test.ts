/*
 * Follows an account through several runs of the client on one computer, with a test service
 * behind it. Runs of the same home share its disk, so each begins with what the one before left
 * there, whether that was stopped or killed. The kill test wraps the ports so that a run seems to
 * die at a chosen use, and moves that point on until the action finishes first.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { LocalVimraAccountClient } from '../../../../../src/main/local/account/account-client.ts';
import type { AccountClientPorts } from '../../../../../src/main/local/account/client/client-core.ts';
import { accountComputer } from '../../../../support/account-client.ts';
import { ADA, accountServiceForTest, GRACE } from '../../../../support/account-service.ts';
import { said } from './client-rig.ts';

test('whoever signs out without a network is signed out, also for the next run', async () => {
  const rig = await accountServiceForTest();
  const home = await accountComputer(rig);
  const first = home.run();
  await first.signIn();
  const deviceId = first.current()?.deviceId;
  home.online = false;
  await first.signOut();
  await first.stop();

  const second = home.run();
  expect(await second.start()).toEqual({ signIn: null, code: null });
  home.online = true;
  home.person = GRACE;
  // Without a network the service never heard of the sign-out, so this computer's key still
  // belongs to the first account and another person is refused.
  expect(said(await second.signIn({ way: 'google' }))).toBe('device-key-in-use');
  home.person = ADA;
  // The first person gets the same deviceId back, so the computer does not count twice.
  expect(await second.signIn()).toMatchObject({ ok: true, signIn: { deviceId } });
  await second.stop();
});

test('an account that waits to be deleted says so at each sign-in, until it is kept', async () => {
  const home = await accountComputer(await accountServiceForTest());
  const client = home.run();
  await client.signIn();
  const asked = await client.endAccount('delete-my-account');
  // Anything but a waiting deletion makes this false, and the comparisons below would then fail.
  const dueAt = asked.ok && asked.value.state === 'waiting' && asked.value.dueAt;
  expect(await client.reauthenticate()).toMatchObject({ ok: true, deletionDueAt: dueAt });
  expect(client.chainStart()).toMatchObject({ value: { deletionDueAt: dueAt } });
  expect(said(await client.keepAccount())).toBe('ok');
  expect(await client.readAccount()).toMatchObject({ value: { deletion: null } });
  await client.stop();
});

/** A process that dies at its n-th use of the disk or the service: just before it, or just after. */
function dyingAt(n: number, after: boolean) {
  // One count for all three ports, so n means the n-th use in the order in which the client makes
  // them.
  let uses = 0;
  let die = () => {};
  const dead = new Promise<'dead'>(resolve => (die = () => resolve('dead')));

  function mortal<Port extends object>(port: Port): Port {
    // Members are called without their object, so a port must not rely on this.
    const members = Object.entries(port).map(([name, member]) => {
      if (typeof member !== 'function' || NO_USE.includes(name)) return [name, member];
      const use = (...given: unknown[]) => {
        uses += 1;
        if (uses < n) return member(...given);
        // The real call finishes first and only then is the process dead: its effect stays, but
        // the client never learns of it.
        if (uses === n && after) void Promise.resolve(member(...given)).then(die);
        else die();
        // Never settles, so the client's code that waits for this use goes no further, as if the
        // process were gone.
        return new Promise<never>(() => {});
      };
      return [name, use];
    });
    return Object.fromEntries(members);
  }
  return {
    dead,
    ports: (ports: AccountClientPorts): AccountClientPorts => ({
      ...ports,
      service: mortal(ports.service),
      deviceKeys: mortal(ports.deviceKeys),
      records: mortal(ports.records),
    }),
  };
}

/**
 * Members with these names stay unwrapped and are not counted as a use.
 */
const NO_USE = ['edgeHoldSeconds', 'serviceTimeMs'];

test.each<[string, (client: LocalVimraAccountClient) => Promise<unknown>]>([
  ['sign-in', client => client.signIn()],
  // The stop waits until the service was told.
  [
    'sign-out',
    client =>
      client
        .start()
        .then(() => client.signOut())
        .then(client.stop),
  ],
  ['new sign-in', client => client.start().then(() => client.reauthenticate())],
  ['renewal', client => client.start().then(client.listDevices)],
])('a kill at any moment of a %s leaves a computer that can sign in', async (name, act) => {
  const rig = await accountServiceForTest();
  let survived = false;
  // An action with five uses is killed at n from 1 to 5. At n = 6 it finishes first and the loop
  // ends.
  for (let n = 1; !survived; n++) {
    for (const after of [false, true]) {
      const home = await accountComputer(rig);
      // A first sign-in has to begin on an empty computer. The other actions need a sign-in that
      // an earlier run stored.
      if (name !== 'sign-in') {
        const before = home.run();
        await before.signIn();
        await before.stop();
      }
      const { dead, ports } = dyingAt(n, after);
      survived = (await Promise.race([dead, act(home.run(ports))])) !== 'dead';

      // Runs with the plain ports on the same disk, so it finds just what the dead run left.
      const next = home.run();
      await next.start();
      const found = said(await next.readAccount());
      if (found !== 'ok') {
        // Only a renewal can always be taken up again.
        expect(name).not.toBe('renewal');
        // Carries n along so that a failure names the use at which the run died.
        expect([n, said(await next.signIn())]).toEqual([n, 'ok']);
      }
      // The account may have only so many computers.
      await next.removeDevice(next.current()?.deviceId ?? '');
      await next.stop();
    }
  }
});

test('neither the log nor a file says who signed in, or with what', async () => {
  const home = await accountComputer(await accountServiceForTest());
  const client = home.run();
  await client.signIn();
  await client.whoSignedIn();
  await client.signOut();
  await client.signIn();
  await client.stop();
  // Chance may have written anything to the room that is held there.
  const files = (await readdir(home.directory)).filter(name => name !== '.spare');
  expect(files.sort()).toEqual(['account.sealed', 'device-key.sealed', 'sign-in-way.sealed']);
  const written = files.map(file => readFile(join(home.directory, file), 'utf8'));
  const all = [...home.log, ...(await Promise.all(written))].join('\n');
  expect(all).not.toMatch(/@|example|ses_|ren_/);
  // Allows only small letters, digits, spaces and hyphens, so an address or an identifier with an
  // underscore in a log line fails.
  for (const line of home.log) expect(line).toMatch(/^[a-z0-9 -]+$/);
});
