/*
 * Checks the account client together with the account service from the test support, where a
 * person meets trouble: a suspended account, too many computers, a lost answer, a removed
 * computer, a quit or a sign-out. A test builds a rig, puts a person at a computer and starts its
 * program with `run()`. Running the same computer again stands for a restart, which goes on from
 * what the last run stored. `rig.service.command` changes how the service behaves, so it has to
 * come before the client call it is meant for.
 */
import { expect, test } from 'vitest';
import { accountComputer } from '../../../../support/account-client.ts';
import { ADA, accountServiceForTest, GRACE } from '../../../../support/account-service.ts';
import { said } from './client-rig.ts';

type Rig = Awaited<ReturnType<typeof accountServiceForTest>>;

/** A computer on which somebody has signed in, with what its listeners hear from then on. */
async function signedIn(rig: Rig, person = ADA, way: 'email' | 'google' | 'microsoft' = 'email') {
  const computer = await accountComputer(rig, person);
  const client = computer.run();
  expect(said(await client.signIn({ way }))).toBe('ok');
  const heard: string[] = [];
  // Added after the sign-in, so `heard` lacks the sign-in's own reason and tests can compare the
  // whole list.
  client.onChange((_, reason) => heard.push(reason));
  return { computer, client, heard };
}

test('a suspended account says so everywhere, and can still be ended', async () => {
  // With zero waiting days the deletion below is answered with `deleted` at once, and the same
  // person can then sign in anew.
  const rig = await accountServiceForTest({ rules: { deletionWaitDays: 0 } });
  const { client, heard } = await signedIn(rig);
  rig.service.command({ do: 'suspend', account: ADA.email });
  expect(said(await client.readAccount())).toBe('account-suspended');
  expect(heard).toEqual(['account-suspended']);
  expect(said(await client.signIn())).toBe('account-suspended');
  expect(await client.endAccountByDevice('delete-my-account')).toMatchObject({
    value: { state: 'deleted' },
  });
  // The same person begins anew.
  expect(said(await client.signIn())).toBe('ok');
});

test.each(['google', 'microsoft'] as const)(
  'at the limit of computers, a %s account gives one up for the new one',
  async way => {
    const rig = await accountServiceForTest();
    // The person's way and the client's way differ in name for Microsoft: `microsoft` here goes
    // with `microsoft-personal` there.
    const person = { ...GRACE, way: way === 'google' ? way : 'microsoft-personal' } as const;
    await signedIn(rig, person, way);
    rig.service.command({ do: 'fill', account: GRACE.email });
    const computer = await accountComputer(rig, person);
    const next = computer.run();
    expect(await next.signIn({ way })).toMatchObject({
      code: 'device-limit-reached',
      held: { next: 'way-back', way },
    });
    const listed = await next.listWayBackDevices();
    // Should the list be refused, the empty array makes the next expectation fail.
    const devices = listed.ok ? listed.value : [];
    expect(devices.map(({ removable }) => removable)).toEqual([false, true, true, true, true]);
    // Relies on the order just checked: the first computer cannot be removed, the second can.
    const [recent, old] = devices;
    // The refused choice does not use up the held sign-in, so the next line succeeds without
    // another visit to the browser.
    expect(said(await next.takeWayBack(recent?.deviceId ?? ''))).toBe('invalid-request');
    expect(said(await next.takeWayBack(old?.deviceId ?? ''))).toBe('ok');
    expect(said(await next.signedInAs())).toBe('ok');
    await next.stop();
    expect(await computer.run().start()).toMatchObject({ signIn: {}, code: null });
  },
);

test('an answer that was lost with a spent handle costs nobody the sign-in', async () => {
  const rig = await accountServiceForTest();
  const { client, computer } = await signedIn(rig);
  await client.stop();
  // Given between the two runs, so the first run's own requests are not touched and the next run's
  // renewal loses its answer.
  rig.service.command({ do: 'lose-answer', route: 'renewSession' });
  const next = computer.run();
  await next.start();
  expect(said(await next.readAccount())).toBe('ok');
  // The event, its cause and the count: a single repeat was enough.
  expect(computer.log).toContain('renewal-repeated connection-lost 1');
});

test.each(['startSession', 'readAccount'] as const)(
  'in the first run, another account can sign in at the second attempt if the answer to %s was lost',
  async route => {
    const rig = await accountServiceForTest();
    const computer = await accountComputer(rig);
    const client = computer.run(ports => ({ ...ports, isFirstRun: () => true }));
    rig.service.command({ do: 'lose-answer', route });
    expect(said(await client.signIn())).toBe('service-unreachable');
    // Another person sits down at the same computer, while the client keeps running with what the
    // lost sign-in left behind. That costs the first attempt, and the second one succeeds.
    computer.person = GRACE;
    expect(said(await client.signIn({ way: 'google' }))).toBe('sign-in-failed');
    expect(said(await client.signIn({ way: 'google' }))).toBe('ok');
  },
);

/**
 * Leaves a running client that already knows its computer was removed: the read after the command
 * is what tells it.
 */
async function removedComputer() {
  const rig = await accountServiceForTest();
  const { computer, client } = await signedIn(rig);
  rig.service.command({ do: 'remove-computers', account: ADA.email });
  expect(said(await client.readAccount())).toBe('device-removed');
  // Orders the loss anew at each call, so a test can lose several sign-ins in a row.
  const loseSignIn = async (way: 'email' | 'google') => {
    rig.service.command({ do: 'lose-answer', route: 'startSession' });
    expect(said(await client.signIn({ way }))).toBe('service-unreachable');
  };
  return { computer, client, loseSignIn };
}

test('a removed computer can sign in to its account after a sign-in with another one got no answer', async () => {
  const { computer, client, loseSignIn } = await removedComputer();
  computer.person = GRACE;
  await loseSignIn('google');
  computer.person = ADA;
  expect(said(await client.signIn())).toBe('sign-in-failed');
  expect(said(await client.signIn())).toBe('ok');
});

test('a removed computer can sign in after a restart, even if the answer to another account was lost', async () => {
  const { computer, client, loseSignIn } = await removedComputer();
  computer.person = GRACE;
  await loseSignIn('google');
  await client.stop();
  computer.person = ADA;
  // Without the restart, as in the test before, this first attempt would answer `sign-in-failed`.
  expect(said(await computer.run().signIn())).toBe('ok');
});

test('a removed computer is added to its account only once if answers to its sign-ins are lost', async () => {
  const { client, loseSignIn } = await removedComputer();
  await loseSignIn('email');
  await loseSignIn('email');
  expect(said(await client.signIn())).toBe('ok');
  // `toMatchObject` compares the length of arrays too, so a computer added twice would fail here.
  expect(await client.listDevices()).toMatchObject({ value: [{ current: true }] });
});

test('a sign-in that is saved while the program quits is still valid at the next start', async () => {
  const rig = await accountServiceForTest();
  const computer = await accountComputer(rig);
  let stopped: Promise<void> | undefined;
  const client = computer.run(({ service, ...ports }) => {
    const readAccount: typeof service.readAccount = (...session) => {
      // Quits in the middle of the sign-in, and once only, however often the account is read.
      // `client` is already set by then, because the wrapper runs after `run` has returned.
      stopped ??= client.stop();
      return service.readAccount(...session);
    };
    return { ...ports, service: { ...service, readAccount } };
  });
  await client.signIn();
  // The next run must not start before the old one has finished stopping, or the two would share
  // the disk.
  await stopped;
  expect(await computer.run().start()).toMatchObject({ signIn: {}, code: null });
});

test('whoever signs out does not wait for a silent service', async () => {
  const rig = await accountServiceForTest();
  const { client, computer, heard } = await signedIn(rig);
  rig.service.command({ do: 'stay-silent', route: 'endSession' });
  // Would hang here if signing out waited for the answer.
  await client.signOut();
  expect(client.current()).toBeNull();
  expect(heard).toEqual(['signed-out']);
  // The request is still under way.
  expect(computer.log.at(-1)).toBe('sign-in-completed');
});

test('whoever signs out as of a new computer leaves it to another account', async () => {
  const rig = await accountServiceForTest();
  const { client, computer } = await signedIn(rig);
  const signInAs = async (person: typeof ADA) => {
    computer.person = person;
    return said(await client.signIn({ way: person === ADA ? 'email' : 'google' }));
  };
  await client.signOut();
  // A plain sign-out leaves the computer bound to Ada's account, so Grace is refused and Ada is
  // not. After `asNewComputer` Grace gets in.
  expect(await signInAs(GRACE)).toBe('device-key-in-use');
  expect(await signInAs(ADA)).toBe('ok');
  await client.signOut({ asNewComputer: true });
  expect(await signInAs(GRACE)).toBe('ok');
});
