/*
 * Lets external pages and the app's own pages share a few renderer processes and checks that
 * limits and forced ends spare the own ones. A page opened with the bridge script is one of the
 * app's own, a page without it is external. The second test uses the pages that the first has put
 * into `own`, so their order matters.
 */
import { afterAll, expect, test } from 'vitest';
import type { Page } from '../../src/platform/pages.ts';
import { MAX_EXTERNAL, memoryLimits } from './memory-limits.ts';
import { openOutsideSite } from './outside-site.ts';
import { realDesktop } from './real-desktop.ts';

const site = await openOutsideSite();
const { desktop, bridgeScript } = realDesktop(
  around => {
    site.trustIn(around);
    // Makes external pages share processes with the app's own pages, as if very many pages were
    // open.
    around.application.switches.append('renderer-process-limit', '3');
  },
  undefined,
  site.ways,
);
afterAll(site.close);

async function show(name: string, page: { readonly bridgeScript?: string } = {}) {
  const window = desktop.windows.create({ width: 900, height: 700, page });
  await window.page.load(site.url(`/${name}`, `${name}.example.org`));
  return window.page;
}

const external: Page[] = [];
const own: Page[] = [];

test("a process that one of the app's own pages uses is neither limited nor killed", async () => {
  // True stands for a process that is held to the limit of external pages.
  const limited = () => memoryLimits().map(limit => limit <= MAX_EXTERNAL);
  external.push(await show('external'));
  await expect.poll(limited).not.toContain(false);
  for (let at = 0; at < 3; at += 1) external.push(await show(`external${at}`));
  // Opens more of the app's own pages until each process has one. Chromium chooses the process at
  // random.
  const limitedWithMore = async () => {
    own.push(await show(`own${own.length}`, { bridgeScript }));
    return limited();
  };
  // Polling is what brings the state about, as each attempt opens another own page. Three times
  // false means that none of the three processes is limited any more.
  await expect.poll(limitedWithMore).toEqual([false, false, false]);

  for (const page of external) {
    page.endProcess();
    // The page counts as crashed although its process may live on for an own page, which must
    // still answer below.
    await expect.poll(page.isCrashed).toBe(true);
  }
  for (const page of own) expect(await page.value('1 + 1')).toBe(2);
  for (const page of external) {
    // A page that was ended this way can be loaded again.
    await page.load(site.url('/again'));
    expect(await page.value('document.title')).toBe('/again');
  }
});

test('an external page that takes seconds to draw is closed if its process may not be suspended', async () => {
  const layers = await show('layers');
  await expect.poll(layers.isCrashed).toBe(true);
  for (const page of own) expect(await page.value('1 + 1')).toBe(2);
});
