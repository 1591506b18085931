/*
 * Checks from the outside, by the requests that reach a played site, which pages and service
 * workers still run after a lock. A page or worker that asks steadily leaves a trail in the site's
 * visits, and each check counts the part of that list after a remembered length. The steady
 * requests of a page that may go on also serve as the clock: only while they keep arriving does
 * silence from a worker mean anything. Both tests share the site and its visits.
 */
import { afterAll, expect, test } from 'vitest';
import { openPlayedWeb } from '../../development/web/played-web.ts';
import { realViews } from './real-views.ts';

const web = await openPlayedWeb();
afterAll(web.close);
const { site, open, views, setEpoch } = await realViews({ web });

const DOCUMENT = 'https://linden.sharepoint.com/sites/team/_layouts/15/Doc.aspx?file=Contract.docx';
/**
 * Visits only grow, so a length taken earlier works as a starting mark: from 40 on, the first 40
 * are left out.
 */
const visitsOf = (path: string, from = 0) =>
  site.visits.slice(from).filter(visit => visit.endsWith(path)).length;

test('a lock takes the workers of pages off the net, but not a document that is still open', async () => {
  const page = await open('worker', site.url('/page'), { partition: 'persist:one' });
  await page.run(`navigator.serviceWorker.register('/asking-worker.js')`);
  await expect.poll(() => visitsOf('/asked-by-worker')).toBeGreaterThan(5);
  const document = await open('document', DOCUMENT, {
    ...{ editorKind: 'word', partition: 'persist:m365' },
  });
  const saved = site.url('/saved');
  await document.run(`setInterval(() => fetch('${saved}', { mode: 'no-cors' }), 50)`);
  await expect.poll(() => visitsOf('/saved')).toBeGreaterThan(5);

  setEpoch(null);
  views().closeViews?.();
  // What was on its way may still arrive.
  const onItsWay = site.visits.length;
  await expect.poll(() => visitsOf('/saved', onItsWay)).toBeGreaterThan(5);
  const from = site.visits.length;
  // At one request every 50 ms, 21 of them take about a second, in which a living worker would
  // have asked too.
  await expect.poll(() => visitsOf('/saved', from)).toBeGreaterThan(20);
  expect(visitsOf('/asked-by-worker', from)).toBe(0);

  setEpoch(2);
  // With an epoch set again the worker asks once more, so closing the views had not ended it for
  // good.
  await expect.poll(() => visitsOf('/asked-by-worker', from)).toBeGreaterThan(0);

  // The lock itself ends it: it would have the processor for minutes.
  setEpoch(null);
  views().lock?.();
  setEpoch(3);
  const since = site.visits.length;
  await expect.poll(() => visitsOf('/saved', since)).toBeGreaterThan(20);
  // Counts anew after a first stretch of 21 requests, so that what the worker sent before its end
  // isn't held against the lock.
  const later = site.visits.length;
  await expect.poll(() => visitsOf('/saved', later)).toBeGreaterThan(20);
  expect(visitsOf('/asked-by-worker', later)).toBe(0);
});

test('a lock also ends the worker of a page that hangs as it is to be printed', async () => {
  const page = await open('printed', site.url('/page'), { partition: 'persist:two' });
  // The first test left visits of the same path, so only those after this mark show that this
  // worker runs.
  const before = site.visits.length;
  await page.run(`navigator.serviceWorker.register('/asking-worker.js');
    onbeforeprint = () => { document.title = 'printing'; for (;;); }`);
  await expect.poll(() => visitsOf('/asked-by-worker', before)).toBeGreaterThan(5);
  // Not awaited, since the endless loop in onbeforeprint holds it up; the catch keeps a later
  // failure from becoming an unhandled rejection.
  page.printToPdf().catch(() => {});
  await expect.poll(() => page.title()).toBe('printing');

  setEpoch(null);
  views().closeViews?.();
  views().lock?.();
  setEpoch(4);
  const other = await open('other', site.url('/other'), { partition: 'persist:three' });
  const since = site.visits.length;
  // Without no-store an answer from the cache could stand in for a request, and the site would
  // count too few.
  await other.run(`setInterval(() => fetch('/saved', { cache: 'no-store' }), 50)`);
  await expect.poll(() => visitsOf('/saved', since)).toBeGreaterThan(20);
  expect(visitsOf('/asked-by-worker', since)).toBe(0);
});
