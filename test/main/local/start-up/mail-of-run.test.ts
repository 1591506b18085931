/*
 * Checks that a development run takes the mail provider's address from the environment, while
 * another run keeps Google's public one.
 */
import { expect, test } from 'vitest';
import { mailOfRun } from '../../../../src/main/local/start-up/mail-of-run.ts';

const PLAYED = 'http://127.0.0.1:4000';
const environment = {
  KELVORA_MAIL_PROVIDERS: JSON.stringify({
    googleAccountsOrigin: PLAYED,
    googleDesktopClientSecret: 'a-played-value',
  }),
  KELVORA_REGISTER_AS: 'windows',
};

test.each([
  [true, PLAYED, { offered: true }],
  [false, 'https://accounts.google.com', { offered: false, reason: 'not-on-this-platform' }],
])('a run in development (%s) connects mailboxes at %s', (development, origin, offer) => {
  const config = { development, account: { serviceOrigin: 'https://account.test' } };
  // Environment and platform are the same in both rows; without the development flag, "linux"
  // leaves Google not offered, with the reason named.
  const { mailSettings, offers } = mailOfRun(config, environment, 'linux');
  expect(new URL(mailSettings.google.authorizeUrl).origin).toBe(origin);
  expect(offers.mail.google).toEqual(offer);
});
