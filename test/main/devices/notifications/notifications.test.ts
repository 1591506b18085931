/*
 * Checks the way of a notification from the page's request to the system's card and back. A
 * request is first normalized or refused as a whole, then held back or shown depending on the
 * window, quiet hours and the page's own wish. What the person does with the card comes in through
 * `answer` and goes to the page as a message. The rig starts with a hidden window, since a window
 * in view would hold back ordinary notifications.
 */
import { describe, expect, it, vi } from 'vitest';
import { normalizeNotificationOptions } from '../../../../src/main/devices/notifications/notification-options.ts';
import { setupNotifications } from '../../../../src/main/devices/notifications/setup-notifications.ts';
import { settled } from '../../../support/manual-clock.ts';
import { pageGround } from '../../../support/page-ground.ts';

const MAIL = { title: 'Dana', body: 'Hello', type: 'mail', link: '/mail/7', notificationId: '7' };

async function notifier({ quiet = false, disturbs = true } = {}) {
  const made = await pageGround();
  const showShellWindow = vi.fn();
  const shown = setupNotifications({
    ...made.ground,
    showShellWindow,
    isDNDEnabled: () => !disturbs,
    quietHours: { isOsQuietHoursActive: () => quiet, refreshIfStale: () => {} },
  });
  made.main.hide();
  await settled();
  return {
    ...made,
    shown,
    showShellWindow,
    // The given options are spread last and so replace the fields of `MAIL`.
    show: (options: object) => made.page.send('notification:show', { ...MAIL, ...options }),
    titles: () => made.host.asked('notification.show').map(({ title }) => title),
    // Speaks for notification 1, the first card shown in a rig.
    answer: (how: 'pressed' | 'button' | 'replied' | 'closed', button = 0, text = '') =>
      made.host.fire('notification.answered', { notification: 1, how, button, text }),
  };
}

describe('what a page asks to show', () => {
  // The list is cut to three before its entries are judged, so the null and the string behind them
  // do no harm. Unknown fields are dropped at both levels, and an empty notificationId is allowed
  // although an empty action id is not.
  it('is taken only whole, with its first three buttons', () => {
    const action = { text: 'Open', id: 'open', more: 1 };
    expect(
      normalizeNotificationOptions({
        ...MAIL,
        notificationId: '',
        link: undefined,
        actions: [action, action, action, null, 'x'],
        more: 1,
      }),
    ).toEqual({
      title: 'Dana',
      body: 'Hello',
      type: 'mail',
      notificationId: '',
      actions: Array(3).fill({ text: 'Open', id: 'open' }),
    });
  });

  // One bad field refuses the whole request. The long values have 257, 4097 and 2049 characters,
  // the last counting the leading slash. An urgency of null is wrong, while a link left undefined
  // passes in the test above.
  it.each([
    { title: '' },
    { title: 'a'.repeat(257) },
    { body: 'a'.repeat(4097) },
    { type: undefined },
    { urgency: null },
    { muted: 1 },
    { link: 'https://elsewhere' },
    { link: `/${'a'.repeat(2048)}` },
    { actions: [{ text: 'Open', id: '' }] },
    { actions: {} },
  ])('is refused with %j', change => {
    expect(normalizeNotificationOptions({ ...MAIL, ...change })).toBeNull();
  });
});

describe('a notification', () => {
  it('tells the page what the person did with it', async () => {
    const { show, answer, told, host, main } = await notifier();
    show({ urgency: 'critical', actions: [{ text: 'Later', id: 'later' }], hasReply: true });
    expect(host.asked('notification.show')).toEqual([
      {
        notification: 1,
        title: 'Dana',
        body: 'Hello',
        silent: false,
        urgency: 'critical',
        stays: true,
        buttons: ['Later'],
        reply: '',
      },
    ]);
    answer('replied', 0, 'Thanks');
    // A reply leaves the hidden window hidden; the button after it brings the window up.
    expect(main.isVisible()).toBe(false);
    answer('button', 0);
    // The card has one button, so number 5 belongs to no action and the page hears nothing of it.
    answer('button', 5);
    expect(main.isVisible()).toBe(true);
    answer('pressed');
    answer('closed');
    // What the page hears of a dismissal is just this; a reply and an action carry the link as
    // well.
    const facts = { notificationId: '7', type: 'mail' };
    expect(told()).toEqual([
      { channel: 'notification:reply', values: [{ ...facts, reply: 'Thanks', link: '/mail/7' }] },
      {
        channel: 'notification:action',
        values: [{ ...facts, actionId: 'later', link: '/mail/7' }],
      },
      { channel: 'navigate', values: ['/mail/7'] },
      { channel: 'notification:dismissed', values: [facts] },
    ]);
  });

  it('brings up nothing but the card while the windows are covered', async () => {
    const { show, answer, told, gate, showShellWindow } = await notifier();
    show({});
    gate.beginCoverMode();
    for (const how of ['pressed', 'button', 'replied'] as const) answer(how);
    // All three answers call for the shell window, but nothing goes to the page while the cover is
    // on.
    expect([showShellWindow.mock.calls.length, told()]).toEqual([3, []]);
  });

  // The last two columns say whether the plain and the critical notification are shown. Being
  // critical gets past a window in view and past the quiet of Windows, but not past the page's own
  // wish.
  it.each<[string, Parameters<typeof notifier>[0], boolean, boolean]>([
    ['the person looks at the window', {}, false, true],
    ['Windows is quiet', { quiet: true }, false, true],
    ['the page wants no disturbance', { disturbs: false }, false, false],
  ])('waits or not when %s', async (_, ports, plain, critical) => {
    const { show, titles, main, ...made } = await notifier(ports);
    // The row with empty ports is the one in which the person looks at the window, so the window
    // is shown for it alone.
    if (ports && Object.keys(ports).length === 0) main.show();
    await settled();
    show({ title: 'plain' });
    show({ title: 'critical', urgency: 'critical' });
    // Neither this one nor the next appears in any row: muting outweighs the urgency, and a
    // message from a frame that is not the top one is ignored.
    show({ title: 'muted', urgency: 'critical', muted: true });
    made.host.from(main.page, { top: false }).send('notification:show', MAIL);
    const expected = [plain && 'plain', critical && 'critical'].filter(Boolean);
    expect(titles()).toEqual(expected);
  });

  it('goes from the screen at a lock, and the oldest when there are too many', async () => {
    const { show, shown, answer, host } = await notifier();
    // The last of these is one more than may stand at a time, so the first card is closed to make
    // room.
    for (let count = 0; count < 1001; count += 1) show({});
    expect(host.asked('notification.close')).toEqual([{ notification: 1 }]);
    // Card 1 was already dropped, so hearing that it closed must not lower the count: 1000 remain,
    // and a second withdrawal finds none.
    answer('closed');
    expect([shown.withdrawShownNotifications(), shown.withdrawShownNotifications()]).toEqual([
      1000, 0,
    ]);
    // One close for the surplus card and 1000 at the withdrawal.
    expect(host.asked('notification.close')).toHaveLength(1001);
  });
});
