/*
 * Drives windows, pages, views, sessions, downloads and channels of a real desktop against a small
 * local server and checks what the page and the main side each get to know. The server answers
 * most paths with a page titled by its own path, so a title tells what was loaded; a few paths
 * redirect, hold back a file or never answer. `visits` and `files` collect requests across all
 * tests, which makes the order of the download tests matter. Listeners are attached before the act
 * that sets them off, and a poll waits for whatever has no promise of its own.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { serve } from '../../development/http.ts';
import type { Page } from '../../src/platform/pages.ts';
import type { Window } from '../../src/platform/windows.ts';
import { systemClock, wait } from '../../src/shared/timers.ts';
import { outcomeOf } from './page-acts.ts';
import { realDesktop } from './real-desktop.ts';
import { watchPoint } from './watched-point.ts';

const { desktop, bridgeScript, xdotool } = realDesktop();

/**
 * The click handler changes the title, so a test can tell that the page was touched.
 */
const STAYING = `<script>
  onclick = () => { document.title = 'touched'; };
  onbeforeunload = event => { event.preventDefault(); return 'stay'; };
</script>`;
/** Each sends a file to whoever has begun to download it. */
const files: (() => void)[] = [];
const visits: string[] = [];
const { origin: site, close } = await serve((request, response) => {
  visits.push(request.url ?? '');
  // The request stays open, so a page that waits for it does not finish loading.
  if (request.url === '/unanswered') return;
  if (request.url === '/moved') {
    response.writeHead(302, { location: '/forbidden' }).end();
    return;
  }
  // Headers go out at once and the body only when the stored function is called. For '/file?one'
  // the text is 'one' and the length 3; the length counts characters, so the text must be plain
  // ASCII.
  if (request.url?.startsWith('/file')) {
    const [, text = ''] = request.url.split('?');
    response.writeHead(200, { 'content-type': 'application/zip', 'content-length': text.length });
    response.flushHeaders();
    files.push(() => response.end(text));
    return;
  }
  response.setHeader('content-type', 'text/html; charset=utf-8');
  response.end(`<title>${request.url}</title>${request.url === '/staying' ? STAYING : ''}`);
});
afterAll(close);

const SIZE = { width: 600, height: 400 };
/**
 * Resolves with the window only after the page has loaded, and rejects if the loading does.
 */
const shown = (url: string, options = {}) => {
  const window = desktop.windows.create({ ...SIZE, page: options });
  return window.page.load(url).then(() => window);
};
/** Clicks into the window; answers the title that the page has then. */
function touch(window: Window, page = window.page) {
  // The title may be read before the click has been handled, so callers poll this, and each poll
  // clicks again.
  const { x, y } = window.bounds();
  xdotool('mousemove', x + 50, y + 50, 'click', 1);
  return page.title();
}
const pathOf = (page: Page) => new URL(page.url()).pathname;

test('a bridge asks, is told and reads before the first script, and values keep their kinds', async () => {
  // Seven UTF-16 units, 100,000 times: a long text with letters beyond Latin and surrogate pairs.
  const text = 'שלום 😀'.repeat(100_000);
  // JSON would not keep these: bytes become a plain object, an undefined property vanishes and -0
  // turns into 0.
  const sent = [new Uint8Array([1, 255]), { absent: undefined, none: null, text }, -0];
  const heard = vi.fn();
  desktop.channels.answerRead('language', ({ senderFrame }) => `${senderFrame.top} he`);
  // Sends back what came and adds the values once more, so they cross in both directions and
  // `heard` gets them twice.
  desktop.channels.handle('echo', (_, ...values) => [...values, ...sent]);
  desktop.channels.on('heard', (event, ...values) => heard(event.senderFrame.url, ...values));
  const { page } = await shown(`${site}/bridge`, { bridgeScript });

  await page.run(`document.title = door.read('language');
    door.on('told', (...values) => door.request('echo', ...values)
      .then(answer => door.send('heard', ...answer)))`);
  // 'true he' shows that the read was answered at once, to the top frame.
  await expect.poll(() => page.title()).toBe('true he');
  page.send('told', ...sent);
  await expect.poll(() => heard.mock.calls).toEqual([[`${site}/bridge`, ...sent, ...sent]]);
});

test('a page learns nothing of its bridge from the frames inside it', async () => {
  const { page } = await shown(`${site}/curious`, { bridgeScript });
  // The page swaps the event functions of the frame's window before its document comes. A bridge
  // that set itself up in the frame through them would leave names in `heard`, and one that showed
  // itself would make `door` more than undefined.
  await page.run(`
    const heard = [];
    const frame = document.body.appendChild(document.createElement('iframe'));
    // The window of a frame stays when its first page comes, and with it what was changed there.
    frame.contentWindow.addEventListener = name => heard.push(name);
    frame.contentWindow.dispatchEvent = ({ type }) => heard.push(type);
    frame.onload = () => {
      document.title = 'heard ' + [...heard, typeof frame.contentWindow.door].join();
    };
    frame.src = '/frame'`);
  await expect.poll(() => page.title()).toBe('heard undefined');
});

test('cookies are told with their cause before they are set, with no page there yet', async () => {
  const { cookies } = desktop.sessions.fromPartition('cookies');
  const told = vi.fn();
  cookies.on('changed', ({ name, value }, cause, removed) => told(name, value, cause, removed));
  // Takes the calls out after reading them, so each step sees only its own. Nothing is polled: the
  // news must have come by the time the change is done.
  const tellsOf = async (work: Promise<void>) => {
    await work;
    return told.mock.calls.splice(0);
  };
  const cookie = { url: site, name: 'token', httpOnly: true, sameSite: 'strict' } as const;
  const added = ['token', 'a', 'explicit', false];
  expect(await tellsOf(cookies.set({ ...cookie, value: 'a' }))).toEqual([added]);
  // An overwrite is told as two changes, first the old value going and then the new one coming.
  expect(await tellsOf(cookies.set({ ...cookie, value: 'b' }))).toEqual([
    ['token', 'a', 'overwrite', true],
    ['token', 'b', 'explicit', false],
  ]);
  // Also where it stays as it is.
  expect(await tellsOf(cookies.set({ ...cookie, value: 'b' }))).toEqual([
    ['token', 'b', 'overwrite', true],
    ['token', 'b', 'explicit', false],
  ]);
  const removed = ['token', 'b', 'explicit', true];
  expect(await tellsOf(cookies.remove(site, 'token'))).toEqual([removed]);
});

test('a session forgets all that its pages have stored, and goes on as it was', async () => {
  const session = desktop.sessions.fromPartition('persist:forgetful');
  session.setUserAgent('Forgetful/1.0');
  const first = await shown(`${site}/first`, { session });
  await first.page.run(`document.cookie = 'kept=1; max-age=999'; localStorage.kept = 1;
    indexedDB.open('kept').onsuccess = () => { document.title = 'stored'; }`);
  await expect.poll(() => first.page.title()).toBe('stored');
  // Clearing is refused while a page of the session is open, and the cookie is still there. After
  // that window is destroyed the same call succeeds.
  await expect(session.clearData()).rejects.toThrow();
  expect(await first.page.value('document.cookie')).toBe('kept=1');
  first.destroy();
  await session.clearData();

  const { page } = await shown(`${site}/second`, { session });
  // The databases are listed asynchronously, so the result goes through the title. '["",0,0]'
  // means no cookie, no stored item and no database.
  const found = `indexedDB.databases().then(all => {
    document.title = JSON.stringify([document.cookie, localStorage.length, all.length]); })`;
  await page.run(found);
  await expect.poll(() => page.title()).toBe('["",0,0]');
  // What was set on the session itself is no stored data and has to survive the clearing.
  expect(await page.value('navigator.userAgent')).toBe('Forgetful/1.0');
});

test('a page that is not slowed down goes on as if it were seen', async () => {
  const window = await shown(`${site}/recording`);
  const isHidden = () => window.page.value('document.hidden');
  // Set before hiding, so that the page does not learn of it. Switched on again, the page is told
  // that it is hidden.
  window.page.setBackgroundThrottling(false);
  window.hide();
  await expect.poll(() => window.isVisible()).toBe(false);
  expect(await isHidden()).toBe(false);
  window.page.setBackgroundThrottling(true);
  await expect.poll(isHidden).toBe(true);
});

test('a page goes only where it may, redirects included', async () => {
  const { page } = await shown(`${site}/start`);
  const refuse = vi.fn((event: { url: string; preventDefault(): void }) => {
    if (event.url.endsWith('/forbidden')) event.preventDefault();
  });
  page.on('will-navigate', refuse);
  page.on('will-redirect', refuse);

  // '/forbidden' is refused as a navigation. '/moved' passes that question and is refused when its
  // redirect names '/forbidden', so both end with the same last address.
  for (const path of ['/forbidden', '/moved']) {
    await page.run(`location.href = '${path}'`);
    await expect.poll(() => refuse.mock.lastCall?.[0].url).toBe(`${site}/forbidden`);
    // Forgets the calls of this round, or the next would pass on the old address.
    refuse.mockClear();
  }
  // A load from the main side is held to the same rule for redirects, and its promise tells the
  // refusal.
  await expect(page.load(`${site}/moved`)).rejects.toMatchObject({ errno: -3 });
  expect(pathOf(page)).toBe('/start');
  await page.run(`location.href = '/allowed'`);
  await expect.poll(() => pathOf(page)).toBe('/allowed');
});

test.each(['about:blank', `${site}/overtaken`])(
  'a page that is sent on just as it comes to %s tells when it is there',
  async first => {
    const there = `${site}/there`;
    // Each try waits 2 ms longer than the one before, from 0 to 38, so the second load meets the
    // first at different stages.
    for (let tries = 0; tries < 20; tries += 1) {
      const window = desktop.windows.create({ ...SIZE, show: false, page: { bridgeScript } });
      const { page } = window;
      const told: string[] = [];
      page.on('did-navigate', url => told.push(url));
      page.on('did-finish-load', () => told.push(`loaded ${page.url()}`));
      const begun = new Promise<void>(resolve => page.on('did-start-navigation', () => resolve()));
      // This load may be cut short by the next one, and its rejection is expected.
      page.load(first).catch(() => {});
      await begun;
      await wait(systemClock, 2 * tries);
      await page.load(there);
      // Only the end is compared, since the first page may or may not have been told of before.
      // The address must come before the news that it has loaded.
      expect(told.slice(-2)).toEqual([there, `loaded ${there}`]);
      window.destroy();
    }
  },
);

test('a page is asked also right after it was sent back and while it still loads', async () => {
  const { page } = await shown(`${site}/start`);
  const wanted: string[] = [];
  page.on('will-navigate', event => {
    wanted.push(event.url);
    event.preventDefault();
  });
  // Adds a history entry without loading anything, so going back stays within the same document.
  await page.run(`history.pushState(null, '', '/inside')`);
  await expect.poll(() => pathOf(page)).toBe('/inside');
  page.back();
  await expect.poll(() => pathOf(page)).toBe('/start');
  const refused = new Promise(resolve => page.on('did-fail-load', resolve));
  await page.run(`location.replace('/forbidden')`);
  await refused;
  // Neither the new entry nor the way back was asked about, only the real navigation after them.
  expect(wanted).toEqual([`${site}/forbidden`]);

  // The script navigates while its own document is still being parsed. The load may fail for that
  // reason, so only the question is checked.
  await page.load(`data:text/html,<script>location = '${site}/early'</script>`).catch(() => {});
  await expect.poll(() => wanted).toContain(`${site}/early`);
});

test('a page gets what is its own, however long the main side was busy before it said so', async () => {
  const session = desktop.sessions.fromPartition('busy');
  session.setRequestFilter(({ url }) => {
    // Nobody wakes this wait, so it blocks the main thread for its full five seconds before the
    // request is let through.
    if (url.endsWith('/part')) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 5000);
    return true;
  });
  const { page } = await shown(`${site}/whole`, { session });
  expect(await outcomeOf(page, `fetch('/part').then(part => part.text())`)).toContain('/part');
});

test('the clipboard is open to a page that may use it, and to no frame from elsewhere', async () => {
  const session = desktop.sessions.fromPartition('copying');
  session.setPermissionHandler(
    ({ permission, requestingUrl }) =>
      permission.startsWith('clipboard-') && requestingUrl === site,
  );
  const { page } = await shown(`${site}/copying`, { session });
  // The engine lets only a focused page use the clipboard.
  page.focus();
  const copy = `navigator.clipboard.writeText('copied').then(() => navigator.clipboard.readText())`;
  const copied = () => outcomeOf(page, copy);
  await expect.poll(copied).toBe('copied');

  const frame = (url: string) =>
    page.run(`document.body.appendChild(document.createElement('iframe')).src = '${url}'`);
  await frame(`${site}/inner`);
  // A blank frame takes the origin of the page that made it, so it does not count as foreign.
  await frame('about:blank');
  await expect.poll(copied).toBe('copied');
  // The same server under another host name is another origin. While such a frame is there, the
  // page itself is refused as well.
  await frame(`${site.replace('127.0.0.1', 'localhost')}/foreign`);
  await expect.poll(copied).toBe('NotAllowedError');

  // Loading anew removes the frames, and with them the reason for the refusal.
  await page.load(`${site}/again`);
  await expect.poll(copied).toBe('copied');
});

test('a page may do something only as often as it was allowed, and no answer is written down', async () => {
  const session = desktop.sessions.fromPartition('persist:asking');
  let asked = 0;
  // The counter moves only for notifications, so the first such request is granted and the second
  // is not.
  session.setPermissionHandler(({ permission }) => permission === 'notifications' && ++asked === 1);
  const { page } = await shown(`${site}/asking`, { session });
  const ask = () => outcomeOf(page, 'Notification.requestPermission()');
  expect(await ask()).toBe('granted');
  await page.load(`${site}/again`);
  // A remembered 'granted' would show here, since the origin and the session are the same as
  // before.
  expect(await ask()).toBe('denied');
  // The partition is a persistent one, so an answer that was kept would have a file to go to.
  const kept = readdirSync(desktop.application.folder('userData'), { recursive: true });
  expect(kept.filter(path => String(path).includes('permissions'))).toEqual([]);
});

test('no sign-in that a page leaves to the engine passes by the rules of its session', async () => {
  const session = desktop.sessions.fromPartition('signing-in');
  // Lets through the page alone. A request for the provider would have to reach the server by a
  // way that this filter does not see.
  session.setRequestFilter(({ url }) => url === `${site}/signing-in`);
  const { page } = await shown(`${site}/signing-in`, { session });
  const provider = `{ clientId: '1', configURL: '${site}/provider' }`;
  await page.run(`navigator.credentials.get({ identity: { providers: [${provider}] } })`);
  // That something does not happen can only be seen by waiting; two seconds give the engine time
  // to ask.
  await new Promise(resolve => setTimeout(resolve, 2000));
  expect(visits.filter(url => /provider|well-known/.test(url))).toEqual([]);
});

test('downloads of two sessions at once each go where the main side says', async () => {
  const begin = async (text: string) => {
    const session = desktop.sessions.fromPartition(text);
    // A name in Hebrew also checks that paths beyond ASCII survive.
    const path = join(desktop.application.folder('userData'), `הורדה ${text}`);
    // The path is set inside the event handler, before the download goes on. The file is read when
    // 'done' comes, so it has to be complete by then.
    const done = new Promise(resolve =>
      session.on('download', (_, item) => {
        item.setSavePath(path);
        item.on('done', how => resolve([how, item.totalBytes(), readFileSync(path, 'utf8')]));
      }),
    );
    const { page } = await shown(`${site}/start`, { session });
    await page.run(`location.href = '/file?${text}'`);
    return done;
  };
  const done = Promise.all(['one', 'another'].map(begin));
  // Neither body is sent until both downloads have begun, so they really overlap. The count of 2
  // needs `files` to be empty before, so no earlier test may ask for a file.
  await expect.poll(() => files).toHaveLength(2);
  for (const send of files) send();
  expect(await done).toEqual([
    ['completed', 3, 'one'],
    ['completed', 7, 'another'],
  ]);
});

test('a view lies over the page, moves between windows alive and outlives them', async () => {
  const [first, second] = [await shown(`${site}/first`), await shown(`${site}/second`)];
  const view = desktop.views.create({ background: '#FF0000' });
  await view.page.load(`${site}/view`);
  first.addView(view);
  view.setBounds({ x: 10, y: 20, width: 200, height: 100 });
  // The page's own measure shows that the bounds have reached it.
  await expect.poll(() => view.page.value('[innerWidth, innerHeight]')).toEqual([200, 100]);

  // A reload would wipe this global, so finding it later proves that the same document lived on.
  await view.page.run('window.kept = 1');
  second.addView(view);
  first.destroy();
  second.destroy();
  expect(await view.page.value('window.kept')).toBe(1);
  // The view outlives both windows, so it has to be destroyed by itself.
  view.destroy();
});

test('a view is seen only when it is wanted, and asked whether it may close', async () => {
  const window = await shown(`${site}/staying`);
  const view = desktop.views.create({});
  await view.page.load(`${site}/staying`);
  view.setBounds({ x: 0, y: 0, width: 600, height: 400 });
  // Hidden before it is added, so the click at the same place must go through to the window's
  // page.
  view.setVisible(false);
  window.addView(view);
  await expect.poll(() => touch(window)).toBe('touched');
  expect(view.page.title()).toBe('/staying');
  view.setVisible(true);
  await expect.poll(() => touch(window, view.page)).toBe('touched');

  // The page has been touched by now, so its wish to stay counts. The listener added next
  // overrules it, and asking alone destroys nothing.
  expect(await view.page.askToClose()).toBe(false);
  view.page.on('unload-refused', event => event.preventDefault());
  expect(await view.page.askToClose()).toBe(true);
  expect(view.page.isDestroyed()).toBe(false);
  window.destroy();
});

test('a view is seen also in a window above which another stood', async () => {
  const window = await shown(`${site}/beneath`);
  const above = desktop.windows.create({ width: 300, height: 200, parent: window });
  // Loading makes sure that the upper window has really had a page before it goes.
  await above.page.load(`${site}/above`);
  above.destroy();
  const view = desktop.views.create({ background: '#FF0000' });
  view.setBounds({ x: 0, y: 0, width: 600, height: 400 });
  window.addView(view);
  await view.page.load(`data:text/html,<body bgcolor=red>`);
  const { x, y } = window.bounds();
  const seen = watchPoint(x + 50, y + 50);
  await expect.poll(() => seen.at(-1)).toBe('#ff0000');
  window.destroy();
  view.destroy();
});

test('a page that asks to stay holds its window until it is overruled', async () => {
  const window = await shown(`${site}/staying`);
  // The engine lets nobody stay on a page that nobody has touched.
  await expect.poll(() => touch(window)).toBe('touched');

  // This listener only takes note. Without preventDefault the page's refusal stands and the window
  // stays open.
  const refused = new Promise<void>(resolve => window.page.on('unload-refused', () => resolve()));
  window.close();
  await refused;
  expect(window.isDestroyed()).toBe(false);

  window.page.on('unload-refused', event => event.preventDefault());
  // Asks whether the window is gone before closing it again, so that no destroyed window is
  // closed.
  const closed = () => {
    if (!window.isDestroyed()) window.close();
    return window.isDestroyed();
  };
  await expect.poll(closed).toBe(true);
});

test('a page that hangs is told until it answers', async () => {
  const { page } = await shown(`${site}/hanging`);
  const told: string[] = [];
  page.on('unresponsive', () => told.push('hangs'));
  page.on('responsive', () => told.push('answers'));
  // Earlier tests have left functions in `files`, so the place of this request is noted before it
  // is made.
  const asked = files.length;
  // A synchronous request stops the page's script until the server answers, which is what makes it
  // hang.
  const ask = `const asked = new XMLHttpRequest(); asked.open('GET', '/file?late', false);`;
  page.run(`${ask} asked.send()`).catch(() => {});
  await expect.poll(() => told).toEqual(['hangs']);
  // Sends the held body, so the request ends and the page can answer again.
  files[asked]?.();
  await expect.poll(() => told).toEqual(['hangs', 'answers']);
});

test('a page prints, shows itself and survives its own crash', async () => {
  const window = await shown(`${site}/paper`);
  // Reads the signature at the start of the file. A PNG begins with one byte that is no text,
  // hence the slice for it.
  const text = (bytes: Uint8Array, end: number) => Buffer.from(bytes.subarray(0, end)).toString();
  expect(text(await window.page.printToPdf(), 5)).toBe('%PDF-');
  expect(text(await window.page.capture(), 4).slice(1)).toBe('PNG');

  const gone = new Promise(resolve => window.page.on('process-gone', resolve));
  window.page.endProcess();
  // The page object outlives its process, so it can load again afterwards.
  expect(await gone).toBe('killed');
  await window.page.load(`${site}/again`);
  expect(window.page.title()).toBe('/again');
});

/**
 * Listens before ending the process, so the news cannot be missed, and returns only when it has
 * come.
 */
async function crash(page: Page) {
  const gone = new Promise(resolve => page.on('process-gone', resolve));
  page.endProcess();
  await gone;
}

test('of a page that crashes while it still loads nothing else is told after that', async () => {
  const { page } = desktop.windows.create({ width: 600, height: 400 });
  const told: string[] = [];
  page.on('did-finish-load', () => told.push('finished'));
  page.on('process-gone', () => told.push('gone'));
  // The image is never answered, so the title is there while the load is still under way.
  page.load(`data:text/html,<title>early</title><img src="${site}/unanswered">`).catch(() => {});
  await expect.poll(() => page.title()).toBe('early');
  await crash(page);
  await page.load(`${site}/again`);
  // The single 'finished' belongs to the second load; one from the crashed page would stand in the
  // list too.
  expect(told).toEqual(['gone', 'finished']);
});

test('after each crash a page from outside has the scripts that every such page is given', async () => {
  const { page } = await shown(`${site}/falling`);
  // A page that lacks them has the engine's own alert.
  const isGiven = () => page.value(`!String(alert).includes('[native code]')`);
  const given: unknown[] = [];
  // Three rounds load the same path again and the fourth a new one, as with '/elsewhere-3', so
  // both kinds of return after a crash are met.
  for (let times = 0; times < 20; times += 1) {
    await crash(page);
    await page.load(site + (times % 4 === 3 ? `/elsewhere-${times}` : pathOf(page)));
    given.push(await isGiven());
  }
  expect(given).not.toContain(false);
});

test('after a crash a page and all later ones have their bridge', async () => {
  const heard: unknown[] = [];
  desktop.channels.on('alive', (_, path) => heard.push(path));
  // Without its bridge the page sends nothing and the poll below runs out, instead of an error
  // ending the script.
  const speak = (page: Page) => page.run('window.door?.send("alive", location.pathname)');
  const paths = ['/one', '/two', '/three', '/four'];
  for (const path of paths) {
    const { page, destroy } = await shown(`${site}/first`, { bridgeScript });
    await crash(page);
    // Opening a local file between the crashes makes the page change from the site to a file and
    // back.
    await page.loadFile(bridgeScript);
    await crash(page);
    await page.loadFile(bridgeScript);
    await page.load(site + path);
    await speak(page);
    await expect.poll(() => heard).toContain(path);
    destroy();
  }
});
