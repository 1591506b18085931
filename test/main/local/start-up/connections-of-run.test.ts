/*
 * Checks that a development run takes its Google address and its offers from the environment,
 * while another run keeps the public address, for mailboxes and drives alike.
 */
import { expect, test } from 'vitest';
import { connectionsOfRun } from '../../../../src/main/local/start-up/connections-of-run.ts';

const PLAYED = 'http://127.0.0.1:4000';
const played = { googleAccountsOrigin: PLAYED };
const environment = {
  KELVORA_PROVIDERS: JSON.stringify({
    mail: { ...played, googleDesktopClientSecret: 'a-played-value' },
    files: { ...played, googleDriveDesktopClientSecret: 'a-played-value' },
  }),
  KELVORA_REGISTER_AS: 'windows',
};

test.each([
  [true, PLAYED, { offered: true }],
  [false, 'https://accounts.google.com', { offered: false, reason: 'not-on-this-platform' }],
])(
  'a run in development (%s) connects mailboxes and drives at %s',
  (development, origin, offer) => {
    const config = { development, account: { serviceOrigin: 'https://account.test' } };
    // Both rows pass the same environment and "linux", so the different offers come from the
    // development flag alone: Google is offered in the first and refused for the platform in the
    // second.
    const run = connectionsOfRun(config, environment, 'linux');
    for (const { google } of [run.mailSettings, run.filesSettings])
      expect(new URL(google.authorizeUrl).origin).toBe(origin);
    for (const { google } of [run.offers.mail, run.offers.files]) expect(google).toEqual(offer);
  },
);
