/*
 * Takes the sign-in window through whole sign-ins, from the local login address over outside pages
 * back to the workspace. `signIn` opens a parent and its popup, waits until the login page is
 * visible and leaves the popup on an outside page, from which a test sends it on its own route.
 * The end shows in the popup being destroyed and in `onFinish`.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { openPlayedWeb } from '../../development/web/played-web.ts';
import { createSignInWindows } from '../../src/main/sign-in-window/sign-in-window.ts';
import type { Window } from '../../src/platform/windows.ts';
import { LOCAL_ORIGIN } from '../../src/shared/contracts/local-constants.ts';
import { OTHER, testPageDesktop } from '../support/page-desktop.ts';
import { openOutsideSite } from './outside-site.ts';
import { realDesktop } from './real-desktop.ts';

const site = await openOutsideSite();
const web = await openPlayedWeb();
const { desktop } = realDesktop(
  around => {
    site.trustIn(around, web.pin);
    const others = `service.example,${new URL(LOCAL_ORIGIN).hostname}`;
    // Requests go through the proxy of the played web, except those to the two hosts in `others`,
    // which are reached without it.
    Object.assign(process.env, { https_proxy: web.proxy, no_proxy: others });
  },
  undefined,
  site.ways,
);
afterAll(() => Promise.all([site.close(), web.close()]));

const log = { info: () => {}, warn: () => {}, error: () => {} };

async function signIn() {
  const { pageDesktop } = testPageDesktop(desktop);
  const parent = pageDesktop.windows.create({ width: 900, height: 700, page: OTHER });
  await parent.page.load('data:text/html,<p>Workspace</p>');
  const onFinish = vi.fn();
  const windows = createSignInWindows({ desktop: pageDesktop, log });
  const startUrl = `${LOCAL_ORIGIN}/api/auth/login`;
  expect(windows.openSignInWindow({ parent, startUrl, onFinish })).toBe(true);
  // Opening returns just true, so the popup is found through its parent.
  const popup = desktop.windows.all().find(window => window.parent() === parent) as Window;
  await expect.poll(() => popup.page.title()).toBe('/api/auth/login');
  await expect.poll(popup.isVisible).toBe(true);
  await popup.page.run("location = 'https://service.example/'");
  await expect.poll(() => popup.page.title()).toBe('/');
  return { popup, onFinish };
}

test('a sign-in ends in the workspace, which the window itself never shows', async () => {
  const { popup, onFinish } = await signIn();
  await popup.page.run(`location = '/redirect?to=${LOCAL_ORIGIN}/desktop'`);
  await expect.poll(popup.isDestroyed).toBe(true);
  expect(onFinish).toHaveBeenCalledOnce();
  // `visits` gathers over the whole file, so the count of one also relies on no earlier test
  // having gone to `/desktop`.
  expect(site.visits.filter(visit => visit.endsWith('/desktop'))).toHaveLength(1);
});

test('a redirect that leads astray ends on the page that says so', async () => {
  const { popup } = await signIn();
  // The target differs from the outside page by its scheme: `http` in place of `https`.
  await popup.page.run("location = '/redirect?to=http://service.example/'");
  await expect.poll(() => popup.page.title()).toBe('Sign in');
  // This sign-in never finishes, so nothing else closes the window.
  popup.destroy();
});

test("a sign-in goes by way of a company's own server, to which it is sent by a form", async () => {
  const { popup, onFinish } = await signIn();
  const { page } = popup;
  // Signs them out.
  await page.run(
    "location = 'https://linden.sharepoint.com/sites/team/_layouts/15/Doc.aspx?file=Contract.docx'",
  );
  await expect.poll(page.title).toBe('Contract.docx');
  // Moves on only after the request has been answered, since leaving the page at once could break
  // it off and leave the person signed in.
  await page.run(`fetch(location, { method: 'DELETE' }).then(() => {
    location = 'https://login.microsoftonline.com/?redirect_uri=${LOCAL_ORIGIN}/desktop';
  })`);
  await expect.poll(page.title).toBe('Sign in to your account');
  // The second form of this page leads to the company's server, and the first form there leads
  // back until the workspace's address ends the sign-in.
  await page.run('document.forms[1].submit()');
  await expect.poll(page.title).toBe('Linden: sign in');
  await page.run('document.forms[0].submit()');
  await expect.poll(popup.isDestroyed).toBe(true);
  expect(onFinish).toHaveBeenCalledOnce();
});
