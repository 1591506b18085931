/*
 * Tests two further kinds of window, the small ones that float above the rest and the one that
 * presents a page on a whole display. `rig` installs the handlers of both on one test ground with
 * two displays side by side, and both share one set of guards, so work in a page can hold up
 * either kind. Requests come from the workspace's page, while `host` plays the system: it reports
 * displays and moves, and answers whether a page may close. Since closing takes several turns, the
 * tests settle between the steps.
 */
import { expect, it } from 'vitest';
import { guardedWindows } from '../../../src/main/page-windows/guarded-windows.ts';
import { setupPipHandlers } from '../../../src/main/page-windows/pip-windows.ts';
import { setupPresentationHandlers } from '../../../src/main/page-windows/presentation.ts';
import type { Window } from '../../../src/platform/windows.ts';
import { LOCAL_ORIGIN } from '../../../src/shared/contracts/local-constants.ts';
import { allSettled, manualClock } from '../../support/manual-clock.ts';
import { OTHER } from '../../support/page-desktop.ts';
import { pageGround } from '../../support/page-ground.ts';

/**
 * The id also serves as scale factor and decides which display is primary, so a result shows which
 * display was used. The work area is 40 lower than the bounds.
 */
const display = (id: number, x: number) => ({
  id,
  label: `Display ${id}`,
  bounds: { x, y: 0, width: 1920, height: 1080 },
  workArea: { x, y: 0, width: 1920, height: 1040 },
  scaleFactor: id,
  primary: id === 1,
});
const PANEL = { id: 'notes', route: '/panel/notes', title: 'Notes' };

/**
 * Builds the sender facts by which a guard is looked up: the window's page, speaking from its top
 * frame and from the local origin.
 */
const speaking = ({ page: sender }: Window) => ({
  sender,
  senderFrame: { top: true, origin: LOCAL_ORIGIN, url: '' },
});

async function rig(platform: NodeJS.Platform = 'linux') {
  const clock = manualClock();
  const made = await pageGround({ clock, platform });
  const { ground, host, desktop, told } = made;
  // Display 1 covers x from 0 to 1920 and display 2 the next 1920. The tests read from x where a
  // window has landed.
  host.fire('displays.changed', { displays: [display(1, 0), display(2, 1920)] });
  const guarded = guardedWindows({ isOsSessionEnding: () => false });
  const small = setupPipHandlers(ground, guarded);
  setupPresentationHandlers(ground, guarded);
  return {
    ...{ ...made, clock, guarded, small },
    // Relies on the desktop listing windows in order of creation, so it has to be called before
    // anything else opens one.
    newest(): Window {
      const window = desktop.windows.all().at(-1);
      if (window === undefined) throw new Error('There is no window.');
      return window;
    },
    heard: (channel: string) => told().filter(sent => sent.channel === channel),
  };
}

it('a small window stands in the corner, above the others until it is let down', async () => {
  const { page, newest, host } = await rig();
  expect(await page.request('pip:open', { ...PANEL, width: 100 })).toEqual({
    id: 'notes',
    created: true,
  });
  const window = newest();
  // The width 100 is raised to 320. The right edge is 1576 + 320 = 1896 and the lower one 656 +
  // 360 = 1016, both 24 inside the work area of 1920 by 1040.
  expect(window.bounds()).toEqual({ x: 1576, y: 656, width: 320, height: 360 });
  page.send('pip:set-always-on-top', 'notes', 1);
  page.send('pip:set-always-on-top', 'notes', false);
  const pinned = host.asked('window.set').map(({ alwaysOnTop }) => alwaysOnTop);
  // The message took 1 as true, while the request below refuses `yes` for the same option: opening
  // checks the type, and the later switch does not.
  expect([host.asked('window.create').at(-1)?.alwaysOnTop, pinned]).toEqual([true, [true, false]]);
  expect(await page.request('pip:open', { ...PANEL, alwaysOnTop: 'yes' })).toMatchObject({
    error: 'Invalid options',
  });
});

// On Linux the workspace leaves full screen and is maximized in its place; on Windows it stays as
// it was.
it.each<[NodeJS.Platform, boolean]>([
  ['linux', false],
  ['win32', true],
])('on %s the workspace stays in full screen below a small window: %s', async (platform, stays) => {
  const { page, newest, main } = await rig(platform);
  main.setFullScreen(true);
  await allSettled();
  await page.request('pip:open', PANEL);
  // The change takes several turns of the host, so the state is polled and not read once.
  await expect.poll(() => [main.isFullScreen(), main.isMaximized()]).toEqual([stays, !stays]);
  await expect.poll(() => newest().isFocused()).toBe(true);
});

it('comes back from the taskbar when its room is chosen', async () => {
  const { page, newest } = await rig();
  await page.request('pip:open', PANEL);
  const window = newest();
  // Choosing a small window works by a focus message and by opening its id again; both have to
  // bring back a minimized one.
  for (const choose of [
    () => page.send('pip:focus', 'notes'),
    () => void page.request('pip:open', PANEL),
  ]) {
    window.minimize();
    await allSettled();
    choose();
    await allSettled();
    expect(window.isMinimized()).toBe(false);
  }
});

it('a sixth small window takes the place of the oldest', async () => {
  const { page, heard } = await rig();
  // Each open is awaited, so the letters are also the order of age and `a` is the one to go.
  for (const id of 'abcdef') await page.request('pip:open', { ...PANEL, id });
  await allSettled();
  expect(await page.request('pip:list')).toEqual([...'bcdef']);
  expect(heard('pip:closed')).toEqual([{ channel: 'pip:closed', values: ['a'] }]);
});

it('closes no small window over its work but at a lock', async () => {
  const { page, newest, host, guarded, small } = await rig();
  await page.request('pip:open', PANEL);
  const window = newest();
  await allSettled();
  guarded.guardOf(speaking(window))?.arm(true);
  // The armed guard turns this close into a question, so the window is still there when the others
  // open.
  window.close();
  // With `notes` that makes six for five places. The oldest holds work, so `b`, the next in age,
  // goes instead.
  for (const id of 'bcdef') await page.request('pip:open', { ...PANEL, id });
  await allSettled();
  expect(await page.request('pip:list')).toEqual(['notes', ...'cdef']);
  expect(guarded.pages()).toEqual([window.page]);
  expect(host.sentTo(window.page).at(-1)?.channel).toBe('detached:close-requested');
  // The way taken at a lock overrules the guard, and the window closes although its question was
  // never answered.
  small.closeWindows?.();
  await allSettled();
  expect(window.isDestroyed()).toBe(true);
});

it('tells a small window that it stands on a display of another scale', async () => {
  const { page, newest, host, clock } = await rig();
  await page.request('pip:open', PANEL);
  const window = newest();
  await allSettled();
  // An x of 2000 lies on the second display, whose scale factor is 2. The page is told after the
  // clock has moved on by 150 ms.
  const bounds = { ...window.bounds(), x: 2000 };
  const state = { visible: true, minimized: false, maximized: false, fullScreen: false };
  host.fire('window.changed', { window: window.id, state: { ...state, bounds, focused: true } });
  await clock.advance(150);
  expect(host.sentTo(window.page)).toContainEqual({
    channel: 'display:scale-factor-changed',
    values: [{ scaleFactor: 2, reason: 'move' }],
  });
});

it('presents one page at a time, and a late end of the first says nothing of the second', async () => {
  const { page, newest, host, heard } = await rig();
  const present = (displayId?: number) =>
    page.request('present:start', { route: '/present', ...(displayId && { displayId }) });
  expect(await present(2)).toEqual({ started: true });
  const first = newest();
  expect(first.bounds()).toEqual(display(2, 1920).bounds);
  let close = () => {};
  // Keeps the first presentation from closing until the test calls `close`, so it ends after the
  // second has started.
  host.reply('page.ask-to-close', () => new Promise(resolve => (close = () => resolve(true))));
  // There is no display 7, and the presentation starts on the primary one at x 0 instead of
  // failing.
  await present(7);
  const second = newest();
  expect(second.bounds().x).toBe(0);
  await allSettled();
  // The first window goes now. One closing message in all has been sent, so the workspace does not
  // take the second for ended.
  close();
  await allSettled();
  expect([first.isDestroyed(), second.isDestroyed(), heard('presentation:closed').length]).toEqual([
    true,
    false,
    1,
  ]);
  host.reply('page.ask-to-close', () => true);
  host.from(second.page).send('present:stop');
  await allSettled();
  expect(second.isDestroyed()).toBe(true);
  // A fraction is refused as an option, unlike the whole number 7 above, which merely names no
  // display.
  expect(await present(1.5)).toEqual({ started: false, error: 'Invalid options' });
});

it('ends with its display, and nobody but the two pages concerned ends it', async () => {
  const { page, newest, host, ground } = await rig();
  await page.request('present:start', { route: '/present', displayId: 2 });
  const window = newest();
  await allSettled();
  const other = ground.desktop.windows.create({ width: 9, height: 9, page: OTHER });
  // The other window shows the very address of the presentation, so its stop must be turned down
  // by who the page is and not by where it is.
  await other.page.load(window.page.url());
  host.from(other.page).send('present:stop');
  await allSettled();
  expect(window.isDestroyed()).toBe(false);
  // The display being presented on disappears, and the window closes rather than moving to the one
  // that is left.
  host.fire('displays.changed', { displays: [display(1, 0)] });
  await allSettled();
  expect(window.isDestroyed()).toBe(true);
});

it('asks each time before it ends over the work of its page, also beside the next', async () => {
  // The platform is macOS here because the test reads the simple full-screen state, which exists
  // there.
  const { page, newest, host, guarded } = await rig('darwin');
  await page.request('present:start', { route: '/present' });
  const window = newest();
  await allSettled();
  const guard = guarded.guardOf(speaking(window));
  guard?.arm(true);
  const own = host.from(window.page);
  // The third step starts a second presentation, so the fourth comes from a page that has already
  // been replaced but still holds its window.
  for (const end of [
    () => own.send('present:stop'),
    () => own.send('present:stop'),
    () => void page.request('present:start', { route: '/present', displayId: 2 }),
    () => own.send('present:stop'),
  ]) {
    // Messages are counted from here, so each step has to bring exactly one new question of its
    // own.
    const before = host.sentTo(window.page).length;
    end();
    await allSettled();
    const asked = host.sentTo(window.page).slice(before);
    expect(asked.map(({ channel }) => channel)).toEqual(['detached:close-requested']);
    // The page decides to stay, which settles the question; otherwise the next step would find it
    // pending and send none.
    guard?.stay();
    expect(window.isSimpleFullScreen()).toBe(true);
  }
});

it('names the displays as a person chooses among them', async () => {
  const { page } = await rig();
  // The work area is taken out of the expected value. toMatchObject compares named fields alone,
  // so the second display is checked by its id.
  const { workArea: _, ...first } = display(1, 0);
  expect(await page.request('present:list-displays')).toMatchObject([first, { id: 2 }]);
});
