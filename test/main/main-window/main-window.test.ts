/*
 * Checks how messages wait for the main window's page, and how the maker follows its window
 * through loading, replacement, crash and closing. A message goes in through dispatchToRenderer or
 * deliver, and waits while no page is ready. The tests bring a page to readiness with settle or
 * open, or by firing the host's page events, and then read what it was told.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { isOwnPage } from '../../../src/main/utils/own-page.ts';
import { LOCAL_ORIGIN } from '../../../src/shared/contracts/local-constants.ts';
import { hears } from '../../../src/shared/contracts/page-bridge/page-call.ts';
import { mainWindowRig } from './rig.ts';

const SAY = hears<string>('say');
/**
 * The page is told other things too, so only the say channel is compared.
 */
const words = (told: readonly unknown[][]) =>
  told.filter(([channel]) => channel === 'say').map(([, word]) => word);

beforeEach(() => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
});

it('tells the page what waited for it, once it stands', async () => {
  const { maker, told, settle } = await mainWindowRig();
  // False means that the message was not sent yet, not that it is lost: it still comes first in
  // the list below.
  expect(maker.dispatchToRenderer(SAY, 'before any window')).toBe(false);
  const lost = maker.create();
  // This one belongs to the window that the second create destroys, and goes with it. The message
  // from before any window outlives the change.
  maker.dispatchToRenderer(SAY, 'to the window that was replaced');
  const window = maker.create();
  expect([lost.isDestroyed(), maker.getMainWindow()]).toEqual([true, window]);
  maker.dispatchToRenderer(SAY, 'while it loads');
  const dropped = vi.fn();
  // Both carry the same key, so the second takes the place of the first, whose drop is called.
  // Only the new word reaches the page.
  for (const word of ['old', 'new']) {
    maker.deliver({ key: 'state', send: page => page.send('say', word), drop: dropped });
  }
  expect(maker.isMainWindowReady()).toBe(false);
  await settle();
  expect(maker.dispatchToRenderer(SAY, 'now')).toBe(true);
  await settle();
  expect(words(told(window))).toEqual(['before any window', 'while it loads', 'new', 'now']);
  expect(dropped).toHaveBeenCalledTimes(1);
});

it('keeps the newest thousand, and forgets them with the window that they were for', async () => {
  const { maker, told, open, settle } = await mainWindowRig();
  const drop = vi.fn();
  // This makes 1001 messages, 0 to 1000. The oldest is dropped, and 1 to 1000 arrive in order.
  for (let word = 0; word <= 1000; word += 1) {
    maker.deliver({ send: page => page.send('say', word), drop });
  }
  expect(drop).toHaveBeenCalledTimes(1);
  const window = await open();
  expect(words(told(window))).toEqual(Array.from({ length: 1000 }, (_, at) => at + 1));

  maker.letGo();
  maker.deliver({ send: () => {}, drop });
  window.destroy();
  // The message given after letGo is dropped by the time its window is destroyed, and no word is
  // told again to the next window.
  expect(drop).toHaveBeenCalledTimes(2);
  const next = await open();
  await settle();
  expect(words(told(next))).toEqual([]);
});

it('is not ready from the moment that its page goes, unless it stays', async () => {
  const { maker, host, open, settle, told } = await mainWindowRig();
  const goes = vi.fn();
  maker.onBeforeMainWindowRebuild(goes);
  const window = await open();
  const { id: page } = window.page;
  // Opening may have called the listener already, so the count starts afresh here.
  goes.mockClear();

  host.fire('page.started', { page, url: `${LOCAL_ORIGIN}/desktop`, load: null });
  expect([maker.isMainWindowReady(), goes.mock.calls.length]).toEqual([false, 1]);
  host.fire('page.finished', { page });
  expect(maker.isMainWindowReady()).toBe(true);

  // The page only seems to leave here. Messages wait while that is open, and the failure below
  // shows that it stayed, so they are sent and it is ready again.
  host.fire('page.started', { page, url: `${LOCAL_ORIGIN}/file.zip`, load: null });
  expect(maker.dispatchToRenderer(SAY, 'while it wants to leave')).toBe(false);
  host.fire('page.failed', { page, url: `${LOCAL_ORIGIN}/file.zip`, code: -3 });
  expect([maker.isMainWindowReady(), words(told(window))]).toEqual([
    true,
    ['while it wants to leave'],
  ]);
  host.fire('page.gone', { page, reason: 'crashed', code: 1 });
  expect(maker.isMainWindowReady()).toBe(false);
  await settle();

  const next = await open();
  // A late event from the crashed page must not touch the window that has followed it, so it is
  // matched by the page's id.
  host.fire('page.gone', { page, reason: 'crashed', code: 1 });
  expect([maker.getMainWindow(), maker.isMainWindowReady()]).toEqual([next, true]);
  goes.mockClear();
  next.destroy();
  expect([maker.native(), goes.mock.calls.length]).toEqual([null, 1]);
});

it("trusts nobody but the workspace's own page in its window", async () => {
  const { open, desktop } = await mainWindowRig();
  const window = await open();
  const senderFrame = { url: `${LOCAL_ORIGIN}/desktop`, origin: LOCAL_ORIGIN, top: true };
  const other = desktop.windows.create({ width: 9, height: 9 });
  const trusts = (sender = window.page, frame = {}) =>
    isOwnPage(window, { sender, senderFrame: { ...senderFrame, ...frame } });
  expect(trusts()).toBe(true);
  // Each of these breaks one condition: another page, an inner frame, a foreign origin, and no
  // window at all.
  expect([
    trusts(other.page),
    trusts(window.page, { top: false }),
    trusts(window.page, { origin: 'https://elsewhere.example' }),
    isOwnPage(null, { sender: window.page, senderFrame }),
  ]).toEqual([false, false, false, false]);
});

it('opens the next time where it stood, and on the display that it filled', async () => {
  const { open, pageDesktop, changed, settle } = await mainWindowRig();
  const saved = () => pageDesktop.stores.open().get('main-window-bounds');
  const window = await open();
  // The filled size must not be saved. What is kept is the smaller place beneath, 260, 70, 1400 by
  // 900, or the next window would open at the size of the display without filling it.
  changed(window, { bounds: { x: 0, y: 0, width: 1920, height: 1040 }, maximized: true });
  window.close();
  await settle();
  expect(window.isDestroyed()).toBe(true);
  expect(saved()).toEqual({ x: 260, y: 70, width: 1400, height: 900 });

  const next = await open();
  next.setBounds({ x: 30, y: 40, width: 800, height: 700 });
  next.close();
  await settle();
  expect(saved()).toEqual({ x: 30, y: 40, width: 800, height: 700 });
  expect((await open()).bounds()).toEqual(saved());
});

it('has its size before its page loads, and shows it from the first moment', async () => {
  // Read afresh for each window through the zoom function, so the change to null below takes
  // effect on the next one, which falls back to 1.
  let size: number | null = 1.5;
  const { open, host } = await mainWindowRig({ zoom: () => size });
  const { page } = await open();
  expect(page.zoom()).toBe(1.5);
  // A zoom set only after the load would let the page show at the wrong size first.
  expect(host.order().indexOf('page.set')).toBeLessThan(host.order().indexOf('page.load'));
  size = null;
  expect((await open()).page.zoom()).toBe(1);
});
