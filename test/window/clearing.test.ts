/*
 * Fills the storage of real pages from an outside site, clears it in various ways and looks at
 * what is left. `STORE` writes one thing of each kind and `LOOK` sums up the remains in one line,
 * so a single comparison covers them all. Site and desktop are shared by the tests; those that
 * need a storage of their own name a session for it. Other tests follow the way back of a closed
 * page, the cache of the net and the files on the disk.
 */
import { spawnSync } from 'node:child_process';
import { afterAll, expect, test } from 'vitest';
import type { StorageKind } from '../../src/platform/sessions.ts';
import { openOutsideSite } from './outside-site.ts';
import { outcomeOf } from './page-acts.ts';
import { realDesktop } from './real-desktop.ts';

const site = await openOutsideSite();
const { desktop } = realDesktop(site.trustIn, undefined, site.ways);
afterAll(site.close);

const ALL: readonly StorageKind[] = ['cookies', 'local', 'databases', 'workers', 'caches'];
/**
 * Says 'stored' only when each step is done. The database stays open in a global name, so clearing
 * has to succeed against a connection in use. It may run again on the same page, as the test does
 * after the first clearing.
 */
const STORE = `(async () => {
  document.cookie = 'kept=1; max-age=999';
  document.cookie = 'shared=1; max-age=999; domain=example.com';
  localStorage.kept = 1;
  await new Promise(done => {
    const asked = indexedDB.open('kept');
    asked.onupgradeneeded = () => asked.result.createObjectStore('kept');
    asked.onsuccess = () => done(open = asked.result);
  });
  await (await caches.open('kept')).put('/kept', new Response('kept'));
  const { root } = await new Promise(done => webkitRequestFileSystem(TEMPORARY, 1, done));
  await new Promise(done => root.getFile('kept', { create: true }, done));
  await navigator.serviceWorker.register('/worker.js');
  return 'stored';
})()`;
const FILES = `new Promise(done => webkitRequestFileSystem(TEMPORARY, 1, ({ root }) =>
  root.createReader().readEntries(done)))`;
/**
 * The names of the cookies, then the counts of local entries, databases, temporary files, caches
 * and workers. 'kept shared,1,1,1,1,1' is everything, ',0,0,0,0,0' nothing.
 */
const LOOK = `Promise.all([indexedDB.databases(), ${FILES}, caches.keys(),
  navigator.serviceWorker.getRegistrations()]).then(found => {
    const cookies = document.cookie.split('; ').map(cookie => cookie.split('=')[0]).sort().join(' ');
    return [cookies, localStorage.length, ...found.map(all => all.length)].join();
  })`;

test.each(['persist:kept', 'forgotten'])(
  'what the pages of the session "%s" have stored goes while they live',
  async partition => {
    const session = desktop.sessions.fromPartition(partition);
    const open = async (host: string) => {
      const { page } = desktop.windows.create({ width: 300, height: 200, page: { session } });
      await page.load(site.url('/page', host));
      return page;
    };
    // Two hosts under one domain: each has its own storage, but both see the cookie set for
    // example.com.
    const [one, other] = [await open('one.example.com'), await open('other.example.com')];
    const store = () => Promise.all([one, other].map(page => outcomeOf(page, STORE)));
    const found = async () => [await outcomeOf(one, LOOK), await outcomeOf(other, LOOK)];

    expect(await store()).toEqual(['stored', 'stored']);
    // With an origin, only what belongs to that host is cleared; the neighbour keeps its five
    // counts.
    await session.clearStored(ALL, new URL(one.url()).origin);
    // A cookie that a site shares with its neighbours is theirs too.
    expect(await found()).toEqual(['shared,0,0,0,0,0', 'kept shared,1,1,1,1,1']);
    await store();
    // Without an origin all hosts are meant. The temporary files go with these two kinds, while
    // cookies, caches and workers stay.
    await session.clearStored(['local', 'databases']);
    expect(await found()).toEqual(['kept shared,0,0,0,1,1', 'kept shared,0,0,0,1,1']);
    await session.clearStored(ALL);
    expect(await found()).toEqual([',0,0,0,0,0', ',0,0,0,0,0']);
  },
);

test('a page that hangs when it is closed keeps nothing', async () => {
  const session = desktop.sessions.fromPartition('persist:hanging');
  const open = async () => {
    const window = desktop.windows.create({ width: 300, height: 200, page: { session } });
    await window.page.load(site.url('/page'));
    return window;
  };
  const hanging = await open();
  expect(await outcomeOf(hanging.page, STORE)).toBe('stored');
  // Never returns, so the page cannot answer anything from here on. The promise is not awaited,
  // and its failure when the page goes is swallowed.
  hanging.page.run('for (;;);').catch(() => {});
  // The engine cannot let go of a page that it was told to print.
  hanging.page.printToPdf().catch(() => {});
  // Lets one turn of the event loop pass, so that both orders can be on their way before the
  // window is destroyed.
  await new Promise(setImmediate);
  hanging.destroy();
  await session.clearData();
  // A new page in the same session is asked, as the old one can no longer answer.
  expect(await outcomeOf((await open()).page, LOOK)).toBe(',0,0,0,0,0');
});

test.each([true, false])(
  'the way of a closed page is forgotten with the rest: %s',
  async isCleared => {
    const session = desktop.sessions.fromPartition('persist:left');
    const view = desktop.views.create({ session });
    // Two pages in a row give the view a way back from /two to /one.
    for (const path of ['/one', '/two']) await view.page.load(site.url(path));
    // The way is kept under a name, and the view below takes it up by the same name. Clearing must
    // happen between the two.
    view.destroy({ keptAs: 'tab' });
    if (isCleared) await session.clearData();
    const { page, destroy } = desktop.views.create({ session });
    await page.load(site.url('/two'), { resumes: 'tab' });
    // A fresh view with one page has nowhere to go back to, so true can come only from the way
    // that was kept.
    expect(page.canGoBack()).toBe(!isCleared);
    destroy();
  },
);

test('what was kept of the net is asked for anew', async () => {
  const { page } = desktop.windows.create({ width: 300, height: 200 });
  await page.load(site.url('/page'));
  const ask = () => outcomeOf(page, `fetch('/lasting').then(answer => answer.text())`);
  // Counts only requests that reached the site: the second answer came from the cache and leaves
  // the count at 1.
  const visits = () => site.visits.filter(visit => visit.endsWith('/lasting')).length;
  expect(await ask()).toBe('lasting');
  expect(await ask()).toBe('lasting');
  expect(visits()).toBe(1);
  await page.session.clearCache();
  expect(await ask()).toBe('lasting');
  expect(visits()).toBe(2);
});

test('what a page shows lies nowhere on the disk', async () => {
  const session = desktop.sessions.fromPartition('persist:read');
  // The page shows one text and stores another. The stored one is expected on the disk and serves
  // as proof that the search looks in the right place.
  site.serve('/letter', `<p>Dear Dana<script>localStorage.kept = 'is stored'</script>`);
  const window = desktop.windows.create({ width: 300, height: 200, page: { session } });
  await window.page.load(site.url('/letter'));
  // grep ends with 0 only where it found the text, taken literally, in some file below the folder.
  const holds = (text: string) =>
    spawnSync('grep', ['-rqF', text, desktop.application.folder('sessionData')]).status === 0;
  // By then the engine has written all that it would.
  await expect.poll(() => holds('is stored'), { timeout: 60_000 }).toBe(true);
  // Means something only after the poll above: before the engine has written, no text would be
  // found at all.
  expect(holds('Dear Dana')).toBe(false);
});
