/*
 * Drives one open view from both sides: main.ask plays the workspace page, while host.reply,
 * host.fire and host.question play the browser engine. The tests then compare the events told to
 * the workspace and the requests that reached the engine. Time-dependent searches run on a clock
 * that is moved by hand. The print option tests at the end call their functions directly and need
 * no view.
 */
import { expect, test } from 'vitest';
import {
  sanitizePdfOptions,
  sanitizePrintOptions,
} from '../../../src/main/browser-views/contents/print-options.ts';
import { managedViews } from '../../support/managed-views.ts';

const URL_A = 'https://a.example/';

async function openView(url = URL_A) {
  const all = await managedViews();
  const { main, newest } = all;
  await main.ask('create', { id: 'a', url, partition: 'persist:a' });
  const page = newest();
  // The first load has to be over before events are counted; otherwise its last loading event
  // would turn up in news and upset the exact lists below.
  await expect.poll(() => main.events('a').at(-1)).toMatchObject({ loading: false });
  const before = main.events('a').length;
  return { ...all, page, news: () => main.events('a').slice(before) };
}

test('text is counted where the engine tells no result, unless the page has gone on', async () => {
  const { main, page, host, clock, news } = await openView();
  // The script's answer comes back as text, so '3' has to become the number 3 in the reported
  // matches.
  host.reply('page.run', () => '3');
  const counts = () => host.asked('page.run').filter(({ script }) => script.includes('needle'));
  const { requestId } = (await main.ask('findInPage', 'a', '"quoted"')) as { requestId: number };
  // The count is due 750 ms after the search: at 749 ms no script has been run, and one more
  // millisecond brings the result.
  await clock.advance(749);
  expect(counts()).toEqual([]);
  await clock.advance(1);
  const found = { type: 'found-in-page', requestId, activeMatchOrdinal: 1, matches: 3 };
  expect(news()).toMatchObject([found]);

  const again = (await main.ask('findInPage', 'a', 'text')) as { requestId: number };
  // The engine answers this search itself, so no count may follow. The search after it is cut off
  // by the navigation before its 750 ms are over, which leaves the total at the one count from
  // before.
  host.fire('page.found', { page: page.id, search: again.requestId, active: 2, matches: 5 });
  await main.ask('findInPage', 'a', 'text');
  await main.ask('navigate', 'a', 'https://b.example/');
  await clock.advance(1000);
  expect(counts()).toHaveLength(1);
  expect(news()[1]).toMatchObject({
    requestId: again.requestId,
    activeMatchOrdinal: 2,
    matches: 5,
  });
});

// The order matters here: the count starts at 750 ms, the engine's own result arrives while it is
// running, and only then does the count finish with 9. That 9 has to be dropped, so the news holds
// exactly the two engine results.
test('a text that is counted late takes the place of no later result', async () => {
  const { main, page, host, clock, news } = await openView();
  let isCounted = (_: string) => {};
  host.reply(
    'page.run',
    () =>
      new Promise<string>(resolve => {
        // Keeps the resolver, so that the test decides when the running count ends.
        isCounted = resolve;
      }),
  );
  const find = async (text: string) =>
    ((await main.ask('findInPage', 'a', text)) as { requestId: number }).requestId;
  // The engine tells nothing of a text that the next letter has overtaken.
  await find('appl');
  const found = (search: number, active: number) =>
    host.fire('page.found', { page: page.id, search, active, matches: 2 });
  const whole = await find('apple');
  await clock.advance(750);
  found(whole, 1);
  isCounted('9');
  const next = await find('apple');
  found(next, 2);
  await clock.advance(1000);
  expect(news()).toMatchObject([
    { requestId: whole, activeMatchOrdinal: 1, matches: 2 },
    { requestId: next, activeMatchOrdinal: 2, matches: 2 },
  ]);
});

test('a page that cannot be had is told once by the engine and once by who asked', async () => {
  const { main, page, host, news } = await openView();
  const url = 'https://b.example/';
  // One refused load yields three engine signals. The certificate signal becomes two events, the
  // failure a third with phase 'runtime', and the navigate request adds its own with phase
  // 'navigate'. The request still answers success, so the failure is learned from events alone.
  host.reply('page.load', ({ load }) => {
    host.fire('page.started', { page: page.id, url, load });
    host.fire('page.certificate-refused', { page: page.id, url, text: 'expired' });
    host.fire('page.failed', { page: page.id, url, code: -201 });
    return null;
  });
  expect(await main.ask('navigate', 'a', url)).toEqual({ success: true });
  expect(news().filter(({ type }) => type !== 'loading')).toMatchObject([
    { type: 'certificate-error', error: 'expired' },
    { type: 'failed', errorCode: -2, securityError: 'certificate' },
    { type: 'failed', errorCode: -201, phase: 'runtime', filterDecision: 'allowed', url },
    { type: 'failed', errorCode: -201, phase: 'navigate' },
  ]);
});

test('a place in the page that is shown already is no load that goes on', async () => {
  const { main, page, host, news } = await openView();
  const url = `${page.url()}#place`;
  // The engine ends the load with isThere before it tells of the move within the page. The list
  // below has no event with loading true, so a loading sign is never switched on for a jump to an
  // anchor.
  host.reply('page.load', ({ load }) => {
    host.fire('page.load-ended', { page: page.id, load, isThere: true });
    host.fire('page.went', {
      page: page.id,
      url,
      inPlace: true,
      canGoBack: true,
      canGoForward: false,
    });
    return null;
  });
  expect(await main.ask('navigate', 'a', url)).toEqual({ success: true });
  expect(news()).toMatchObject([
    { type: 'navigated', url },
    { type: 'loading', loading: false, url },
  ]);
});

test('data of one site or of all is forgotten, cookies only where it is wanted', async () => {
  const { main, host, news } = await openView();
  // Without a scope only the origin of the current page is cleared. Cookies are left out only
  // because includeCookies is false; the second request does not mention them and clears them too.
  await main.ask('clearSiteData', 'a', { includeCookies: false });
  await main.ask('clearSiteData', 'a', { scope: 'partition' });
  const others = ['local', 'databases', 'workers', 'caches'];
  expect(host.asked('session.clear-stored')).toMatchObject([
    { origin: 'https://a.example', kinds: others },
    { origin: null, kinds: ['cookies', ...others] },
  ]);
  expect(news()).toMatchObject([{ reason: 'current-origin' }, { reason: 'partition' }]);
});

// The url parameter must decode to a path on the same host. '%2F%2F' gives '//' and '%2F%5C' gives
// '/\', both of which a URL parser reads as the start of another host, so these are not followed.
test.each([
  [
    '/dl/launcher/launcher.html?url=%2F_%23%2Fl%2Fmeetup',
    'https://teams.microsoft.com/_#/l/meetup',
  ],
  ['/dl/launcher/launcher.html?url=%2F%2Fevil.example', null],
  ['/dl/launcher/launcher.html?url=%2F%5Cevil.example', null],
  ['/other/?url=%2F_', null],
])('a meeting that would start its own program at %s', async (path, expected) => {
  const { page, host } = await openView();
  const url = `https://teams.microsoft.com${path}`;
  const asked = { page: page.id, url, mainFrame: false, redirectedFrom: null };
  // False means that the engine must not go there; the view then loads the decoded address itself.
  // In the other rows the navigation is let through and the view keeps its own address.
  expect(host.question('page.navigate', asked)).toBe(expected === null);
  await expect.poll(() => page.url()).toBe(expected ?? URL_A);
});

test('only what is known of a print is passed on, within its limits', () => {
  const plain = { backgrounds: true, landscape: false };
  // Scale 5 is lowered to 2, while a name of 300 characters and a colour that is no boolean are
  // dropped rather than repaired. A silent value of 1 counts as false, since only a real true may
  // skip the dialog.
  expect(
    sanitizePrintOptions({ scaleFactor: 5, deviceName: 'x'.repeat(300), color: 1, silent: 1 }),
  ).toEqual({ ...plain, silent: false, scale: 2 });
  expect(sanitizePrintOptions({ deviceName: ' Office ', color: false })).toEqual({
    ...plain,
    ...{ silent: false, printer: 'Office', colour: false },
  });
  const pdf = { ...plain, ownSize: false };
  // Sizes and ranges that are not recognised vanish without an error: 'a4' is lost because of its
  // lower case, '1;2' because of the semicolon. A scale of 0 is raised to 0.1.
  for (const [options, expected] of [
    [{ pageSize: { width: 250, height: 100 }, pageRanges: '1;2' }, {}],
    [{ pageSize: 'a4', scale: 0 }, { scale: 0.1 }],
    [
      { pageSize: 'A3', pageRanges: ' 1-3, 5 ' },
      { size: 'A3', ranges: '1-3, 5' },
    ],
  ] as const) {
    expect(sanitizePdfOptions(options)).toEqual({ ...pdf, ...expected });
  }
});
