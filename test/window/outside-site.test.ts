/*
 * Loads pages through a fenced partition and checks that a redirect, a sound and a certificate
 * error still come through to the caller. The fence is applied before the window is made, and the
 * window takes the session of that same partition; with another session the page would not be
 * behind this fence.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Page } from '../../src/platform/pages.ts';
import { fenceOn } from './fence.ts';
import { openOutsideSite } from './outside-site.ts';
import { realDesktop } from './real-desktop.ts';

const site = await openOutsideSite();
const { desktop } = realDesktop(site.trustIn, undefined, site.ways);
let page: Page;
beforeAll(() => {
  fenceOn(desktop, site.admitsPeer).fence.applyFilterToPartition('persist:outside');
  const session = desktop.sessions.fromPartition('persist:outside');
  ({ page } = desktop.windows.create({ width: 600, height: 400, page: { session } }));
});
afterAll(site.close);

test('a page behind the fence is heard, and nobody vouches for the other server', async () => {
  await page.load(site.url('/redirect?to=/titles'));
  expect(page.title()).toBe('First');
  const heard = vi.fn();
  page.on('audible-changed', heard);
  await page.load(site.url('/sound'));
  await expect.poll(() => heard.mock.lastCall).toEqual([true]);
  // The pages are the same, but `trustIn` does not list this server's key.
  await expect(page.load(site.untrustedUrl('/links'))).rejects.toMatchObject({
    errno: -202,
    message: 'net::ERR_CERT_AUTHORITY_INVALID',
  });
});
