/*
 * Plays the host's side of a page: tests fire its events, or ask its questions and read the
 * boolean answer, then check promises, listeners and the loading state. A page numbers its loads
 * from 1 in the order they are asked for, and the host's events name that number.
 */
import { expect, test } from 'vitest';
import { ANYWHERE, testDesktop } from '../support/desktop.ts';

async function onePage() {
  const made = await testDesktop();
  const { page } = made.desktop.windows.create({
    ...{ width: 400, height: 300 },
    page: { rule: ANYWHERE },
  });
  return { ...made, page };
}

test('a load resolves when the page has loaded and is no navigation of the page', async () => {
  const { page } = await onePage();
  const told: string[] = [];
  page.on('will-navigate', () => told.push('will-navigate'));
  page.on('did-start-navigation', url => told.push(`start ${url}`));
  page.on('did-navigate', url => told.push(`at ${url}`));
  await page.load('https://a.test/');
  expect(told).toEqual(['start https://a.test/', 'at https://a.test/']);
  expect([page.url(), page.isLoading()]).toEqual(['https://a.test/', false]);
});

test('a load that another one replaces ends as cancelled, whatever the page did in between', async () => {
  const { host, page } = await onePage();
  // With this reply the host tells nothing by itself, so the test decides the order of all events.
  host.reply('page.load', () => null);
  const [first, second] = [page.load('https://a.test/'), page.load('https://b.test/')];
  const start = (url: string, load: number | null) =>
    host.fire('page.started', { page: page.id, url, load });
  // A null load marks a navigation the page began itself. Its finish on the next line must settle
  // neither promise.
  start('https://own.test/', null);
  host.fire('page.finished', { page: page.id });
  start('https://a.test/', 1);
  host.fire('page.failed', { page: page.id, code: -3, url: 'https://a.test/' });
  await expect(first).rejects.toMatchObject({ errno: -3, url: 'https://a.test/' });
  start('https://b.test/', 2);
  expect(page.isLoading()).toBe(true);
  host.fire('page.finished', { page: page.id });
  await second;
  expect(page.isLoading()).toBe(false);
});

test('a load without another document ends, and what the page loads itself goes on', async () => {
  const { host, page } = await onePage();
  host.reply('page.load', () => null);
  host.fire('page.started', { page: page.id, url: 'https://own.test/', load: null });
  const [held, place] = [page.load('https://a.test/'), page.load('https://own.test/#place')];
  // Load 1 led to no document and is rejected as cancelled; load 2 is already there, as a place
  // within the document, and resolves. Neither may end the loading of the page's own document.
  host.fire('page.load-ended', { page: page.id, load: 1, isThere: false });
  host.fire('page.load-ended', { page: page.id, load: 2, isThere: true });
  await expect(held).rejects.toMatchObject({ errno: -3 });
  await place;
  expect(page.isLoading()).toBe(true);
  host.fire('page.finished', { page: page.id });
  expect(page.isLoading()).toBe(false);
});

test('a listener keeps a page where it is, and later listeners know', async () => {
  const { host, page } = await onePage();
  const go = (mainFrame: boolean, redirectedFrom: string | null = null) =>
    host.question('page.navigate', {
      ...{ page: page.id, url: 'https://b.test/' },
      ...{ mainFrame, redirectedFrom },
    });
  expect(go(true)).toBe(true);
  const seen: boolean[] = [];
  page.on('will-navigate', event => event.preventDefault());
  page.on('will-frame-navigate', event => seen.push(event.defaultPrevented));
  // The first is stopped by `will-navigate`. The second is in a subframe, which that event leaves
  // out, so it passes. The third is a redirect and raises neither event, which is why `seen` has
  // two entries: true, then false.
  expect([go(true), go(false), go(true, 'https://a.test/')]).toEqual([false, true, true]);
  expect(seen).toEqual([true, false]);
  page.on('will-redirect', event => event.preventDefault());
  expect(go(true, 'https://a.test/')).toBe(false);
});

test.each([true, false])('an address of another program is loaded nowhere', async mainFrame => {
  const { host, page } = await onePage();
  const asked = { page: page.id, url: 'mailto:a@b.test', mainFrame, redirectedFrom: null };
  // No listener is registered, so the refusal comes from the address alone, in the main frame and
  // in others.
  expect(host.question('page.navigate', asked)).toBe(false);
});

test('a page that asks to stay stays, unless a listener overrules it', async () => {
  const { host, page } = await onePage();
  // The answer says whether the page may be left, so false keeps it. Here `preventDefault`
  // overrules the page's refusal and lets it go, the reverse of its effect on a navigation.
  expect(host.question('page.leave', { page: page.id })).toBe(false);
  page.on('unload-refused', event => event.preventDefault());
  expect(host.question('page.leave', { page: page.id })).toBe(true);
});
