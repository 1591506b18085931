/*
 * Has sites store data in one lasting partition under a lowered bound of 100,000,000 bytes, and
 * checks whose pages are ended and whose storage is emptied. The played host sets the bound before
 * it runs main.py, and the outside site answers under several host names.
 */
import { afterAll, expect, test } from 'vitest';
import { fenceOn } from './fence.ts';
import { openOutsideSite } from './outside-site.ts';
import { outcomeOf } from './page-acts.ts';
import { playedHost, realDesktop } from './real-desktop.ts';

/** With a bound that is reached soon. */
const SCARCE = `
import runpy, sys
sys.path.insert(0, sys.argv[1])
from limits import allowances
allowances.MOST_STORED = 100_000_000
runpy.run_path(sys.argv[1] + "/main.py", run_name="__main__")`;
const site = await openOutsideSite();
const { desktop } = realDesktop(
  around => {
    site.trustIn(around);
    fenceOn(around, site.admitsPeer).fence.applyFilterToPartition('persist:browser');
  },
  undefined,
  site.ways,
  playedHost(SCARCE),
);
afterAll(site.close);

async function pageOf(host: string) {
  const session = desktop.sessions.fromPartition('persist:browser');
  const { page } = desktop.windows.create({ width: 300, height: 200, page: { session } });
  await page.load(site.url('/page', host));
  return page;
}

/**
 * Stores 70,000,000 bytes: under the bound for one name, but 140,000,000 for the two names of
 * example.com together.
 */
const STORE = `caches.open('kept').then(kept => kept.put('/kept', new Response(new Blob([
  new Uint8Array(70_000_000)])))).then(() => 'stored')`;
const LOOK = `caches.keys().then(names => names.length)`;

test('a site that fills the disk loses what it keeps there, under all its names, and no other does', async () => {
  const modest = await pageOf('mail.example.org');
  expect(await outcomeOf(modest, STORE)).toBe('stored');
  // Neither has too much by itself.
  const greedy = [await pageOf('one.example.com'), await pageOf('other.example.com')];
  for (const page of greedy) await page.run(STORE);
  await expect.poll(() => greedy.map(page => page.isCrashed())).toEqual([true, true]);
  // The greedy pages have ended, so a new one has to look. It is asked until the count of caches
  // is 0.
  const later = await pageOf('one.example.com');
  await expect.poll(() => outcomeOf(later, LOOK)).toBe(0);
  expect(await outcomeOf(await pageOf('other.example.com'), LOOK)).toBe(0);
  // The 70,000,000 bytes of example.org are counted apart, so its page lives and still has its one
  // cache.
  expect([modest.isCrashed(), await outcomeOf(modest, LOOK)]).toEqual([false, 1]);
});
