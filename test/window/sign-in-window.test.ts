import { afterAll, expect, test, vi } from 'vitest';
import { createSignInWindows } from '../../src/main/sign-in-window/sign-in-window.ts';
import type { Window } from '../../src/platform/windows.ts';
import { LOCAL_ORIGIN } from '../../src/shared/contracts/local-constants.ts';
import { OTHER, testPageDesktop } from '../support/page-desktop.ts';
import { openOutsideSite } from './outside-site.ts';
import { realDesktop } from './real-desktop.ts';

const site = await openOutsideSite();
const { desktop } = realDesktop(site.trustIn, undefined, site.ways);
afterAll(site.close);

const log = { info: () => {}, warn: () => {}, error: () => {} };

async function signIn() {
  const { pageDesktop } = testPageDesktop(desktop);
  const parent = pageDesktop.windows.create({ width: 900, height: 700, page: OTHER });
  await parent.page.load('data:text/html,<p>Workspace</p>');
  const onFinish = vi.fn();
  const windows = createSignInWindows({ desktop: pageDesktop, log });
  const startUrl = `${LOCAL_ORIGIN}/api/auth/login`;
  expect(windows.openSignInWindow({ parent, startUrl, onFinish })).toBe(true);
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
  expect(site.visits.filter(visit => visit.endsWith('/desktop'))).toHaveLength(1);
});

test('a redirect that leads astray ends on the page that says so', async () => {
  const { popup } = await signIn();
  await popup.page.run("location = '/redirect?to=http://service.example/'");
  await expect.poll(() => popup.page.title()).toBe('Sign in');
  popup.destroy();
});
