import { expect, test } from 'vitest';
import { accountComputer } from '../../../../support/account-client.ts';
import { ADA, accountServiceForTest } from '../../../../support/account-service.ts';
import { said } from './client-rig.ts';

const GRACE = {
  ...ADA,
  subject: '0d9e7c31-5b2a-4e86-b7f4-3c1a9d5e2f08',
  email: 'grace@example.org',
  way: 'google',
} as const;

test('a person signs up, comes back, and leaves', async () => {
  const rig = await accountServiceForTest();
  const home = await accountComputer(rig);
  const first = home.run();
  const signedUp = await first.signIn();
  expect(signedUp).toMatchObject({ ok: true });
  await first.stop();

  const second = home.run();
  const { signIn } = await second.start();
  expect(signedUp).toMatchObject({ signIn });
  expect(said(await second.signedInAs())).toBe('ok');
  home.online = false;
  await second.signOut();
  await second.stop();

  home.online = true;
  home.person = GRACE;
  const third = home.run();
  expect(await third.start()).toEqual({ signIn: null, code: null });
  expect(await third.signIn({ way: 'google' })).toMatchObject({ ok: true });
  expect(third.current()?.accountId).not.toBe(signIn?.accountId);
  await third.stop();
});
