/*
 * Covers what the desktop offers around its windows: dialogs, opening files, folders, menus,
 * notifications, idle time, staying awake and displays. Each test makes its own desktop with a
 * test host, calls the public side, and reads in `host.asked` what was passed on, or fires a host
 * event and watches the listeners. Time-dependent values run on a manual clock.
 */
import { expect, test } from 'vitest';
import { testDesktop } from '../support/desktop.ts';
import { manualClock, settled } from '../support/manual-clock.ts';

test('a message box that is aborted answers as if cancelled, before and after it opened', async () => {
  const { desktop, host } = await testDesktop();
  const options = { message: 'Quit?', buttons: ['Yes', 'No'], cancelId: 1 };
  expect(
    await desktop.dialogs.showMessageBox({ ...options, signal: AbortSignal.abort() }),
  ).toMatchObject({ response: 1 });
  // With a signal that was aborted beforehand the host is never asked to show the box.
  expect(host.asked('dialog.message')).toEqual([]);

  let answer = (_answer: { button: number; checked: boolean }) => {};
  // The box stays open until `dialog.close` settles it with -1, no button at all. The caller must
  // still see `cancelId`, here 1.
  host.reply('dialog.message', () => new Promise(resolve => (answer = resolve)));
  host.reply('dialog.close', () => {
    answer({ button: -1, checked: false });
    return null;
  });
  const abort = new AbortController();
  const shown = desktop.dialogs.showMessageBox({ ...options, signal: abort.signal });
  // Gives the request time to reach the host, so that the abort meets an open box.
  await settled();
  abort.abort();
  expect(await shown).toMatchObject({ response: 1 });
});

// The first character with a direction of its own decides. The mark U+200F counts as one although
// a Latin word follows; quotes and digits do not, so the Arabic row is decided by its letters and
// '123' stays left to right.
test.each([
  ['Quit Kelvora?', false],
  ['\u200FKelvora לסגור?', true],
  ['"לסגור?" Kelvora', true],
  ['١٢٣ إغلاق', true],
  ['123', false],
])('the box for %j reads from the right: %s', async (message, rightToLeft) => {
  const { desktop, host } = await testDesktop();
  await desktop.dialogs.showMessageBox({ message, cancelId: 0 });
  expect(host.asked('dialog.message')[0]?.rightToLeft).toBe(rightToLeft);
});

test('a file opens in its program, and what no program takes is told as a reason', async () => {
  const { desktop, host } = await testDesktop();
  // An empty string means success. The space and `#` must be encoded, since a bare `#` would begin
  // a fragment and cut the path short.
  expect(await desktop.outside.openFile('/tmp/a #1.pdf')).toBe('');
  expect(host.asked('outside.open')).toEqual([{ url: 'file:///tmp/a%20%231.pdf' }]);
  host.reply('outside.open', () => false);
  expect(await desktop.outside.openFile('/tmp/a.pdf')).not.toBe('');
});

test('what the person moved lies where the computer says, all else where it always does', async () => {
  const { desktop } = await testDesktop();
  expect(desktop.application.folder('documents')).toBe('/moved/documents');
  expect(desktop.application.folder('downloads')).toMatch(/Downloads$/);
});

test('a chosen row runs its own action, in the menu of the moment alone', async () => {
  const { desktop, host } = await testDesktop();
  const ran: string[] = [];
  const menu = (label: string, accelerator: string) => [
    { label: 'More', submenu: [{ label, accelerator, click: () => ran.push(label) }] },
  ];
  // Picks a row out of the menu that was sent as number `at`, so a row of a replaced menu can
  // still be chosen, as when the choice and the new menu cross. Both accelerators must reach the
  // host as 'Ctrl+Q'.
  const choose = (at: number) => {
    const row = host.asked('menu.application')[at]?.items[0];
    const inner = row?.kind === 'menu' ? row.items[0] : undefined;
    if (inner?.kind !== 'item') throw new Error('No such row.');
    expect(inner.shortcut).toBe('Ctrl+Q');
    host.fire('menu.chosen', { item: inner.item });
  };
  desktop.menus.setApplicationMenu(menu('old', 'CmdOrCtrl+Q'));
  choose(0);
  desktop.menus.setApplicationMenu(menu('new', 'Command+Q'));
  // The old row runs nothing, nor does it set off the new one: its item number must not be given
  // out again for the next menu.
  choose(0);
  choose(1);
  expect(ran).toEqual(['old', 'new']);
});

test('a notification tells what the person did and then that it closed', async () => {
  const { desktop, host } = await testDesktop();
  const told: unknown[] = [];
  const note = desktop.notifications.create({ title: 'a', body: 'b', buttons: ['x', 'y'] });
  note.on('action', index => told.push(index));
  note.on('close', () => told.push('close'));
  note.show();
  host.fire('notification.answered', { notification: 1, how: 'button', button: 1, text: '' });
  host.fire('notification.answered', { notification: 1, how: 'closed', button: 0, text: '' });
  // It has already closed, so no request to close goes to the host.
  note.close();
  expect([told, host.asked('notification.close')]).toEqual([[1, 'close'], []]);

  host.reply('notification.show', () => {
    throw new Error('unsupported');
  });
  // A notification that cannot be shown still tells 'close'. Awaiting this is the check: without
  // the event the test would run out of time.
  const closed = new Promise<void>(resolve => note.on('close', resolve));
  note.show();
  await closed;
});

test('idle time goes on by itself from the last input', async () => {
  const clock = manualClock();
  const { desktop, host } = await testDesktop({ clock });
  // Before the first input is reported there is nothing to count from, so asking throws;
  // `tellsIdleTime` lets callers find that out first.
  expect(() => desktop.presence.idleSeconds()).toThrow('last input');
  expect(desktop.presence.tellsIdleTime()).toBe(false);
  host.fire('presence.input', { idleSeconds: 3 });
  await clock.advance(60_000);
  // 3 seconds reported plus 60 passed on the clock make 63, with no further event from the host.
  expect(desktop.presence.idleSeconds()).toBe(63);
  expect(desktop.presence.tellsIdleTime()).toBe(true);
});

test('the computer stays awake until the last who wanted it lets go', async () => {
  const { desktop, host } = await testDesktop();
  const release = desktop.presence.keepAwake('computer');
  const releaseDisplay = desktop.presence.keepAwake('display');
  release();
  release();
  releaseDisplay();
  const told = host.asked('presence.keep-awake').map(({ what }) => what);
  // The display outranks the computer, so releasing 'computer' tells 'display' again. The second
  // call of the same release tells nothing, and null comes only when no wish is left.
  expect(told).toEqual(['computer', 'display', 'display', null]);
});

test('a rectangle belongs to the display that shows most of it, or to the nearest', async () => {
  const { desktop, host } = await testDesktop();
  const display = (id: number, x: number) => {
    const area = { x, y: 0, width: 1000, height: 800 };
    return { id, label: '', bounds: area, workArea: area, scaleFactor: 1, primary: id === 1 };
  };
  host.fire('displays.changed', { displays: [display(1, 0), display(2, -1000)] });
  const at = (x: number) => desktop.displays.matching({ x, y: 10, width: 400, height: 300 }).id;
  // Display 2 spans -1000 to 0, display 1 spans 0 to 1000. At -300 the 400 wide rectangle has 300
  // on display 2; at -100 it has 300 on display 1. At -5000 and 5000 it touches neither, and the
  // nearest wins.
  expect([at(-300), at(-100), at(-5000), at(5000)]).toEqual([2, 1, 2, 1]);
});
