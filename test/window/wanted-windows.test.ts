/*
 * Tests the windows that pages open for themselves, from a refused one to one whose opener
 * crashes. A page on a real desktop opens a window by script during a real key press, and its
 * 'wanted-window' event lets the test create a window with that event as wantedBy, or leave it.
 * The link between both pages is then tried from either side: by opener, by writing, by moving the
 * address and by closing. The last tests end one side at a bad moment and check that the rest
 * still answers.
 */
import { afterAll, expect, test, vi } from 'vitest';
import type { Page } from '../../src/platform/pages.ts';
import type { Window } from '../../src/platform/windows.ts';
import { processesBelow, signalAll } from '../support/processes.ts';
import { openOutsideSite } from './outside-site.ts';
import { realDesktop } from './real-desktop.ts';

const site = await openOutsideSite();
const { desktop, xdotool } = realDesktop(site.trustIn, undefined, site.ways);
afterAll(site.close);

const SIZE = { width: 500, height: 400 };

/** What a page does when the person presses a key, as only then it may open a window. */
async function onKey(page: Page, script: string) {
  // The handler removes itself first, so the script runs once even if the poll below sends more
  // keys. The flag is reset for each use on the same page.
  await page.run(`pressed = false;
    onkeydown = () => { onkeydown = null; pressed = true; ${script} }`);
  await expect
    .poll(() => {
      page.focus();
      xdotool('key', 'a');
      return page.value('pressed');
    })
    .toBe(true);
}

test('a wanted window becomes one that its page knows as its own, or nothing', async () => {
  const { page } = desktop.windows.create(SIZE);
  await page.load(site.url('/links'));
  const wanted = vi.fn();
  // This listener only notes the address and creates nothing, so the wanted window comes to
  // nothing.
  page.on('wanted-window', ({ url }) => wanted(url));
  // No key was pressed for it, so open gives null, and the address is missing from the calls
  // checked below.
  await page.run(`made = open('/unasked')`);
  expect(await page.value('made')).toBeNull();
  // A click made by script doesn't count as the person's either, even with ctrl, and it leaves no
  // call behind.
  await page.run(`document.querySelector('#new-window')
    .dispatchEvent(new MouseEvent('click', { ctrlKey: true }))`);
  const press = () => onKey(page, `document.querySelector('#popup').click()`);
  await press();
  // The page does get an object for its window, but one that reads as closed since nobody took it
  // up.
  await expect.poll(() => page.value('made.closed')).toBe(true);
  expect(wanted.mock.calls).toEqual([[site.url('/linked')]]);

  let popup: Window | undefined;
  const went: string[] = [];
  // Added beside the first listener. It runs anew for each wanted window, so popup is the latest
  // one from here on.
  page.on('wanted-window', wantedBy => {
    popup = desktop.windows.create({ ...SIZE, page: { wantedBy } });
    // Both listeners are set in the same turn in which the window is created, so its first
    // navigation isn't missed.
    popup.page.on('did-start-navigation', url => went.push(`to ${url}`));
    popup.page.on('did-finish-load', () => went.push('there'));
  });
  await press();
  await expect.poll(() => went).toEqual([`to ${site.url('/linked')}`, 'there']);
  expect(popup?.page.title()).toBe('/linked');
  // From here the link is tried in both directions: the new page reaches its opener, then the
  // opener closes the window, which must destroy it on the desktop too.
  await popup?.page.run(`opener.document.title = 'spoken to'`);
  await expect.poll(() => page.title()).toBe('spoken to');
  await page.run('made.close()');
  await expect.poll(() => popup?.isDestroyed()).toBe(true);

  await onKey(page, `made = open('about:blank'); made.document.write('written');`);
  await expect.poll(() => popup?.page.value('document.body.innerText')).toBe('written');
  // Its words are those of the site that has written it. Engines before 2025 let no such page ask.
  if (Number(await page.value('/Chrome.(\\d+)/.exec(navigator.userAgent)[1]')) > 122) {
    // The timeout lets run() finish before confirm() blocks the page; otherwise the test would
    // wait for an answer that it has yet to give.
    await popup?.page.run(`setTimeout(() => { document.title = 'heard ' + confirm('May I?'); })`);
    // Return goes to whatever has the focus, so it is pressed again until the title shows that
    // confirm() gave true.
    const answer = () => {
      popup?.page.focus();
      xdotool('key', 'Return');
      return popup?.page.title();
    };
    await expect.poll(answer, { interval: 1000 }).toBe('heard true');
  }
  await page.run(`made.location = '/titles'`);
  await expect.poll(() => popup?.page.title()).toBe('First');
});

test.each([
  [`open('').location = '/titles'`, 'First'],
  [`open('').document.write('written')`, 'written'],
  [`open('/titles').document.write('written')`, 'written'],
])('a page has what it wants in its window at once: %s', async (script, content) => {
  const { page } = desktop.windows.create(SIZE);
  await page.load(site.url('/links'));
  let popup: Window | undefined;
  // Each script goes on using the new window in the same turn as open(), so the window must be
  // usable before anything has loaded in it.
  page.on('wanted-window', wantedBy => {
    popup = desktop.windows.create({ ...SIZE, page: { wantedBy } });
  });
  await onKey(page, script);
  // The page at /titles is known by its title. A written page has none, so its text is read
  // instead.
  await expect
    .poll(() => popup?.page.value('document.title || document.body.innerText'))
    .toBe(content);
});

test.each(['outside', 'other'])(
  'a window that leaves its opener at once for %s has no more memory than others',
  async name => {
    const { page } = desktop.windows.create(SIZE);
    await page.load(site.url('/links'));
    let popup: Window | undefined;
    const went: string[] = [];
    page.on('wanted-window', wantedBy => {
      popup = desktop.windows.create({ ...SIZE, page: { wantedBy } });
      popup.page.on('did-navigate', url => went.push(url));
    });
    // The same page is asked for under two hosts, one for each case.
    const apart = site.url('/apart', `${name}.example.com`);
    await onKey(page, `open('/titles').location = '${apart}'`);
    await expect.poll(() => popup?.page.title()).toBe('apart');
    // The address given last has to win over /titles, which open() asked for just before.
    expect(went.at(-1)).toBe(apart);
    // Never written to, it takes none of the computer's.
    const held = await popup?.page.value(`(held => {
      try {
        while (held.length < 20) held.push(new ArrayBuffer(2 ** 29));
      } catch {}
      return held.length;
    })([])`);
    // Twenty buffers of 2 ** 29 bytes would be 10 GiB. Fewer than ten means that the engine
    // refused before 5 GiB.
    expect(held).toBeLessThan(10);
  },
);

test('a wanted window that goes at once takes nobody along', async () => {
  const { page } = desktop.windows.create(SIZE);
  await page.load(site.url('/links'));
  const wanted: string[] = [];
  page.on('wanted-window', wantedBy => {
    wanted.push(wantedBy.url);
    // The window is destroyed within the event itself, while the page's call to open() may still
    // be under way.
    desktop.windows.create({ ...SIZE, page: { wantedBy } }).destroy();
  });
  await onKey(page, `open('');`);
  expect(wanted).toEqual(['about:blank']);
  // A crash would follow a little later, so the page is asked again after half a second.
  await new Promise(resolve => setTimeout(resolve, 500));
  expect(await page.value('1 + 1')).toBe(2);
});

test.each(['about:blank', '/linked'])(
  'a page that falls as its window %s opens takes nobody along',
  async address => {
    const { page } = desktop.windows.create(SIZE);
    await page.load(site.url('/links'));
    let made = 0;
    page.on('wanted-window', wantedBy => {
      desktop.windows.create({ ...SIZE, page: { wantedBy } });
      made += 1;
    });
    // Keeps the opener inside its script for five seconds after open(), so that it is killed
    // before that script has ended.
    const busy = `for (const end = Date.now() + 5000; Date.now() < end; );`;
    // onKey won't do here, as it reads a value from the page, which can't answer while it is busy.
    // The count kept on this side tells instead that the window was made.
    await page.run(`onkeydown = () => {
    onkeydown = null;
    open('${address}').document.write('written');
    ${busy}
  }`);
    await expect
      .poll(() => {
        // Once the window is there no more keys are sent, as they would only queue up at the busy
        // page.
        if (made === 0) page.focus();
        if (made === 0) xdotool('key', 'a');
        return made;
      })
      .toBe(1);
    await new Promise(resolve => setTimeout(resolve, 500));
    // Of these, the ones to kill have an engine process as parent and none as child. If A started
    // B and B started none, B is taken and A is left.
    const engine = processesBelow(process.pid, 'QtWebEngineProcess');
    // The others start these. In the engine's own sandbox one that another has started does so too.
    const pages = engine.filter(
      page =>
        engine.some(({ pid }) => pid === page.parent) &&
        !engine.some(({ parent }) => parent === page.pid),
    );
    signalAll(pages, 'SIGKILL');
    await expect.poll(() => page.isCrashed()).toBe(true);
    // The same page object must be able to load again after its process has gone.
    await page.load(site.url('/titles'));
    expect(page.title()).toBe('First');
  },
);
