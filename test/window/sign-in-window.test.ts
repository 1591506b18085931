import { createServer } from 'node:http';
import { afterAll, expect, test, vi } from 'vitest';
import { createSignInWindows } from '../../src/main/sign-in-window/sign-in-window.ts';
import type { Window } from '../../src/platform/windows.ts';
import { testPageDesktop } from '../support/page-desktop.ts';
import { portOf } from './port-of.ts';
import { realDesktop } from './real-desktop.ts';

const { desktop } = realDesktop();

/** Under one name the workspace on trial, under the other the service where the person signs in. */
const visits: string[] = [];
const server = createServer(({ url = '', headers }, response) => {
  visits.push(url);
  const [, port] = headers.host?.split(':') ?? [];
  const redirects: Readonly<Record<string, string>> = {
    '/api/auth/login': `http://127.0.0.1:${port}/service?scope=openid%20profile`,
    '/api/auth/callback': '/desktop',
    '/astray': 'http://outside.example.com/',
  };
  const location = redirects[url];
  if (location !== undefined) response.writeHead(302, { location }).end();
  else response.setHeader('content-type', 'text/html').end(`<title>${url}</title><p>${url}</p>`);
});
const app = `http://localhost:${await portOf(server, '0.0.0.0')}`;
afterAll(() => void server.close());

const log = { info: () => {}, warn: () => {}, error: () => {} };

async function signIn() {
  const { pageDesktop } = testPageDesktop(desktop);
  const parent = pageDesktop.windows.create({ width: 900, height: 700 });
  await parent.page.load('data:text/html,<p>Workspace</p>');
  const onFinish = vi.fn();
  const windows = createSignInWindows({ desktop: pageDesktop, log });
  const startUrl = `${app}/api/auth/login`;
  expect(windows.openSignInWindow({ parent, startUrl, appUrl: app, onFinish })).toBe(true);
  const popup = desktop.windows.all().find(window => window.parent() === parent) as Window;
  await expect.poll(() => popup.page.title()).toBe('/service?scope=openid%20profile');
  await expect.poll(popup.isVisible).toBe(true);
  return { popup, onFinish };
}

test('a sign-in ends in the workspace, which alone loads the last address', async () => {
  const { popup, onFinish } = await signIn();
  await popup.page.run(`location = '${app}/api/auth/callback'`);
  await expect.poll(() => onFinish.mock.calls).toEqual([[`${app}/desktop`]]);
  expect([popup.isDestroyed(), visits.includes('/desktop')]).toEqual([true, false]);
});

test('a redirect that leads astray ends on the page that says so', async () => {
  const { popup } = await signIn();
  await popup.page.run("location = '/astray'");
  await expect.poll(() => popup.page.title()).toBe('Sign in');
  popup.destroy();
});
