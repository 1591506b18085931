/*
 * Tests the panels that a workspace page takes out into windows of their own. `detachedRig` sets
 * up the handlers on a test ground with a manual clock, and the tests speak to them as pages do,
 * through `page` for the workspace and `host.from` for a panel. A panel is opened by request,
 * entered in the shared table, and may then arm a guard that turns a close into a question to its
 * page. Most further tests follow how that guard, the limit of eight panels, a lost page or a fold
 * back decides which windows go. Much of this finishes in later turns, so allSettled() is awaited
 * before results are read.
 */
import { expect, it } from 'vitest';
import { detachedTable } from '../../../src/main/page-windows/detached-table.ts';
import { setupDetachedHandlers } from '../../../src/main/page-windows/detached-windows.ts';
import { guardedWindows } from '../../../src/main/page-windows/guarded-windows.ts';
import type { Window } from '../../../src/platform/windows.ts';
import { LOCAL_ORIGIN } from '../../../src/shared/contracts/local-constants.ts';
import { allSettled, manualClock } from '../../support/manual-clock.ts';
import { pageGround } from '../../support/page-ground.ts';

const PANEL = { id: 'notes', route: '/panel/notes', title: 'Notes', panelMeta: { room: 'notes' } };

/** The workspace's page, and whatever it takes out of itself. */
async function detachedRig() {
  const clock = manualClock();
  const made = await pageGround({ clock });
  const { ground, host, page, desktop } = made;
  const table = detachedTable();
  const hosts = new Set<Window>();
  const destroyed: number[] = [];
  // The guard asks through the closure, so endSession() takes effect on windows that are already
  // open.
  let isEnding = false;
  const guarded = guardedWindows({ isOsSessionEnding: () => isEnding });
  const module = setupDetachedHandlers(ground, {
    table,
    views: {
      registerManagedBrowserHostWindow(window) {
        hosts.add(window);
        return () => void hosts.delete(window);
      },
      destroyManagedBrowserViewsForWindow: id => void destroyed.push(id),
    },
    guarded,
  });
  // The reply says created: true for a panel that already stands as well, so a test has to compare
  // windows to know whether a new one was made.
  async function open(options: object = {}): Promise<Window> {
    const wanted = { ...PANEL, ...options };
    expect(await page.request('detached:open', wanted)).toEqual({ id: wanted.id, created: true });
    await allSettled();
    const window = table.entries.get(wanted.id)?.window;
    if (window === undefined) throw new Error('No window opened.');
    return window;
  }
  return {
    ...{
      ...made,
      clock,
      table,
      guarded,
      module,
      hosts,
      destroyed,
      open,
      windows: desktop.windows.all,
    },
    endSession: () => {
      isEnding = true;
    },
    /** What a further window's page heard of one kind. */
    heard: (window: Window, channel: string) =>
      host.sentTo(window.page).filter(sent => sent.channel === channel).length,
    /** The person presses the window's button. */
    async close(window: Window) {
      // close() gives no result, so the window is inspected after the turn has settled. False
      // means that a guard has held it.
      window.close();
      await allSettled();
      return window.isDestroyed();
    },
  };
}

it('opens a panel in the middle of the screen, lists it, and only brings forward what stands', async () => {
  const { open, page, windows, host, hosts, table } = await detachedRig();
  const window = await open({ width: 10, height: 400.4 });
  // The width 10 is raised to 400, and the height 400.4 is rounded to 400. The centre is then 760
  // + 200 = 960 and 320 + 200 = 520, the middle of an area of 1920 by 1040.
  expect(window.bounds()).toEqual({ x: 760, y: 320, width: 400, height: 400 });
  expect(host.asked('page.load').at(-1)?.headers).toEqual({
    'Cache-Control': 'no-cache',
    Pragma: 'no-cache',
  });
  expect([await open({ title: 'Other' }), hosts.has(window)]).toEqual([window, true]);
  // Two windows in all, the workspace's and the one panel: the second open made none.
  expect([windows().length, await page.request('detached:list')]).toEqual([2, ['notes']]);
  const own = host.from(window.page);
  expect(await own.request('detached:get-meta')).toEqual({
    title: 'Notes',
    panelMeta: { room: 'notes' },
  });
  // The answers depend on who asks: a panel gets an empty list, and the workspace's page has no
  // panel details of its own.
  expect([await own.request('detached:list'), await page.request('detached:get-meta')]).toEqual([
    [],
    null,
  ]);
  await expect(own.request('detached:open', PANEL)).rejects.toThrow(/untrusted sender/);
  // The sender is the panel's real page, but the frame reports another origin, so knowing the page
  // is not enough to trust the call.
  const frame = { senderFrame: { url: '', origin: 'https://a.example', top: true } };
  expect(table.isTrustedDetachedSender({ sender: window.page, ...frame })).toBe(false);
});

// NaN has the type number, so the size needs a check for being finite besides the check of its
// type.
it.each([
  ['no letters of an id', { id: 'a b' }],
  ['a width in words', { width: '900' }],
  ['no finite height', { height: Number.NaN }],
  ['too much to keep', { panelMeta: 'a'.repeat(262_143) }],
])('refuses options with %s', async (_, options) => {
  const { page, windows } = await detachedRig();
  expect(await page.request('detached:open', { ...PANEL, ...options })).toEqual({
    id: null,
    created: false,
    error: 'Invalid options',
  });
  expect(windows()).toHaveLength(1);
});

it('opens nothing but pages of the workspace, and lets none lead elsewhere', async () => {
  const { page, windows, open, host } = await detachedRig();
  // An attachment that the page shows has the page's own origin.
  for (const route of ['https://a.example/', `blob:${LOCAL_ORIGIN}/0b4ac3b0`]) {
    await expect(page.request('detached:open', { ...PANEL, route })).rejects.toThrow(
      /does not match app origin/,
    );
  }
  expect(windows()).toHaveLength(1);
  const window = await open();
  const leads = (url: string) =>
    host.question('page.navigate', {
      ...{ page: window.page.id, url, mainFrame: true, redirectedFrom: null },
    });
  // Even the address the panel already shows is refused; of these three, just the sign-in page may
  // be loaded in its place.
  const ways = ['https://a.example/', window.page.url(), `${LOCAL_ORIGIN}/sign-in`];
  expect(ways.map(leads)).toEqual([false, false, true]);
});

it('a ninth panel takes the place of the oldest one that holds no work', async () => {
  const { open, page, host, table, told } = await detachedRig();
  const all: Window[] = [];
  for (let count = 0; count < 8; count += 1) all.push(await open({ id: `${count}` }));
  for (const [at, window] of all.entries()) {
    // Every panel but number 1 arms its guard, so number 1 is the oldest that may go, although
    // number 0 is older.
    if (at !== 1) host.from(window.page).send('detached:set-close-guard', true);
  }
  const ninth = await open({ id: '8' });
  await allSettled();
  expect(all.map(window => window.isDestroyed())).toEqual(all.map((_, at) => at === 1));
  expect(told()).toContainEqual({ channel: 'detached:closed', values: ['1'] });
  // With the ninth guarded too, all eight places hold work. The next request is then refused and
  // no window is closed for it.
  host.from(ninth.page).send('detached:set-close-guard', true);
  expect(await page.request('detached:open', { ...PANEL, id: '9' })).toEqual({
    ...{ id: '9', created: false, error: 'Too many detached windows' },
  });
  expect(table.entries.size).toBe(8);
});

it('a panel that made room goes without taking the next one of its name along', async () => {
  const { open, host, table } = await detachedRig();
  for (let count = 0; count < 8; count += 1) await open({ id: `${count}` });
  const answers: ((mayGo: boolean) => void)[] = [];
  // The host's close question stays open until the test answers it, so a window that must go
  // lingers while others are opened.
  host.reply('page.ask-to-close', () => new Promise(answer => answers.push(answer)));
  await open({ id: '8' });
  // The name `0` is taken again while the old window of that name has still to close. Its late end
  // must not remove the new entry from the table.
  const next = await open({ id: '0' });
  for (const answer of answers) answer(true);
  await allSettled();
  expect(table.entries.get('0')?.window).toBe(next);
});

it('asks a guarded page once before it closes, and closes when it says so or says nothing', async () => {
  const { open, host, close, heard, clock, destroyed, hosts } = await detachedRig();
  const window = await open();
  const own = host.from(window.page);
  const asked = () => heard(window, 'detached:close-requested');
  own.send('detached:set-close-guard', true);
  // The second close finds the question still unanswered and does not send it again, hence a count
  // of 1.
  expect([await close(window), await close(window), asked()]).toEqual([false, false, 1]);
  own.send('detached:reject-close');
  // The page refused, so the timer of that question must be gone: a full 45 seconds later the
  // window still stands. The next close then asks afresh, which makes 2.
  await clock.advance(45_000);
  await allSettled();
  expect([window.isDestroyed(), await close(window), asked()]).toEqual([false, false, 2]);
  // The wait is checked to the millisecond: at 44,999 the window stands, and at 45,000 silence
  // counts as consent. Its host entry is then released and its views are destroyed once.
  await clock.advance(44_999);
  await allSettled();
  expect(window.isDestroyed()).toBe(false);
  await clock.advance(1);
  await allSettled();
  expect([window.isDestroyed(), hosts.size, destroyed]).toEqual([true, 0, [window.id]]);

  const next = await open();
  host.from(next.page).send('detached:set-close-guard', true);
  await close(next);
  // With a yes from the page the window goes without any move of the clock.
  host.from(next.page).send('detached:confirm-close');
  await allSettled();
  expect(next.isDestroyed()).toBe(true);
});

// In the first row the page sends 1 and not false: a value other than true disarms the guard. The
// other rows leave the guard armed and overrule it.
it.each<[string, (rig: Awaited<ReturnType<typeof detachedRig>>, window: Window) => void]>([
  [
    'its page has let go',
    ({ host }, { page }) => host.from(page).send('detached:set-close-guard', 1),
  ],
  ['a quit was approved', ({ guarded }) => guarded.free(true)],
  ['the computer logs the person out', ({ endSession }) => endSession()],
  ['the workspace locks', ({ module }) => module.closeWindows?.()],
])('closes a guarded window without a question when %s', async (_, happens) => {
  const rig = await detachedRig();
  const window = await rig.open();
  rig.host.from(window.page).send('detached:set-close-guard', true);
  // This makes sure that the guard was really armed, since a close without a question would
  // otherwise prove nothing.
  expect(rig.guarded.pages()).toEqual([window.page]);
  happens(rig, window);
  expect([await rig.close(window), rig.heard(window, 'detached:close-requested')]).toEqual([
    true,
    0,
  ]);
});

it('loads a lost page anew, and closes the window of one that is lost again', async () => {
  const { open, host, clock, guarded } = await detachedRig();
  const window = await open();
  host.from(window.page).send('detached:set-close-guard', true);
  const lose = async () => {
    host.fire('page.gone', { page: window.page.id, reason: 'crashed', code: 1 });
    await allSettled();
  };
  await lose();
  expect([window.isDestroyed(), window.page.isCrashed()]).toEqual([false, false]);
  // The new page has no work yet.
  expect(guarded.pages()).toEqual([]);
  // The second loss comes 59 seconds after the first. This time the page is not loaded again,
  // which keeps a page that crashes on every load from going round for ever.
  await clock.advance(59_000);
  await allSettled();
  await lose();
  expect(window.isDestroyed()).toBe(true);
});

it('folds back with where it is and what it showed from outside', async () => {
  const { open, host, told, main } = await detachedRig();
  const window = await open();
  // The workspace is hidden first, so that its being visible at the end shows that folding back
  // brings it up.
  main.hide();
  // The title of 513 characters is dropped while its tab stays, and the unknown field `secret` is
  // not handed on. With two tabs, the index 99 is brought down to 1.
  const tab = { nativeHostId: 'a', url: 'https://a.example/', title: 'a'.repeat(513), secret: 1 };
  host.from(window.page).send('detached:set-close-guard', true);
  host.from(window.page).send('detached:reattach', '/panel/notes?at=1#b', {
    tabs: [tab, { ...tab, title: 'A' }],
    activeIndex: 99,
  });
  await allSettled();
  const { nativeHostId, url } = tab;
  const handoff = {
    tabs: [
      { nativeHostId, url },
      { nativeHostId, url, title: 'A' },
    ],
    activeIndex: 1,
  };
  // The order matters to the workspace's page: it hears where the panel was before it hears that
  // the panel is closed. The armed guard asks nothing here.
  expect(told()).toEqual([
    {
      channel: 'detached:reattached',
      values: [{ room: 'notes', url: '/panel/notes?at=1#b', handoff }],
    },
    { channel: 'detached:closed', values: ['notes'] },
  ]);
  expect(main.isVisible()).toBe(true);
});

// A bad address or hand-off costs the state but not the fold back. One broken tab discards the
// whole hand-off, unlike an overlong title, which costs just the title.
it.each([
  ['from elsewhere', 'https://a.example/', null],
  ['of an attachment', `blob:${LOCAL_ORIGIN}/0b4ac3b0`, null],
  ['with a broken tab', '', { tabs: [{ nativeHostId: 'a', url: '' }] }],
  ['with too many tabs', '', { tabs: Array(33).fill({ nativeHostId: 'a', url: 'b:' }) }],
])('folds back without a state %s', async (_, address, handOff) => {
  const { open, host, told } = await detachedRig();
  const window = await open();
  host.from(window.page).send('detached:reattach', address, handOff);
  // Read without waiting, since the message to the workspace goes out while the panel's call is
  // being handled.
  expect(told()[0]?.values).toEqual([{ room: 'notes' }]);
});

it('stays where it is when there is no workspace to fold back into', async () => {
  const { open, host, main } = await detachedRig();
  const window = await open();
  // Closing the panel now would lose what it shows, as nobody is left to take it over.
  main.destroy();
  host.from(window.page).send('detached:reattach');
  await allSettled();
  expect(window.isDestroyed()).toBe(false);
});

it('comes up where it stood last, on a display that is still there', async () => {
  const { open, close, clock, host } = await detachedRig();
  const stood = { x: 100, y: 50, width: 700, height: 500 };
  const first = await open();
  first.setBounds(stood);
  host.fire('window.changed', {
    window: first.id,
    state: {
      ...{ bounds: stood, visible: true, focused: true },
      ...{ minimized: false, maximized: false, fullScreen: false },
    },
  });
  // The move is reported through the host, and the clock runs on before the close, which gives a
  // delayed save of the place time to happen.
  await clock.advance(400);
  await allSettled();
  await close(first);
  // The route has another query this time, and the place is found all the same.
  const second = await open({ route: '/panel/notes?other' });
  expect(second.bounds()).toEqual(stood);
});
