import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  createDownloadRouting,
  type DownloadRouting,
} from '../../src/main/browser-views/downloads/download-routing.ts';
import type { Page } from '../../src/platform/pages.ts';
import { SHIPPED } from '../support/shipped.ts';
import { fenceOn } from './fence.ts';
import { openOutsideSite } from './outside-site.ts';
import { realDesktop } from './real-desktop.ts';

const site = await openOutsideSite();
const { desktop } = realDesktop(site.trustIn, undefined, site.ways);
afterAll(site.close);

const PARTITION = 'persist:browser';
let routing: DownloadRouting;
let workspace: Page;
let temporary = '';

beforeAll(async () => {
  temporary = desktop.application.folder('userData');
  const bridgeScript = join(SHIPPED, 'page-bridge.js');
  workspace = desktop.windows.create({ width: 500, height: 400, page: { bridgeScript } }).page;
  await workspace.load('about:blank');
  // A finished file adds three entries, its name, its length and whether each byte is 97, and the
  // final state adds one more. Progress keeps the latest id in last, which the tests need to go on
  // with a download or to cancel it.
  await workspace.run(`window.told = [];
    kelvora.onDownloadForInternalSave(({ data, ...file }) =>
      told.push(file.filename, data.length, data.every(byte => byte === 97)));
    kelvora.onDownloadProgress(({ id }) => { last = id; });
    kelvora.onDownloadComplete(({ state }) => told.push(state))`);
  routing = createDownloadRouting({
    sessions: desktop.sessions,
    workspacePage: {
      // Returning true reports the message as delivered.
      deliver({ send }) {
        send(workspace);
        return true;
      },
      onBeforeMainWindowRebuild: () => () => {},
    },
    temporaryFolder: temporary,
  });
  // The filter and the routing are both set on the partition before viewOf creates the first view
  // in it.
  fenceOn(desktop, site.admitsPeer).fence.applyFilterToPartition(PARTITION);
  routing.ensureDownloadRoutingForPartition(PARTITION);
});

async function viewOf(path: string) {
  const view = desktop.views.create({ session: desktop.sessions.fromPartition(PARTITION) });
  await view.page.load(site.url(path));
  return view.page;
}

/** What the workspace's page heard since it was last asked. */
const told = () => workspace.value('told');
/**
 * The array is emptied in place, so the listeners go on pushing to the same one.
 */
const forget = () => workspace.run('told.length = 0');

/**
 * Lists the files in the staging folder, which is found by a part of its name, as the rest of the
 * name isn't known here.
 */
function left(): readonly string[] {
  const [staging = ''] = readdirSync(temporary).filter(name => name.includes('download-staging'));
  return readdirSync(join(temporary, staging));
}

test('what a page from outside downloads comes whole to the page of the workspace', async () => {
  const page = await viewOf('/links');
  const length = 2_500_000;
  // The name has a space and Hebrew letters, and both must arrive as they are.
  await page.run(`location = '/file?length=${length}&name=notes%20שלי.txt'`);
  await expect.poll(told).toEqual(['notes שלי.txt', length, true, 'completed']);
  await expect.poll(left).toEqual([]);
});

test('one that breaks off again and again is told once, and goes on where it broke off', async () => {
  await forget();
  const page = await viewOf('/links');
  await page.run(`location = '/breaking-file'`);
  await expect.poll(told).toEqual(['interrupted']);
  // The part that has arrived so far stays on disk, or there would be nothing to go on from.
  expect(left()).toHaveLength(1);
  // The engine tries five times more by itself.
  const goOn = async () => routing.goOn(String(await workspace.value('last')));
  // The id is read from the page anew at each call, so this means the download that last told of
  // its progress.
  expect(await goOn()).toMatch(/^download-/);
  // The list was not emptied in between, so a single 'interrupted' proves that the engine's own
  // tries were not told. The length is that of the whole file, not of the rest.
  await expect.poll(told).toEqual(['interrupted', 'breaking-file', 1_000_000, true, 'completed']);
  await expect.poll(left).toEqual([]);

  await forget();
  await (await viewOf('/links')).run(`location = '/breaking-file'`);
  await expect.poll(told).toEqual(['interrupted']);
  // Cancelling removes the partial file, and with it gone goOn has nothing to continue and answers
  // null.
  routing.cancel(String(await workspace.value('last')));
  await expect.poll(left).toEqual([]);
  expect(await goOn()).toBeNull();
});
