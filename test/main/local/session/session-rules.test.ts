/*
 * Checks what each kind of session may load and which permissions it grants: the workspace's
 * pages, pages that show a file, and the shell windows. Rules that are plain functions are called
 * directly. The others are installed on a played session, whose recorded filter and permission
 * handler the tests then question. The host test at the top covers the names and addresses that
 * count as the own network.
 */
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import {
  applyFileSessionRules,
  applyLocalPageSessionRules,
  applyShellWindowSessionRules,
  localPageRequestAllowed,
  useNoProxy,
} from '../../../../src/main/local/session/session-rules.ts';
import { isLocalNetworkHost } from '../../../../src/main/web-safety/network-hosts.ts';
import type { Page } from '../../../../src/platform/pages.ts';
import { LOCAL_HOST, LOCAL_ORIGIN } from '../../../../src/shared/contracts/local-constants.ts';
import { memorySession } from '../../../support/memory-session.ts';

test.each([
  ['localhost', 'localhost.', 'a.localhost', 'printer.local', 'other.internal', 'A.LOCAL'],
  ['0.0.0.0', '10.1.2.3', '127.0.0.1', '100.64.0.1', '100.127.0.1', '169.254.0.1'],
  ['172.16.0.1', '172.31.0.1', '192.168.0.1', '224.0.0.1', '255.255.255.255'],
  ['[::1]', '[::]', '[fd00::1]', '[fe80::1]', '[2606:4700::1111]', '[::ffff:10.0.0.1]'],
])('lies on the own network: %s', (...hosts) => {
  // Filtering for the hosts that were not recognised makes a failure list them by name.
  expect(hosts.filter(host => !isLocalNetworkHost(host))).toEqual([]);
});

test('public names and addresses, and the private host itself, do not', () => {
  const hosts = ['example.org', 'local', 'mylocalhost', 'internal.example.org', '8.8.8.8'];
  // The IPv4 entries lie one step outside the ranges above: 172.15 and 172.32, 100.63 and 100.128.
  const edges = ['172.15.0.1', '172.32.0.1', '100.63.0.1', '100.128.0.1', '[::ffff:8.8.8.8]'];
  // Other names under "internal" count as the own network; the private host is the exception, with
  // or without the closing dot.
  const own = [LOCAL_HOST, `${LOCAL_HOST}.`];
  expect([...hosts, ...edges, ...own].filter(isLocalNetworkHost)).toEqual([]);
});

test.each([
  [`${LOCAL_ORIGIN}/desktop`, true],
  [`wss://${LOCAL_HOST}/ws/`, true],
  [`${LOCAL_ORIGIN}:8443/`, false],
  ['https://example.org/', true],
  ['https://user@example.org/', false],
  ['https://:secret@example.org/', false],
  ['https://2130706433/', false],
  ['https://[::ffff:8.8.8.8]/', false],
  ['http://example.org/', false],
  ['ws://example.org/', false],
  ['file:///etc/passwd', false],
  ['about:blank', true],
  ['about:blank#x', false],
  ['about:version', false],
  ['data:text/plain,x', true],
  [`blob:${LOCAL_ORIGIN}/1`, true],
  ['vimra-radio://stream/1', true],
  ['devtools://devtools/x', false],
  ['chrome-extension://mhjfbmdgcfjbbpaeojofohoefgiehjai/index.html', true],
  ['chrome-extension://aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa/index.html', false],
  ['chrome://resources/roboto/roboto.css', true],
  ['chrome://settings/', false],
  ['', false],
])('the page session loads %s: %s', (url, allowed) => {
  expect(localPageRequestAllowed(url, { development: false })).toBe(allowed);
});

// Method, scheme and id all count: the address that GET may read is refused for PUT and for wss. A
// file name or query after the id does not matter, but an empty id is refused.
test.each([
  ['GET', `${LOCAL_ORIGIN}/file?id=shown`, true],
  ['GET', `${LOCAL_ORIGIN}/file.js`, true],
  ['GET', `${LOCAL_ORIGIN}/desktop.css`, true],
  ['GET', `${LOCAL_ORIGIN}/ws/kept/shown/photo.jpg?12`, true],
  ['GET', `${LOCAL_ORIGIN}/ws/kept/shown`, true],
  ['GET', `${LOCAL_ORIGIN}/ws/kept/other/photo.jpg`, false],
  ['PUT', `${LOCAL_ORIGIN}/ws/kept/shown`, false],
  ['GET', `${LOCAL_ORIGIN}/ws/kept/`, false],
  ['GET', `${LOCAL_ORIGIN}/ws/files/shown`, false],
  ['GET', `${LOCAL_ORIGIN}/ws/notes`, false],
  ['GET', `${LOCAL_ORIGIN}/desktop`, false],
  ['GET', `wss://${LOCAL_HOST}/ws/kept/shown`, false],
  ['GET', 'https://example.org/', false],
  ['GET', 'data:text/plain,x', true],
  ['GET', 'chrome-extension://mhjfbmdgcfjbbpaeojofohoefgiehjai/index.html', true],
  ['GET', 'vimra-radio://stream/1', false],
])('a page that shows a file may send %s %s: %s', (method, url, allowed) => {
  const { session, installed } = memorySession();
  // The callback decides which ids are open to the page. It admits "shown" alone, which is why the
  // row with "other" is refused.
  applyFileSessionRules(session, id => id === 'shown');
  expect(installed.filter?.({ url, method, type: 'other' })).toBe(allowed);
});

test('shows one file, whatever is asked of it, and nothing beside it', () => {
  const rules = { development: false, offlinePage: '/resources/offline.html' };
  const allows = (url: string) => localPageRequestAllowed(url, rules);
  expect(allows('file:///resources/offline.html?appName=Kelvora')).toBe(true);
  // Neither a neighbour in the same folder nor a path that merely begins with the offline page may
  // load. The query that the page itself is opened with is accepted above.
  const others = ['/resources/other.html', '/resources/offline.html/x', '/etc/passwd'];
  expect(others.filter(path => allows(`file://${path}`))).toEqual([]);
  expect(allows('file://elsewhere/resources/offline.html')).toBe(false);
});

/**
 * An empty object is enough here, because the answers checked below differ by permission and
 * requesting address, not by page.
 */
const page = Object.freeze({}) as Page;

test('grants its few permissions to the private origin alone', async () => {
  const { session, installed } = memorySession();
  applyLocalPageSessionRules(session, { development: false });
  const grants = async (permission: string, requestingUrl: string) =>
    installed.permissions?.({ page, permission, requestingUrl, mediaTypes: [] });

  expect(await grants('media', `${LOCAL_ORIGIN}/desktop`)).toBe(true);
  expect(await grants('media', 'https://example.org/')).toBe(false);
  // An empty requesting address must be answered with false and not throw while it is parsed.
  expect(await grants('media', '')).toBe(false);
  expect(await grants('geolocation', LOCAL_ORIGIN)).toBe(false);
});

test('the shell windows load their own files and are granted nothing', async () => {
  const { session, installed } = memorySession();
  const windowsDirectory = '/opt/kelvora/windows';
  applyShellWindowSessionRules(session, { windowsDirectory, development: false });
  // If no filter were installed, this would say that everything loads, so the refusals expected
  // below would fail instead of passing unnoticed.
  const loads = (url: string) =>
    installed.filter?.({ url, method: 'GET', type: 'main-frame' }) ?? true;

  // The empty name is the folder itself, which is not a file to load. The last one resolves to
  // /opt/kelvora/windows-2/x: it begins with the folder's path as text but lies outside it, so
  // comparing prefixes without the closing slash would let it in. The space in the second becomes
  // %20 in the address and must still be allowed.
  const files = ['local-window.html', 'a/b c.js', '', '..', '../other/x.html', '../windows-2/x'];
  const urls = files.map(file => pathToFileURL(`${windowsDirectory}/${file}`).href);
  expect(urls.map(loads)).toEqual([true, true, false, false, false, false]);
  const inside = `file://${windowsDirectory}/local-window.html`;
  // URL parsing does not treat %2f as a separator, so the last address keeps its dots and would
  // leave the folder only after decoding. A query or a fragment is refused even on a file that
  // loads without it.
  const odd = [`${inside}?a`, `${inside}#a`, `file://${windowsDirectory}/..%2f..%2fx`];
  expect([...odd, 'https://example.org/', 'devtools://x', 'x'].filter(loads)).toEqual([]);
  expect(
    await installed.permissions?.({
      page,
      permission: 'media',
      requestingUrl: inside,
      mediaTypes: [],
    }),
  ).toBe(false);
});

test('says whether the proxy could be left out', async () => {
  const sound = memorySession();
  // The array is filled from left to right, so the mode is read after the call has been awaited. A
  // proxy setting that fails gives false below, not a rejection.
  expect([await useNoProxy(sound.session), sound.installed.proxyMode]).toEqual([true, 'direct']);
  expect(await useNoProxy(memorySession({ failing: ['setProxy'] }).session)).toBe(false);
});
