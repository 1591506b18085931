/*
 * Drives desktop windows against a scripted host and checks three things: what a caller can read
 * right after an order, which events follow, and what the host was asked. The shared setup creates
 * one window and records its events in an array. Tests then either await settled(), so that
 * pending orders are answered, or push state with host.fire to play news that comes unasked. Where
 * the host's answer matters, host.reply sets it before the order is given. Assertions placed
 * before settled() cover the immediate view, those after it the confirmed one.
 */
import { expect, test } from 'vitest';
import { testDesktop } from '../support/desktop.ts';
import { settled } from '../support/manual-clock.ts';

async function shownWindow() {
  const made = await testDesktop();
  const window = made.desktop.windows.create({ x: 10, y: 20, width: 400, height: 300 });
  // The listeners are added before the first await, so events of the opening itself can land in
  // this array too.
  const told: string[] = [];
  for (const name of ['show', 'hide', 'move', 'resize', 'leave-full-screen', 'closed'] as const) {
    window.on(name, () => told.push(name));
  }
  await settled();
  return { ...made, window, told };
}

/**
 * Has the same bounds as the window that shownWindow creates, so firing it reports the window as
 * shown and unmoved.
 */
const STATE = {
  bounds: { x: 10, y: 20, width: 400, height: 300 },
  visible: true,
  minimized: false,
  maximized: false,
  fullScreen: false,
  focused: true,
};

test('what was ordered can be read at once, and is told once the host has done it', async () => {
  const { window, told } = await shownWindow();
  // Emptied in place, because the listeners hold this very array.
  told.length = 0;
  window.hide();
  window.setBounds({ x: 50 });
  expect([window.isVisible(), window.bounds().x, told]).toEqual([false, 50, []]);
  await settled();
  // Only x was ordered, from 10 to 50, so a move is told and no resize.
  expect(told).toEqual(['hide', 'move']);
});

test('news from before an order do not undo it for readers', async () => {
  const { window, host } = await shownWindow();
  window.hide();
  // Fired while the hide is still unanswered, so its visible: true must not reach readers. The
  // same news counts once the order has settled.
  host.fire('window.changed', { window: window.id, state: STATE });
  expect(window.isVisible()).toBe(false);
  await settled();
  host.fire('window.changed', { window: window.id, state: STATE });
  expect(window.isVisible()).toBe(true);
});

test('who hears of a new size can read it, whatever else was just ordered', async () => {
  const { window, host } = await shownWindow();
  const widths: number[] = [];
  window.on('resize', () => widths.push(window.bounds().width));
  const state = { ...STATE, bounds: { ...STATE.bounds, width: 500 } };
  host.reply('window.set', () => state);
  window.setTitle('New');
  host.fire('window.changed', { window: window.id, state });
  await settled();
  // There is no room for more.
  host.reply('window.place', () => ({ ...state, bounds: { ...state.bounds, width: 800 } }));
  // 900 is ordered but the host grants 800, and a title is ordered at once behind it. The listener
  // must already read 800 when it is called. Later reports are left open, hence the slice below.
  window.setBounds({ width: 900 });
  window.setTitle('Newer');
  await settled();
  expect(widths.slice(0, 2)).toEqual([500, 800]);
});

test('full screen is left when the host says so, not when it was asked', async () => {
  const { window, host, told } = await shownWindow();
  window.setFullScreen(true);
  await settled();
  // The host's answer to leaving still says full screen, as if the change were under way. The
  // event has to wait for the state fired below.
  host.reply('window.do', () => ({ ...STATE, fullScreen: true }));
  window.setFullScreen(false);
  await settled();
  expect([window.isFullScreen(), told.includes('leave-full-screen')]).toEqual([true, false]);
  host.fire('window.changed', { window: window.id, state: STATE });
  expect([window.isFullScreen(), told.at(-1)]).toEqual([false, 'leave-full-screen']);
});

test('destroying asks nobody, takes the child windows along and tells the ends in order', async () => {
  const { desktop, window, host } = await shownWindow();
  const child = desktop.windows.create({ width: 10, height: 10, parent: window });
  const told: string[] = [];
  window.on('close', () => told.push('close'));
  window.page.on('destroyed', () => told.push('page'));
  // Records how many windows are left at the moment of the event: 0 means that both the child and
  // the window are already off the list.
  window.on('closed', () => told.push(`closed of ${desktop.windows.all().length}`));
  window.destroy();
  // No 'close' appears, since destroying skips the question that closing asks.
  expect(told).toEqual(['page', 'closed of 0']);
  expect([child.isDestroyed(), window.isVisible(), desktop.pages.all()]).toEqual([true, false, []]);
  expect(host.asked('window.destroy').map(({ window: id }) => id)).toEqual([child.id, window.id]);
  expect(() => window.show()).toThrow('destroyed');
});

test('a view moves to another window alive and outlives it', async () => {
  const { desktop, window, host } = await shownWindow();
  const other = desktop.windows.create({ width: 10, height: 10 });
  const [lower, upper] = [desktop.views.create({}), desktop.views.create({})];
  window.addView(lower);
  window.addView(upper);
  // Adding a view again moves it to the end of the list instead of listing it twice.
  window.addView(lower);
  expect(window.views()).toEqual([upper, lower]);
  other.addView(lower);
  expect([window.views(), desktop.windows.ofPage(lower.page)]).toEqual([[upper], other]);
  other.destroy();
  expect(lower.page.isDestroyed()).toBe(false);
  upper.destroy();
  // Just the upper view's page was asked to be destroyed, although the window holding the lower
  // view is gone.
  expect([window.views(), host.asked('page.destroy')]).toEqual([[], [{ page: upper.page.id }]]);
});

test('a crashed page cannot hold its window', async () => {
  const { window, host } = await shownWindow();
  // The page would refuse to close if asked, so the window can end only because a page that is
  // gone has no say.
  host.reply('page.ask-to-close', () => false);
  host.fire('page.gone', { page: window.page.id, reason: 'crashed', code: 9 });
  window.close();
  await settled();
  expect(window.isDestroyed()).toBe(true);
});

test('a window whose maker refuses its showing stays out of sight, and can still be hidden', async () => {
  const { desktop, host } = await testDesktop();
  let refuses = true;
  const refused: string[] = [];
  const window = desktop.windows.create({
    width: 10,
    height: 10,
    show: false,
    // Returning true blocks the call. hide() is missing from the recorded names, so it goes
    // through even while all else is refused.
    refuses(call) {
      if (refuses) refused.push(call);
      return refuses;
    },
  });
  window.show();
  window.setFullScreen(true);
  window.flashFrame(true);
  window.hide();
  expect([window.isVisible(), refused]).toEqual([false, ['show', 'setFullScreen', 'flashFrame']]);
  expect(host.asked('window.do').map(({ action }) => action)).toEqual(['hide']);
  refuses = false;
  window.show();
  expect(window.isVisible()).toBe(true);
});
