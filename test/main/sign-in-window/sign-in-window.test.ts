import { expect, it, vi } from 'vitest';
import { createSignInWindows } from '../../../src/main/sign-in-window/sign-in-window.ts';
import type { Window } from '../../../src/platform/windows.ts';
import { LOCAL_ORIGIN } from '../../../src/shared/contracts/local-constants.ts';
import { testDesktop } from '../../support/desktop.ts';
import { manualClock } from '../../support/manual-clock.ts';
import { OTHER, testPageDesktop } from '../../support/page-desktop.ts';

const APP = LOCAL_ORIGIN;
const LOGIN = 'https://login.microsoftonline.com';

async function signingIn({ loads = true } = {}) {
  const { desktop, host } = await testDesktop();
  const { pageDesktop } = testPageDesktop(desktop, { language: () => 'he' });
  if (!loads) host.reply('page.load', () => null);
  const clock = manualClock();
  const lines: string[] = [];
  const log = (line: string) => lines.push(line);
  const onFinish = vi.fn();
  const parent = pageDesktop.windows.create({ x: 0, y: 0, width: 900, height: 700, page: OTHER });
  const signIns = createSignInWindows({
    desktop: pageDesktop,
    clock,
    log: { info: log, warn: log, error: log },
  });
  const start = (startUrl = `${APP}/api/auth/login?hint=dana`) =>
    signIns.openSignInWindow({ parent, startUrl, onFinish });
  expect(start()).toBe(true);
  await clock.advance(0);
  const popup = desktop.windows.all().find(window => window !== parent) as Window;
  const ask = (url: string, mainFrame: boolean, redirectedFrom: string | null) =>
    host.question('page.navigate', { page: popup.page.id, url, mainFrame, redirectedFrom });
  return {
    ...{ host, clock, parent, popup, lines, onFinish, start },
    link: (url: string) => ask(url, true, null),
    redirect: (url: string, mainFrame = true) => ask(url, mainFrame, `${LOGIN}/`),
    fail: (code: number) => host.fire('page.failed', { page: popup.page.id, code, url: LOGIN }),
    /** The failure page, if it shows. */
    failure() {
      const url = host.asked('page.load').at(-1)?.url ?? '';
      return url.startsWith('data:') ? decodeURIComponent(url) : null;
    },
  };
}

it('goes on in the workspace once the sign-in comes back, and has closed before', async () => {
  const { popup, link, redirect, clock, onFinish, lines } = await signingIn();
  expect([popup.isVisible(), popup.bounds()]).toEqual([
    true,
    { x: 680, y: 140, width: 560, height: 760 },
  ]);
  expect([link('https://bank.example/step?code=1'), redirect(`${APP}/api/auth/callback`)]).toEqual([
    true,
    true,
  ]);
  onFinish.mockImplementation(() => expect(popup.isDestroyed()).toBe(true));
  expect([redirect(`${APP}/desktop?code=1`), link(`${APP}/again`)]).toEqual([false, false]);
  await clock.advance(0);
  expect(onFinish.mock.calls).toEqual([[]]);
  expect(lines.join()).not.toMatch(/code=|hint|step/);
});

it('shows the failure page for a redirect that leads astray, and leaves a link where it is', async () => {
  const { link, redirect, clock, failure } = await signingIn();
  expect(link('http://bank.example/')).toBe(false);
  await clock.advance(0);
  expect(failure()).toBeNull();
  expect(redirect('http://bank.example/', false)).toBe(true);
  expect(redirect('http://bank.example/')).toBe(false);
  await clock.advance(0);
  expect(failure()).toMatch(/lang="he" dir="rtl".*דף הכניסה לא נטען/s);
});

it('shows the failure page once, and not for a load that was only replaced', async () => {
  const { fail, clock, failure, host } = await signingIn();
  fail(-3);
  await clock.advance(0);
  expect(failure()).toBeNull();
  fail(-105);
  fail(-105);
  await clock.advance(0);
  expect(failure()).not.toBeNull();
  expect(host.asked('page.load')).toHaveLength(2);
});

it('is seen after a while though its page still loads', async () => {
  const { popup, clock } = await signingIn({ loads: false });
  expect(popup.isVisible()).toBe(false);
  await clock.advance(1500);
  expect(popup.isVisible()).toBe(true);
});

it('is one window, which goes with the workspace', async () => {
  const { start, parent, popup, onFinish, clock, link } = await signingIn();
  popup.hide();
  expect([start(), popup.isVisible()]).toEqual([false, true]);
  link(`${APP}/desktop`);
  parent.destroy();
  await clock.advance(0);
  expect([popup.isDestroyed(), onFinish.mock.calls]).toEqual([true, []]);
});

it('closes when its page is lost, and another sign-in may begin', async () => {
  const { host, popup, clock, start } = await signingIn();
  host.fire('page.gone', { page: popup.page.id, reason: 'crashed', code: 1 });
  await clock.advance(0);
  expect(popup.isDestroyed()).toBe(true);
  expect([start(`${LOGIN}/common`), start()]).toEqual([false, true]);
});

it("opens a sign-in page's windows in the browser, but never the workspace", async () => {
  const { host, popup } = await signingIn();
  for (const url of ['https://help.example/', `${APP}/desktop`, 'mailto:dana@help.example']) {
    host.question('page.window', { page: popup.page.id, url });
  }
  expect(host.asked('outside.open')).toEqual([{ url: 'https://help.example/' }]);
});
