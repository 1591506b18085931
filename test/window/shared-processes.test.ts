import { readFileSync } from 'node:fs';
import { afterAll, expect, test } from 'vitest';
import type { Page } from '../../src/platform/pages.ts';
import { processesBelow } from '../support/processes.ts';
import { openOutsideSite } from './outside-site.ts';
import { realDesktop } from './real-desktop.ts';

const site = await openOutsideSite();
const { desktop, bridgeScript } = realDesktop(
  around => {
    site.trustIn(around);
    // As if very many pages were open, Chromium has pages of all kinds share these.
    around.application.switches.append('renderer-process-limit', '3');
  },
  undefined,
  site.ways,
);
afterAll(site.close);

async function show(name: string, page: { readonly bridgeScript?: string } = {}) {
  const window = desktop.windows.create({ width: 300, height: 200, page });
  await window.page.load(site.url(`/${name}`, `${name}.example.org`));
  return window.page;
}

/** The limits of memory of the processes that show pages. */
function memoryLimits() {
  const all = processesBelow(process.pid, 'type=zygote');
  const started = all.filter(({ parent }) => all.some(({ pid }) => pid === parent));
  return started.map(({ pid }) => {
    const limits = readFileSync(`/proc/${pid}/limits`, 'utf8');
    return /data size +(\S+)/.exec(limits)?.[1];
  });
}

test("a process that one of the app's own pages uses is neither limited nor killed", async () => {
  const external = [await show('external')];
  await expect.poll(memoryLimits).not.toContain('unlimited');
  for (let at = 0; at < 3; at += 1) external.push(await show(`external${at}`));
  // Chromium chooses a process for each page at random.
  const own: Page[] = [];
  const limitsOfMore = async () => {
    own.push(await show(`own${own.length}`, { bridgeScript }));
    return memoryLimits();
  };
  await expect.poll(limitsOfMore).toEqual(['unlimited', 'unlimited', 'unlimited']);

  for (const page of external) {
    page.endProcess();
    await expect.poll(page.isCrashed).toBe(true);
  }
  for (const page of own) expect(await page.value('1 + 1')).toBe(2);
  for (const page of external) {
    await page.load(site.url('/again'));
    expect(await page.value('document.title')).toBe('/again');
  }
});
