/*
 * Loads the shipped offline page in a real window with its timers sped up, and checks both ways
 * back to the workspace: by the person's click and by itself. `offlinePage` opens the page and
 * records where it tries to go instead of letting it leave, so both tests compare that record with
 * the workspace's address.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { SHIPPED } from '../support/shipped.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';
import { realDesktop } from './real-desktop.ts';

const { desktop } = realDesktop();

const WORKSPACE = 'https://workspace.test/';

/** The page with a clock a hundred times as fast, and where it wanted to go. */
async function offlinePage(query: Readonly<Record<string, string>>) {
  const bridgeScript = join(await temporaryFolder(), 'fast-clock.js');
  await writeFile(
    bridgeScript,
    'const later = setTimeout; window.setTimeout = (run, wait) => later(run, wait / 100);',
  );
  const { page } = desktop.windows.create({ width: 800, height: 600, page: { bridgeScript } });
  const wanted: string[] = [];
  page.on('will-navigate', event => {
    // Prevented, so the offline page stays open for the later checks.
    event.preventDefault();
    wanted.push(event.url);
  });
  await page.loadFile(join(SHIPPED, 'offline.html'), { query: { ...query, appUrl: WORKSPACE } });
  return { page, wanted };
}

test('the page names the program as plain text and goes back when the person says so', async () => {
  const { page, wanted } = await offlinePage({ appName: ' <b>Kelvora</b> ', byHand: '' });
  const text = await page.value('document.querySelector("main").innerText');
  expect(text).toContain("Can't reach <b>Kelvora</b>");
  // It waits for the person, and does not promise otherwise.
  expect(text).not.toMatch(/automatically|Reconnecting/);
  // On the page's clock 45,000 ms pass in about 450 ms; `wanted` must still be empty then, so no
  // shorter timer has led back.
  await page.run('setTimeout(() => { document.title = "long after" }, 45_000)');
  await expect.poll(page.title).toBe('long after');
  expect(wanted).toEqual([]);
  await page.run('document.querySelector("button").click()');
  await expect.poll(() => wanted).toEqual([WORKSPACE]);
});

test('the page goes back by itself after a while', async () => {
  // Without `byHand` the page leaves unasked, and a name of blanks alone gives way to `the
  // workspace` in the title.
  const { page, wanted } = await offlinePage({ appName: '   ' });
  expect(page.title()).toBe('the workspace — reconnecting');
  await expect.poll(() => wanted).toEqual([WORKSPACE]);
});
