/*
 * Checks where an address ends up when the workspace or a page that shows a file wants to go
 * there. The first table tries contentFor alone, which picks a container and, for some hosts, a
 * session partition. The others use guarded, which puts the guard on both pages, asks it the
 * host's navigation questions and records what it hands on to the panels, the sign-in window,
 * Office or the mail program. The last tests follow a sign-in through to the return to the
 * workspace.
 */
import { expect, it } from 'vitest';
import { contentFor } from '../../../../src/main/main-window/navigation/content-panels.ts';
import { createNavigationGuard } from '../../../../src/main/main-window/navigation/navigation-guard.ts';
import { PAGE_KINDS } from '../../../../src/main/page-gate/page-kinds.ts';
import type { SignInRequest } from '../../../../src/main/sign-in-window/sign-in-window.ts';
import type { CookieFacts } from '../../../../src/platform/protocol/records.ts';
import {
  FILE_PAGE_PARTITION,
  LOCAL_ORIGIN,
} from '../../../../src/shared/contracts/local-constants.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { OWN } from '../../../support/page-desktop.ts';

const LOGIN = 'login.microsoftonline.com';
const TENANT = 'https://firm.sharepoint.com';

// Both scheme and host count: the login host gets the overlay only over https. A SharePoint
// address is a document when its path marks one, and AllItems.aspx needs an id for that. The
// tenant must stand before a dot, so neither the bare sharepoint.com nor notsharepoint.com opens
// the viewer.
it.each([
  [`${LOCAL_ORIGIN}/files`, 'panel', undefined],
  [`https://${LOGIN}/common`, 'auth-overlay', undefined],
  [`http://${LOGIN}/common`, 'browser-panel', undefined],
  ['http://login.live.com/', 'browser-panel', 'persist:m365'],
  ['https://teams.microsoft.com/v2', 'browser-panel', 'persist:m365'],
  [`${TENANT}/:w:/s/plan`, 'document-viewer', 'persist:m365'],
  [`${TENANT}/_layouts/15/Doc.aspx?id=1`, 'document-viewer', 'persist:m365'],
  [`${TENANT}/Forms/AllItems.aspx?id=%2Fa`, 'document-viewer', 'persist:m365'],
  [`${TENANT}/Forms/AllItems.aspx`, 'browser-panel', 'persist:m365'],
  ['https://sharepoint.com/:w:/s/plan', 'browser-panel', 'persist:m365'],
  ['https://notsharepoint.com/:w:/s/plan', 'browser-panel', undefined],
  ['not an address', 'browser-panel', undefined],
])('shows %s in its %s', (url, container, partition) => {
  expect(contentFor(url)).toEqual({ url, container, ...(partition && { partition }) });
});

async function guarded() {
  const { desktop, host } = await testDesktop();
  const window = desktop.windows.create({ width: 800, height: 600, page: OWN });
  const { page } = window;
  await page.load(`${LOCAL_ORIGIN}/desktop`);
  // These two are read through functions at each call, so a test can change them after the guard
  // has been put in place.
  let isCurrent = true;
  let holdsDocument = false;
  const told: string[] = [];
  const signIns: SignInRequest[] = [];
  const guard = createNavigationGuard({
    sessions: desktop.sessions,
    officeLauncher: { launchOfficeUriFireAndForget: url => told.push(`office ${url}`) > 0 },
    signInWindows: { openSignInWindow: request => signIns.push(request) > 0 },
    editorProtection: { blockManagedEditorHostReload: () => holdsDocument },
    openMailOrPhone: (_page, url) => told.push(`mail ${url}`),
  });
  guard(window, { getMainWindow: () => (isCurrent ? window : null) });
  const ask = (url: string, mainFrame: boolean, redirectedFrom: string | null) =>
    host.question('page.navigate', { page: page.id, url, mainFrame, redirectedFrom });
  const fileView = desktop.views.create({
    session: desktop.sessions.fromPartition(FILE_PAGE_PARTITION),
    rule: PAGE_KINDS.file,
  });
  // The same guard is given the file's page as a third argument, and from then on treats it by
  // other rules than the window's own page.
  guard(window, { getMainWindow: () => window }, fileView.page);
  return {
    ...{ desktop, host, window, page, signIns },
    /** Makes a page that shows a file navigate to this address. */
    fileLink(url: string, byPerson: boolean, mainFrame: boolean) {
      // The host asks first and reports the failure afterwards. Both carry byPerson, which decides
      // whether the address may be opened elsewhere.
      const asked = { page: fileView.page.id, url, byPerson };
      host.question('page.navigate', { ...asked, mainFrame, redirectedFrom: null });
      host.fire('page.failed', { ...asked, code: -3 });
    },
    link(url: string) {
      const mayGo = ask(url, true, null);
      // A refused navigation is followed by a failure for the same address, as the host reports
      // it, so the guard has to cope with both without opening the address twice.
      if (!mayGo) host.fire('page.failed', { page: page.id, code: -3, url });
      return mayGo;
    },
    frame: (url: string) => ask(url, false, null),
    redirect: (url: string, mainFrame = true) => ask(url, mainFrame, 'https://a.test/'),
    wanted: (url: string) => host.question('page.window', { page: page.id, url }),
    /** Since the last call: what left the window, and how. */
    told: () => [
      ...told.splice(0),
      ...signIns.map(({ startUrl }) => `sign-in ${startUrl}`),
      ...host.sentTo(page).map(({ values: [content] }) => {
        const { container, url } = content as ReturnType<typeof contentFor>;
        return `${container} ${url}`;
      }),
    ],
    openDocument() {
      holdsDocument = true;
    },
    replace() {
      isCurrent = false;
    },
  };
}

const OFFICE = `ms-word:ofe|u|${TENANT}/a.docx`;

// Of the workspace's own addresses only the sign-in page may replace it. The login address opens
// the sign-in window, but with silent=1 it goes to a panel. A frame may show a foreign page, yet
// an Office link is taken out of it too. A wanted window is always answered with null, and its
// address opens elsewhere.
it.each([
  ['link', `${LOCAL_ORIGIN}/desktop`, false, ['panel']],
  ['link', `${LOCAL_ORIGIN}/sign-in`, true, []],
  ['link', `${LOCAL_ORIGIN}/panel/notes`, false, ['panel']],
  ['link', `${LOCAL_ORIGIN}/api/auth/login?silent=1`, false, ['panel']],
  ['link', `${LOCAL_ORIGIN}/api/auth/login`, false, ['sign-in']],
  ['link', `https://${LOGIN}/`, false, ['auth-overlay']],
  ['link', 'https://news.example/', false, ['browser-panel']],
  ['link', 'mailto:dana@news.example', false, ['mail']],
  ['link', OFFICE, false, ['office']],
  ['link', 'file:///home/dana/dropped.txt', false, []],
  ['link', 'about:blank', false, []],
  ['frame', 'https://news.example/', true, []],
  ['frame', OFFICE, false, ['office']],
  ['redirect', `${LOCAL_ORIGIN}/sign-in`, true, []],
  ['redirect', `https://${LOGIN}/`, false, ['auth-overlay']],
  ['redirect', 'https://news.example/', false, ['browser-panel']],
  ['wanted', `${LOCAL_ORIGIN}/files`, null, ['panel']],
  ['wanted', `https://${LOGIN}/`, null, ['auth-overlay']],
  ['wanted', 'mailto:dana@news.example', null, ['mail']],
  ['wanted', OFFICE, null, ['office']],
] as const)('a %s to %s may go on: %s', async (how, url, answer, ways) => {
  const rig = await guarded();
  // The first column names a method of the rig, which is called with the address.
  expect(rig[how](url)).toBe(answer);
  expect(rig.told()).toEqual(ways.map(way => `${way} ${url}`));
});

// The workspace's own addresses open nothing from a file, even when the person clicks them. The
// fourth row asks from an inner frame; the others leave mainFrame at true.
it.each([
  ['https://news.example/', ['browser-panel']],
  ['mailto:dana@news.example', ['mail']],
  [OFFICE, ['office']],
  [OFFICE, ['office'], false],
  [`${LOCAL_ORIGIN}/files`, []],
  [`${LOCAL_ORIGIN}/api/auth/login`, []],
])('opens %s from a file only if the user wants it: %s', async (url, ways, mainFrame = true) => {
  const { fileLink, told } = await guarded();
  fileLink(url, false, mainFrame);
  // The first try is not by the person, so nothing may have opened before the second.
  expect(told()).toEqual([]);
  fileLink(url, true, mainFrame);
  expect(told()).toEqual(ways.map(way => `${way} ${url}`));
});

it('lets a frame renew its sign-in unseen, and nothing else lead it away', async () => {
  const { redirect, told } = await guarded();
  // Only inner frames get this: in the table above, the same redirect of the whole page is refused
  // and goes to the overlay.
  expect(redirect(`https://${LOGIN}/`, false)).toBe(true);
  expect(redirect('https://news.example/', false)).toBe(false);
  expect(told()).toEqual(['browser-panel https://news.example/']);
});

it('goes on in the workspace once a sign-in came back, with its cookies', async () => {
  const { link, signIns, page, host, desktop, replace } = await guarded();
  const cookie = (name: string, domain: string): CookieFacts => ({
    ...{ name, domain, value: 'secret', path: '/', secure: true, httpOnly: true },
    ...{ sameSite: 'none', expires: null },
  });
  // The third cookie belongs to a host that has no part in the sign-in, and must not be copied.
  host.reply('cookies.all', () => [
    cookie('own', LOGIN),
    cookie('shared', '.sharepoint.com'),
    cookie('other', 'news.example'),
  ]);
  link(`${LOCAL_ORIGIN}/api/auth/login`);
  // Called by hand in place of the sign-in window, which here only notes its request.
  signIns[0]?.onFinish();
  expect(host.asked('page.load').at(-1)?.url).toBe(`${LOCAL_ORIGIN}/desktop`);

  // Copying goes on after onFinish has returned, so the test waits until more than one cookie has
  // been set.
  await expect.poll(() => host.asked('cookies.set').length).toBeGreaterThan(1);
  const copied = host.asked('cookies.set');
  // A cookie without a leading dot belongs to one host, so it is set with an empty domain and its
  // url alone names the host. The shared one keeps its domain, and its url leaves out the dot.
  expect(copied.map(({ url, cookie: { name, domain } }) => [name, url, domain])).toEqual([
    ['own', `https://${LOGIN}/`, ''],
    ['shared', 'https://sharepoint.com/', '.sharepoint.com'],
  ]);
  expect(desktop.sessions.fromPartition('persist:m365')).not.toBe(page.session);

  const renewed = { ...cookie('own', LOGIN), value: 'renewed' };
  host.reply('cookies.all', () => [renewed, cookie('shared', '.sharepoint.com')]);
  await page.load(`${LOCAL_ORIGIN}/desktop`);
  const values = () => host.asked('cookies.set').map(asked => asked.cookie.value);
  // Loading the workspace copies again, but only what changed: the renewed cookie is set a third
  // time, and the shared one, still the same, is not.
  await expect.poll(values).toEqual(['secret', 'secret', 'renewed']);

  // From here the guard no longer finds its window as the main one, so a sign-in that finishes
  // late must not load anything into it.
  replace();
  const loads = host.asked('page.load').length;
  signIns[0]?.onFinish();
  expect(host.asked('page.load')).toHaveLength(loads);
});

it('keeps the page where it is while a document is open beside it', async () => {
  const { link, signIns, openDocument, host } = await guarded();
  link(`${LOCAL_ORIGIN}/api/auth/login`);
  // The document opens while the sign-in is still under way. After that the sign-in page is
  // refused, no second sign-in starts, and the finished one leads nowhere.
  openDocument();
  expect(link(`${LOCAL_ORIGIN}/sign-in`)).toBe(false);
  link(`${LOCAL_ORIGIN}/api/auth/login`);
  expect(signIns).toHaveLength(1);
  signIns[0]?.onFinish();
  // The one load is that of guarded itself, at the start.
  expect(host.asked('page.load')).toHaveLength(1);
});
