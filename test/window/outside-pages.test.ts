/*
 * Drives real windows against a local HTTPS server and checks searching, moving within a document,
 * stopped loads, downloads and refused certificates. One site and one desktop serve all the tests,
 * while `shown` opens a new window for each with its page already loaded. The site has to exist
 * first, because its `trustIn` and `ways` go into the desktop.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../support/temporary-folder.ts';
import { openOutsideSite } from './outside-site.ts';
import { realDesktop } from './real-desktop.ts';

const site = await openOutsideSite();
const { desktop } = realDesktop(site.trustIn, undefined, site.ways);
afterAll(site.close);

async function shown(path: string) {
  const { page } = desktop.windows.create({ width: 500, height: 400 });
  await page.load(site.url(path));
  return page;
}

test('a text is found place by place, and the last one can be used', async () => {
  site.serve('/text', `<a href="#used">Apple</a>, an apple and the <b>apple</b>s. תפוח`);
  const page = await shown('/text');
  const found = vi.fn();
  page.on('found', found);
  // Results come as events, so this waits until the latest one carries the number of this search;
  // an older one would give the wrong counts. It returns the active match and the total: `[2, 3]`
  // is the second of three.
  const find = async (...search: Parameters<typeof page.find>) => {
    const number = page.find(...search);
    await expect.poll(() => found.mock.lastCall?.[0]).toMatchObject({ search: number });
    const { active, matches } = found.mock.lastCall?.[0] ?? {};
    return [active, matches];
  };
  expect(await find('Apple')).toEqual([1, 3]);
  page.endFind('activate');
  await expect.poll(() => page.url()).toBe(site.url('/text#used'));

  await page.load(site.url('/text'));
  expect(await find('apple')).toEqual([1, 3]);
  // The same text again moves on from 1 to 2, and backwards returns to 1. With `matchCase` the
  // capitalised link no longer counts, which leaves two of three.
  expect(await find('apple')).toEqual([2, 3]);
  expect(await find('apple', { forward: false })).toEqual([1, 3]);
  expect(await find('apple', { matchCase: true })).toEqual([1, 2]);
  expect(await find('pear')).toEqual([0, 0]);
  expect(await find('תפוח')).toEqual([1, 1]);

  const selected = () => page.value('String(getSelection())');
  page.endFind('keep');
  await expect.poll(selected).toBe('תפוח');
  page.endFind('clear');
  await expect.poll(selected).toBe('');
});

test('a place in the page that is shown already is reached without another document', async () => {
  const page = await shown('/links');
  // A global lives only as long as its document, so loading another one would lose it.
  await page.run('isSame = true');
  for (const place of ['#place', '#עוד מקום', '#']) await page.load(site.url(`/links${place}`));
  expect([await page.value('isSame'), page.isLoading(), page.canGoBack()]).toEqual([
    true,
    false,
    true,
  ]);
});

test('a load that is stopped before it has begun ends all the same', async () => {
  const page = await shown('/links');
  // Not awaited yet: the server never answers this path, so the test relies on `stop` to settle
  // the promise.
  const stopped = page.load(site.url('/silent'));
  page.stop();
  await expect(stopped).rejects.toMatchObject({ errno: -3 });
  expect(page.isLoading()).toBe(false);
});

test('an address is downloaded for the page, whether or not its length is known', async () => {
  const page = await shown('/links');
  const folder = await temporaryFolder();
  const ended: unknown[] = [];
  page.session.on('download', (_, item, by) => {
    const path = join(folder, item.suggestedName);
    item.setSavePath(path);
    item.on('done', how => ended.push([by === page, how, readFileSync(path).length]));
  });
  for (const path of ['/file?length=300000', '/file?length=5&name=קובץ.txt&unsaid']) {
    page.download(site.url(path));
  }
  await expect.poll(() => ended).toHaveLength(2);
  // Both downloads are started without waiting, so they may end in either order.
  expect(ended).toEqual(
    expect.arrayContaining([
      [true, 'completed', 300_000],
      [true, 'completed', 5],
    ]),
  );
  expect(readdirSync(folder).sort()).toEqual(['file.bin', 'קובץ.txt']);
});

test('a certificate that nobody vouches for is told, wherever the page met it', async () => {
  const page = await shown('/links');
  const refused = vi.fn();
  page.on('certificate-refused', refused);
  // An image is no navigation, so there is no `load` to reject and the event has to tell of the
  // refusal.
  const url = site.untrustedUrl('/picture.png');
  await page.run(`new Image().src = '${url}'`);
  await expect.poll(() => refused.mock.calls).toEqual([[url, expect.stringMatching(/\w/)]]);
});
