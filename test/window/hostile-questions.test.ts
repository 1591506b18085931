/*
 * Checks that questions and permissions stay with the page they belong to: confirms, alerts and
 * the question about downloads. A fresh page named hostile is opened before each test, and the
 * tests then send it elsewhere, reload it or let it ask. Answers are given by real key presses,
 * and outcomes are read from page titles, request states or download events. Calls that may wait
 * on an open question are left unawaited, so that the test can go on and answer it or watch the
 * page.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import type { Page } from '../../src/platform/pages.ts';
import { askingWordOf, outcomeOf } from './page-acts.ts';
import { realViews } from './real-views.ts';

const { site, open, ask, xdotool } = await realViews();
const BANK = 'bank.example.com';
let hostile: Page;
beforeEach(async () => {
  hostile = await open('hostile', site.url('/hostile'));
});

/**
 * Source of a function that takes a callback. The loadend event comes after success and failure
 * alike, and a request that got no response has status 0.
 */
const ASK = (word: string) => `(done => {
  const asked = new XMLHttpRequest();
  asked.onloadend = () => done('heard ' + asked.status);
  asked.open('GET', '${word}/two/May%20I%3F');
  asked.send();
})`;

/**
 * A sandbox without allow-same-origin gives the frame an opaque origin, so its result has to come
 * back by a message to the parent.
 */
const OF_NOBODY = (word: string) => `new Promise(done => {
  onmessage = ({ data }) => done(data);
  const frame = document.createElement('iframe');
  frame.sandbox = 'allow-scripts';
  frame.srcdoc = ${JSON.stringify(`<script>${ASK(word)}(said => parent.postMessage(said, '*'))</script>`)};
  document.body.append(frame);
})`;

test.each([
  ['another page', (word: string) => `new Promise(${ASK(word)})`],
  ['a frame that belongs to nobody', OF_NOBODY],
])('%s asks nothing above the page of another site', async (_, asking) => {
  // The word is fetched while the page is still on its first site, and is then used from another
  // page.
  const word = await askingWordOf(hostile);
  // By itself: whom the person sends elsewhere asks nothing more anyway.
  await hostile.run(`location = '${site.url('/', BANK)}'`);
  await expect.poll(() => hostile.title()).toBe('/');
  const bounds = { x: 450, y: 100, width: 300, height: 200 };
  const other = await open('other', site.url('/other'), { bounds });
  expect(await outcomeOf(other, asking(word))).toBe('heard 0');
});

test('a page that shows one alert after the other goes where the person sends it', async () => {
  for (const [send, to] of [
    ['reload', site.url('/hostile')],
    ['navigate', site.url('/next')],
    ['back', site.url('/hostile')],
    ['navigate', site.url('/', BANK)],
  ] as const) {
    // The mark lives in the old document. It reads as null only after a new one has replaced it,
    // which tells a reload from a page that merely stayed.
    await hostile.run(`window.isOld = true; setInterval(() => alert('Read'))`);
    await new Promise(resolve => setTimeout(resolve, 1000));
    void ask(send, 'hostile', ...(send === 'navigate' ? [to] : []));
    // A page that cannot answer yet counts as null, and the poll tries again.
    const now = () => hostile.value('[location.href, window.isOld]').catch(() => null);
    await expect.poll(now).toEqual([to, null]);
  }
});

test('what the person lets one site download counts for no other that stands there next', async () => {
  // With other pages of its session nobody would know whose files come late.
  hostile = await open('hostile', site.url('/hostile'), { partition: 'persist:one' });
  const ends: string[] = [];
  // A set, because one file reports progress many times but must count once.
  const begun = new Set<object>();
  const stopHearing = hostile.session.on('download', (_, file) => {
    file.on('progress', () => begun.add(file));
    file.on('done', how => ends.push(how));
  });
  onTestFinished(stopHearing);
  const load = (after: number) =>
    hostile.run(`for (const name of ['a', 'b', 'c']) {
      const href = '/file?after=${after}&name=' + name;
      Object.assign(document.createElement('a'), { href, download: '' }).click();
    }`);
  const answered = (key: string, count: number) => {
    const press = () => {
      hostile.focus();
      xdotool('key', key);
      return ends.length;
    };
    return expect.poll(press, { interval: 1000 }).toBe(count);
  };
  await load(2000);
  // The page moves to the other site before the question about its files is answered.
  await hostile.run(`location = '${site.url('/', BANK)}'`);
  await expect.poll(() => hostile.title()).toBe('/');
  await answered('alt+y', 3);
  // Taking the entries out empties the list, so the next count of three starts from zero.
  expect(ends.splice(0)).toEqual(['completed', 'completed', 'completed']);
  begun.clear();
  await load(0);
  // Whoever is locked out before they answer is told of them too.
  await expect.poll(() => begun.size).toBe(3);
  await answered('Escape', 3);
  expect(ends).toContain('cancelled');
});

const CONFIRM = `document.title = 'heard ' + confirm('May I?')`;
// The script asks while the page still loads, and confirm holds it up until someone answers.
site.serve('/asking', `<script>${CONFIRM}</script>`);

test('a page can ask as soon as it is there, and when the person only goes back in it', async () => {
  const isHeard = async () => {
    const press = () => {
      hostile.focus();
      xdotool('key', 'Return');
      return hostile.title();
    };
    await expect.poll(press, { interval: 1000 }).toBe('heard true');
    // Clears the title, so that the next answer cannot be mistaken for this one.
    await hostile.run(`document.title = ''`);
    await expect.poll(() => hostile.title()).not.toBe('heard true');
  };
  void ask('navigate', 'hostile', site.url('/asking'));
  await isHeard();
  for (const _ of [1, 2, 3]) {
    void ask('reload', 'hostile');
    await isHeard();
  }
  // The added entry belongs to the same document. Going back therefore loads nothing and only
  // fires popstate, whose handler asks.
  await hostile.run(`history.pushState(0, '', '?step'); onpopstate = () => { ${CONFIRM}; }`);
  await expect.poll(() => hostile.canGoBack()).toBe(true);
  void ask('back', 'hostile');
  await isHeard();
});
