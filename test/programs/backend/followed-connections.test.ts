/*
 * Runs the backend's mailboxes against a scripted main side and a clock that moves only by hand.
 * `started` tells the mailboxes that the workspace is active and lets the first list settle. The
 * tests then change `main`, move the clock and read from `asked` which operations went out. `main`
 * is looked at on each ask, so a change made by a test counts from the next list on.
 */
import { expect, test } from 'vitest';
import { followedConnections } from '../../../programs/backend/connections/followed-connections.ts';
import { mailboxAsks } from '../../../programs/backend/connections/mailboxes.ts';
import type { ShellMail } from '../../../programs/backend/main-side/shell-mail.ts';
import type { AccountFacts } from '../../../src/main/local/connections/channel/account-facts.ts';
import type { MailActivityState } from '../../../src/main/local/mail/mail-channel-messages.ts';
import { refused } from '../../../src/shared/coded-error.ts';
import { listenerList } from '../../../src/shared/listeners.ts';
import { manualClock, settled } from '../../support/manual-clock.ts';

const ACCOUNT = { provider: 'google', accountId: '1', state: 'connected' } as AccountFacts;

/** The mailboxes of a program that has just started in the open workspace. */
async function started() {
  const clock = manualClock();
  const activity = listenerList<[MailActivityState]>();
  const asked: string[] = [];
  const main = {
    accounts: [] as readonly AccountFacts[],
    beforeListed: async () => {},
    isAway: false,
  };
  const shell = {
    async ask(op: string) {
      asked.push(op);
      if (op === 'connect') return { id: 1, ok: true, account: ACCOUNT };
      // Whatever is neither a connect nor a list is refused with 900 as the wait. The first test
      // stays below that: 10 s and 600 s and 60 s after the start no second token may be asked
      // for.
      if (op !== 'list') return refused('LOCAL_MAIL_PROVIDER_UNAVAILABLE', 900);
      if (main.isAway) return refused('LOCAL_MAIL_NOT_READY');
      // Taken before the wait, so the answer holds the accounts as they stood when the list was
      // asked, even if `beforeListed` replaces them.
      const { accounts } = main;
      await main.beforeListed();
      return { id: 1, ok: true, accounts };
    },
    onActivity: activity.add,
    onChanged: () => () => {},
  } as ShellMail;
  const mailboxes = followedConnections({ ...shell, asks: mailboxAsks(shell), clock });
  activity.tell('active');
  await settled();
  return { clock, asked, main, mailbox: mailboxes.of('google'), activity };
}

test('a sign-in that outlived the program before still brings its mailbox', async () => {
  const { clock, asked, main } = await started();
  main.accounts = [ACCOUNT];
  await clock.advance(10_000);
  expect(asked).toContain('access-token');
  // The provider named a time before which it need not be asked again.
  await clock.advance(600_000);
  expect(asked.filter(op => op === 'access-token')).toHaveLength(1);
  const { length } = asked;
  await clock.advance(60_000);
  expect(asked).toHaveLength(length);
});

test('a refused list is read again until it is there', async () => {
  const { clock, asked, main, activity } = await started();
  await clock.advance(600_000);
  activity.tell('locked');
  main.isAway = true;
  main.accounts = [ACCOUNT];
  activity.tell('active');
  // Half a minute of refused lists brings no token ask, as no account is known yet.
  await clock.advance(30_000);
  expect(asked).not.toContain('access-token');
  main.isAway = false;
  await clock.advance(10_000);
  expect(asked).toContain('access-token');
});

test('a list from before a connect takes no mailbox away', async () => {
  const { asked, main, mailbox, activity } = await started();
  // Connects while a list is on its way. The hook replaces itself first, or a list asked during
  // the connect would connect once more.
  main.beforeListed = async () => {
    main.beforeListed = async () => {};
    main.accounts = [ACCOUNT];
    await mailbox.connect();
  };
  activity.tell('idle');
  await settled();
  await mailbox.disconnect(false);
  expect(asked).toContain('disconnect');
});
