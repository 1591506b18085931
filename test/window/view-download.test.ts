import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { createDownloadRouting } from '../../src/main/browser-views/downloads/download-routing.ts';
import { SHIPPED } from '../support/shipped.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';
import { fenceOn } from './fence.ts';
import { openOutsideSite } from './outside-site.ts';
import { realDesktop } from './real-desktop.ts';

const site = await openOutsideSite();
const { desktop } = realDesktop(site.trustIn, undefined, site.resolve);
afterAll(site.close);

test('what a page from outside downloads comes whole to the page of the workspace', async () => {
  const temporary = await temporaryFolder();
  const bridgeScript = join(SHIPPED, 'page-bridge.js');
  const { page } = desktop.windows.create({ width: 500, height: 400, page: { bridgeScript } });
  await page.load('data:text/html,<p>Workspace</p>');
  await page.run(`window.told = [];
    kelvora.onDownloadForInternalSave(({ data, ...file }) =>
      told.push(file.filename, data.length, data.every(byte => byte === 97)));
    kelvora.onDownloadComplete(({ state }) => told.push(state)); 0`);

  const { sessions } = desktop;
  const routing = createDownloadRouting({
    sessions,
    workspacePage: {
      deliver({ send }) {
        send(page);
        return true;
      },
      onBeforeMainWindowRebuild: () => () => {},
    },
    temporaryFolder: temporary,
  });
  fenceOn(desktop, site.admitsPeer).fence.applyFilterToPartition('persist:browser');
  routing.ensureDownloadRoutingForPartition('persist:browser');
  const view = desktop.views.create({ session: sessions.fromPartition('persist:browser') });
  await view.page.load(site.url('/links'));

  const length = 2_500_000;
  await view.page.run(`location = '/file?length=${length}&name=notes%20שלי.txt'; 0`);
  const told = async () => JSON.parse(String(await page.run('JSON.stringify(told)')));
  await expect.poll(told).toEqual(['notes שלי.txt', length, true, 'completed']);
  const staging = join(temporary, `vimra-local-download-staging-${process.getuid?.()}`);
  const [run = ''] = readdirSync(staging);
  const left = () => readdirSync(join(staging, run));
  await expect.poll(left).toEqual([]);
});
