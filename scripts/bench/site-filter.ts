/*
 * Measures what screening requests costs, first inside real page loads and then by itself. A local
 * server offers a page with many scripts, which is loaded in turn in a session with a request
 * filter and in one without. The filter judges a made-up address for each request and adds up the
 * time this takes, which gives the share of a load spent deciding. Afterwards the same judging
 * runs in a bare loop to give a rate per second.
 */
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { serve } from '../../development/http.ts';
import { createSettingsStores } from '../../src/main/page-gate/settings-stores.ts';
import { getLocalUnsafeUrlCategory } from '../../src/main/web-safety/local-filter-lists.ts';
import { screenFilterRequest } from '../../src/main/web-safety/request-screening.ts';
import { createSiteFilter } from '../../src/main/web-safety/site-filter.ts';
import { createDesktop } from '../../src/platform/desktop.ts';
import type { Session } from '../../src/platform/sessions.ts';
import { createWindowHost, windowHostPrograms } from '../../src/platform/window-host.ts';
import { memoryKeyStore } from '../../test/support/memory-key-store.ts';
import { BUILD } from '../build.mjs';
import { startVirtualDisplay } from '../display.mjs';
import { inTurns, median, msOf, tell } from '../measure.ts';

const REQUESTS = 100;
const LOADS = 31;
const DECISIONS = 50_000;
/**
 * Shared by the page loads and the bare loop, so that the second doesn't repeat addresses of the
 * first. It must be set before the first request reaches the filter.
 */
let judged = 0;

const folder = tmpdir();
const siteFilter = createSiteFilter({
  stores: createSettingsStores({ folder, packaged: false, log: console.error }),
  categoryOf: getLocalUnsafeUrlCategory,
});
siteFilter.refreshLists();

const display = await startVirtualDisplay();
process.env.DISPLAY = display.name;
const host = createWindowHost(windowHostPrograms(join(BUILD, 'window-host')));
const desktop = createDesktop({
  host,
  facts: { name: 'Bench', version: '1', packaged: false, resources: folder },
  keyStore: memoryKeyStore(),
});
desktop.application.setFolder('userData', folder);
// Allows every address, because a session without such a rule can't connect to any.
desktop.sessions.on('created', session => session.setPeerJudge(() => true));
await desktop.application.whenReady();

const { origin, close } = await serve((request, response) => {
  const isPage = request.url === '/';
  // The page itself is one request, so it names only 99 scripts, `/0` to `/98`, to reach 100.
  const scripts = Array.from({ length: REQUESTS - 1 }, (_, at) => `<script src="/${at}"></script>`);
  response.setHeader('content-type', isPage ? 'text/html' : 'text/javascript');
  // Otherwise later loads could take the scripts from the cache and ask for fewer.
  response.setHeader('cache-control', 'no-store');
  response.end(isPage ? scripts.join('') : '');
});

const screened = desktop.sessions.fromPartition('screened');
const unscreened = desktop.sessions.fromPartition('unscreened');
let decidingMs = 0;
// The real request isn't what is judged, and the answer is `true` whatever the judging says. Both
// sessions therefore load the same content, and only the time for deciding differs.
screened.setRequestFilter(() => {
  const start = performance.now();
  judgeNewAddress();
  decidingMs += performance.now() - start;
  return true;
});
/**
 * The window is made once, when this is called; only the function that it returns is timed, so no
 * load pays for opening a window.
 */
const loadIn = (session: Session) => {
  const { page } = desktop.windows.create({ width: 800, height: 600, page: { session } });
  return () => msOf(() => page.load(`${origin}/`));
};
await tell(`load a page with ${REQUESTS} requests`, async () => {
  const times = await inTurns(LOADS, {
    screened: loadIn(screened),
    unscreened: loadIn(unscreened),
  });
  // If deciding took 320 ms over all 31 + 1 loads, that is 10 ms for each; with a screened median
  // of 100 ms, the share is 10.0 %.
  const [withScreening, without] = [median(times.screened), median(times.unscreened)];
  // The first load, which doesn't count, decided too.
  const share = (100 * decidingMs) / (LOADS + 1) / withScreening;
  return (
    `${withScreening.toFixed(0)} ms, ${without.toFixed(0)} ms unscreened; ` +
    `deciding takes ${share.toFixed(1)} % of it`
  );
});
// The loop below needs only the filter, so the host, the server and the display are gone before it
// is timed.
host.end();
await close();
await display.stop();

await tell('judge addresses', async () => {
  const start = performance.now();
  for (let decision = 0; decision < DECISIONS; decision += 1) judgeNewAddress();
  const seconds = (performance.now() - start) / 1000;
  return `${(DECISIONS / seconds).toFixed(0)} a second`;
});

/** All that is asked about one request, and never the same one: a known answer would cost nothing. */
function judgeNewAddress() {
  judged += 1;
  const url = `https://static.example.com/assets/article-${judged}.js?width=1200&q=${judged}`;
  screenFilterRequest({ url, type: 'other' }, siteFilter);
}
