/*
 * Takes one mailbox through opening, rest, lock, reconnecting and interrupted sign-ins. `held`
 * hands it a connected account and a main side whose answer a test can swap through `answers`, and
 * notes each ask. Waiting times are exact, as retries run on the manual clock. Where the order of
 * events matters, a promise holds the answer back, so that a rest or a lock falls between question
 * and reply.
 */
import { expect, test } from 'vitest';
import { heldConnection } from '../../../programs/backend/connections/held-connection.ts';
import { mailboxAsks } from '../../../programs/backend/connections/mailboxes.ts';
import type { AccountFacts } from '../../../src/main/local/connections/channel/account-facts.ts';
import { type Outcome, refused } from '../../../src/shared/coded-error.ts';
import { manualClock } from '../../support/manual-clock.ts';

const MINUTE = 60_000;
const ACCOUNT = {
  provider: 'google',
  accountId: '1',
  address: 'noa@example.org',
  state: 'connected',
} as AccountFacts;

/** A connected mailbox whose main side answers as it is told. */
function held() {
  const clock = manualClock();
  const asked: string[] = [];
  // Looked up at each ask, so a swap counts from the next ask on and leaves one that is already
  // waiting as it is.
  let answer: () => Outcome | Promise<never> = () => ({ ok: true });
  const mailbox = heldConnection('google', {
    asks: mailboxAsks({
      async ask(op) {
        asked.push(op);
        return (await answer()) as never;
      },
    }),
    clock,
    changed() {},
  });
  mailbox.become(ACCOUNT);
  return {
    clock,
    asked,
    mailbox,
    answers(next: typeof answer) {
      answer = next;
    },
  };
}

test('a mailbox is looked at once after each unlock', async () => {
  const { clock, asked, mailbox } = held();
  const isOpen = () => mailbox.current().isOpen;
  await mailbox.open();
  expect(mailbox.current()).toMatchObject({ state: 'connected', isOpen: true, problem: null });
  mailbox.rest();
  await mailbox.open();
  // A rest, a second open and a whole day add no ask. The count goes from 1 to 2 only with the
  // open after the lock.
  await clock.advance(24 * 60 * MINUTE);
  expect([asked.length, isOpen()]).toEqual([1, true]);
  mailbox.lock();
  expect(isOpen()).toBe(false);
  await mailbox.open();
  expect([asked.length, isOpen()]).toEqual([2, true]);
});

test('a provider that is away is asked again when it said, unless the computer rests', async () => {
  const { clock, asked, mailbox, answers } = held();
  answers(() => refused('LOCAL_MAIL_PROVIDER_UNAVAILABLE', 90));
  await mailbox.open();
  expect(mailbox.current()).toMatchObject({
    isOpen: false,
    problem: 'LOCAL_MAIL_PROVIDER_UNAVAILABLE',
    nextTryAt: clock.now() + 90_000,
  });
  // The 90 of the refusal counts seconds: at 89_000 ms there is still one ask, and the next 1_000
  // ms bring the second.
  await clock.advance(89_000);
  expect(asked).toHaveLength(1);
  await clock.advance(1_000);
  expect(asked).toHaveLength(2);
  // A rest drops the planned retry instead of delaying it, so the state has no time to show and an
  // hour passes without an ask.
  mailbox.rest();
  expect(mailbox.current()).not.toHaveProperty('nextTryAt');
  await clock.advance(60 * MINUTE);
  expect(asked).toHaveLength(2);
});

test('a moment without the key store is over soon, and a lock is waited for in peace', async () => {
  const { clock, asked, mailbox, answers } = held();
  answers(() => refused('LOCAL_MAIL_NOT_READY'));
  await mailbox.open();
  // Unlike an unavailable provider, this refusal is not shown as a problem. The mailbox is merely
  // not open yet, and the retry comes within ten seconds.
  expect(mailbox.current()).toMatchObject({ isOpen: false, problem: null });
  answers(() => ({ ok: true }));
  await clock.advance(10_000);
  expect(mailbox.current().isOpen).toBe(true);

  mailbox.lock();
  answers(() => refused('LOCAL_MAIL_NOT_READY'));
  await mailbox.open();
  // The refused open before this has a retry waiting, and the lock must take it along, or the hour
  // below would add asks.
  mailbox.lock();
  const { length } = asked;
  await clock.advance(60 * MINUTE);
  expect(asked).toHaveLength(length);
});

test('a mailbox whose grant is gone can be connected again, whatever the list says', async () => {
  const { clock, asked, mailbox, answers } = held();
  answers(() => refused('LOCAL_MAIL_PROVIDER_UNAVAILABLE'));
  await mailbox.open();
  answers(() => refused('LOCAL_MAIL_RECONNECT_REQUIRED'));
  // Two hours bring one retry and no more: its answer ends the asking, which makes 2 asks with the
  // open.
  await clock.advance(120 * MINUTE);
  // The list still calls the account connected, but what the refused ask has shown outweighs it.
  mailbox.become(ACCOUNT);
  expect(mailbox.current()).toMatchObject({ state: 'needs-reconnect', problem: null });
  expect(asked).toHaveLength(2);
});

test('a sign-in that ends for a newer one says so, and not one that the person ended', async () => {
  const { mailbox, answers } = held();
  answers(() => refused('LOCAL_MAIL_CONNECT_CANCELLED'));
  const overtaken = mailbox.connect();
  // The connect is still waiting here, and that turns its cancellation into a giving way. The
  // second call below comes while no connect runs and must leave no trace on the one that follows.
  mailbox.giveWay();
  await overtaken;
  expect(mailbox.current().problem).toBe('LOCAL_CONNECT_GAVE_WAY');
  mailbox.giveWay();
  await mailbox.connect();
  expect(mailbox.current().problem).toBe('LOCAL_MAIL_CONNECT_CANCELLED');
});

// Each row is an order of events: 'closing' and 'lock' are called on the mailbox by these names,
// and 'answer' makes the main side cancel the connect. The outcome must be the same for all five,
// since the lock and the cancelled answer can overtake each other.
test.each([
  ['a lock', ['closing', 'answer', 'lock']],
  ['a lock before the main side cancels it', ['closing', 'lock', 'answer']],
  ['a lock that is reported late', ['lock', 'closing', 'answer']],
  ['a cover that ends in a lock', ['closing', 'answer', 'closing', 'lock']],
  ['a cover that the user ends', ['closing', 'answer']],
] as const)(
  'if %s has interrupted connecting, a message says so until the next lock',
  async (_, steps) => {
    const { mailbox, answers } = held();
    let cancel = () => {};
    // Resolved by hand, so the connect stays pending until the 'answer' step.
    const cancelled = new Promise<Outcome>(resolve => {
      cancel = () => resolve(refused('LOCAL_MAIL_CONNECT_CANCELLED'));
    });
    answers(() => cancelled as Promise<never>);
    const connecting = mailbox.connect();
    for (const step of steps) {
      if (step !== 'answer') mailbox[step]();
      else {
        cancel();
        // Waits until the mailbox has taken the cancellation in, so that the next step really
        // comes after it.
        await connecting;
      }
    }
    answers(() => ({ ok: true }));
    mailbox.workspaceShown();
    await mailbox.open();
    // The mailbox is open again and still tells of the interrupted connect. A successful open does
    // not clear that message, but the next closing and lock do.
    expect(mailbox.current()).toMatchObject({ isOpen: true, problem: 'LOCAL_CONNECT_LOCKED' });
    mailbox.closing();
    mailbox.lock();
    mailbox.workspaceShown();
    expect(mailbox.current().problem).toBeNull();
  },
);

test('a drive that was connected again while this program was away is taken up', () => {
  const { mailbox } = held();
  // Here the need to reconnect comes from the list and not from a refused ask, so a later list may
  // lift it.
  mailbox.become({ ...ACCOUNT, state: 'needs-reconnect' });
  // Unlike a mailbox, it counts as connected since the first time.
  mailbox.become(ACCOUNT);
  expect(mailbox.current().state).toBe('connected');
});

test('an answer that comes after a lock says nothing any more', async () => {
  const { mailbox, answers } = held();
  let arrive = () => {};
  const late = new Promise<void>(resolve => {
    arrive = resolve;
  });
  answers(async () => {
    await late;
    return { ok: true } as never;
  });
  const opening = mailbox.open();
  // Comes while the open still waits for its answer. The ok that arrives afterwards belongs to the
  // time before and must not open the mailbox.
  mailbox.rest();
  arrive();
  await opening;
  expect(mailbox.current().isOpen).toBe(false);
});
