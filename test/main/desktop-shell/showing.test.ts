/*
 * Follows the workspace window from the call that wants it to the moment it is visible, with
 * hides, reloads and locks coming in between. The tests act through the rig's port, card and lock,
 * and count the page.load requests that reached the host to see whether a page was loaded anew.
 * settle() lets pending promises finish, while clock.advance() also runs the timers. Three tests
 * replace a reply of the host to make a load or a cookie fail or wait.
 */
import { expect, it } from 'vitest';
import { LOCAL_ORIGIN } from '../../../src/shared/contracts/local-constants.ts';
import { desktopShellRig } from './rig.ts';

it('opens one window, in the page language, where the card stands', async () => {
  const { port, host, card, told, settle, clock } = await desktopShellRig();
  // Other bounds than the card was created with, so the window can have them from nowhere but the
  // card's present place.
  card.setBounds({ x: 40, y: 50, width: 700, height: 500 });
  card.show();
  const seen: string[] = [];
  port.onMade(({ page }) => seen.push(`made ${page.url()}`));
  port.onShown(() => seen.push('shown'));
  // Two calls in a row must share one window and one load: the list of origins below has a single
  // entry.
  port.show();
  port.show();
  await settle();
  expect(host.asked('page.load').map(({ url }) => new URL(url).origin)).toEqual([LOCAL_ORIGIN]);
  expect(host.asked('cookies.set')[0]?.cookie).toMatchObject({
    name: 'app_language',
    value: 'he',
  });
  expect(port.native()?.bounds()).toMatchObject({ x: 40, y: 50, width: 700, height: 500 });
  // The address after `made` is empty, since onMade is told before the page has loaded anything.
  expect([port.windowShown(), ...seen]).toEqual([true, 'made ', 'shown']);
  expect(told).toContain('window changed');

  port.hide();
  expect(port.windowShown()).toBe(false);
  // The card moves while the workspace is hidden. The next show takes the new x and keeps the
  // page, so the count of loads stays at 1.
  card.setBounds({ x: 90 });
  port.show();
  expect([port.windowShown(), host.asked('page.load').length]).toEqual([true, 1]);
  expect(port.native()?.bounds()).toMatchObject({ x: 90, width: 700 });

  port.hide();
  port.reload({ staysHidden: true });
  // The page says nothing of its work for so long.
  await clock.advance(3000);
  expect([port.windowShown(), host.asked('page.load').length]).toEqual([false, 2]);
  // Without staysHidden a reload also brings the window up, though nobody called show again.
  port.reload();
  await clock.advance(3000);
  await settle();
  expect([port.windowShown(), host.asked('page.load').length]).toEqual([true, 3]);
});

it('begins behind no card that takes its place at once, such as a recovery key', async () => {
  const { port, settle } = await desktopShellRig();
  port.show();
  // Comes before any wait, so no window is made at all, not even a hidden one. The later show must
  // still work.
  port.hide();
  await settle();
  expect(port.native()).toBeNull();
  port.show();
  await settle();
  expect(port.windowShown()).toBe(true);
});

it('comes up as the card that it replaces: put away, when the person has done that', async () => {
  const { port, card, settle } = await desktopShellRig();
  card.show();
  card.minimize();
  port.show();
  await settle();
  const window = port.native();
  // A minimized window still counts as visible here, so both values are true.
  expect([window?.isVisible(), window?.isMinimized()]).toEqual([true, true]);
});

it('takes the window that was made ready, unless it was thrown away or a lock came', async () => {
  const rig = await desktopShellRig();
  const { port, card, desktop, setEpoch, lock, showWorkspace, settle } = rig;
  const windows = () => desktop.windows.all();
  setEpoch(null);
  // getReady returns the function that throws the prepared window away, and it is called at once.
  port.getReady()();
  expect(windows()).toEqual([card]);
  // The second call makes no second window: the list below holds the card and the one workspace.
  port.getReady();
  port.getReady();
  setEpoch(2);
  const window = await showWorkspace();
  expect(windows()).toEqual([card, window]);
  expect(window.page.url()).toBe(`${LOCAL_ORIGIN}/desktop`);

  lock();
  // Prepared between two locks. The last one must take this window too, not just the workspace
  // that was on show.
  port.getReady();
  lock();
  await settle();
  expect(windows()).toEqual([card]);
});

it('loads a page that does not come once more, and shows it then', async () => {
  const { port, host, settle, clock } = await desktopShellRig();
  // The host accepts the load but fires no event, so the page never comes.
  host.reply('page.load', () => null);
  port.show();
  await settle();
  // Set after the first load was asked for, so the retry alone gets a page that starts and
  // finishes at once.
  host.reply('page.load', ({ page, load, url }) => {
    host.fire('page.started', { page, url, load });
    host.fire('page.went', { page, url, inPlace: false, canGoBack: false, canGoForward: false });
    host.fire('page.finished', { page });
    return null;
  });
  expect(port.windowShown()).toBe(false);
  await clock.advance(15_000);
  expect([port.windowShown(), host.asked('page.load').length]).toEqual([true, 2]);
  await clock.advance(60_000);
  expect(host.asked('page.load')).toHaveLength(2);
});

it('shows no workspace that was sent away while its page loaded, until it is wanted again', async () => {
  const { port, host, settle, clock } = await desktopShellRig();
  // Holds the end of the latest load asked for. Calling it fires the events with that load's own
  // number, so the test decides when the page has come.
  let load = () => {};
  host.reply('page.load', ({ page, load: number, url }) => {
    load = () => {
      host.fire('page.started', { page, url, load: number });
      host.fire('page.went', { page, url, inPlace: false, canGoBack: false, canGoForward: false });
      host.fire('page.finished', { page });
    };
    return null;
  });
  port.show();
  await settle();
  port.hide();
  load();
  expect(port.windowShown()).toBe(false);
  port.reload({ staysHidden: true });
  await clock.advance(3000);
  // The hidden reload is still loading. This show overrides staysHidden, but the window waits
  // until load() ends the page.
  port.show();
  expect(port.windowShown()).toBe(false);
  load();
  expect(port.windowShown()).toBe(true);
});

it('lets a lock win at every wait, and still opens for the next unlock', async () => {
  const { port, clock, host, lock, setEpoch, log, settle } = await desktopShellRig();
  // The cookie is never answered, so the first show still hangs there when the lock comes. After
  // the second show, one second is enough to give the cookie up, and one load proves that the
  // first show was dropped.
  host.reply('cookies.set', () => new Promise(() => {}));
  port.show();
  lock();
  setEpoch(2);
  port.show();
  await clock.advance(1000);
  await settle();
  expect(host.asked('page.load')).toHaveLength(1);
  expect(log).toContain('local-shell language cookie: LOCAL_LANGUAGE_COOKIE_LATE');

  lock();
  await settle();
  expect(port.windowShown()).toBe(false);
  // No epoch was set after the last lock, so this show must load nothing. Loads of about:blank are
  // left out of the count.
  port.show();
  expect(host.asked('page.load').filter(({ url }) => url !== 'about:blank')).toHaveLength(1);
});
