/*
 * Checks the notices a person gets when the account lets this computer go and when the program
 * runs on without a window. The rig keeps the "already said" flag in memory and counts how often
 * the account is shown, while the played host records each notification it was asked for.
 */
import { expect, it } from 'vitest';
import { personNotices } from '../../../../src/main/local/start-up/person-notices.ts';
import { sentenceFor } from '../../../../src/shared/texts/sentence-for.ts';
import { UI } from '../../../../src/shared/texts/window-texts.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { settled } from '../../../support/manual-clock.ts';

async function rig() {
  const { desktop, host } = await testDesktop();
  const log: string[] = [];
  let isSaid = false;
  let shown = 0;
  const notices = personNotices({
    desktop,
    preferences: {
      closeNoticeSaid: () => isSaid,
      async recordCloseNoticeSaid() {
        // Set without any wait before it, so the flag already holds when the call returns its
        // promise.
        isSaid = true;
      },
    },
    language: () => 'en',
    showAccount() {
      shown += 1;
    },
    bringToFront: () => {},
    log: line => log.push(line),
  });
  const told = () => host.asked('notification.show');
  return { notices, host, log, told, accountShown: () => shown };
}

it('says why the account let this computer go, and leads to it', async () => {
  const { notices, host, told, accountShown } = await rig();
  for (const reason of ['device-removed', 'sign-in-needed', 'account-deleted'] as const) {
    notices.tellConnectionLost(reason);
  }
  expect(told().map(({ body }) => body)).toEqual([
    UI.computerRemovedNotice.en,
    UI.connectionLostNotice.en,
    sentenceFor('account-deleted', 'en'),
  ]);
  // The host numbers its notifications, and an answer must carry that number to reach the right
  // one. This answers the first of the three.
  const notification = told()[0]?.notification ?? 0;
  host.fire('notification.answered', { notification, how: 'pressed', button: 0, text: '' });
  expect(accountShown()).toBe(1);
});

it('tells only once that the program runs on', async () => {
  const { notices, told } = await rig();
  // Two calls with no wait between them must lead to one notice, and so must a third after
  // everything has settled.
  for (const _ of [1, 2]) notices.tellStillRunning();
  await settled();
  notices.tellStillRunning();
  await settled();
  expect(told()).toMatchObject([{ body: UI.stillRunningNotice.en, silent: true }]);
});
