/*
 * Opens pages in windows of a real desktop against a small local server, and checks what a session
 * lets them reach, where it sends them and what it tells sites about the browser. The server
 * answers with the path as title, so a title shows where a page ended up, while `heard` shows what
 * reached the server. The tests share that log and empty it by reading it, so a comparison with
 * the whole of it holds only if earlier tests left nothing there.
 */
import { createServer, type IncomingHttpHeaders } from 'node:http';
import { createServer as createHttpsServer } from 'node:https';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { WebSocketServer } from 'ws';
import type { Session } from '../../src/platform/sessions.ts';
import { outcomeOf } from './page-acts.ts';
import { portOf } from './port-of.ts';
import { certificateOf } from './private-site.ts';
import { realDesktop } from './real-desktop.ts';

const { desktop } = realDesktop();

const heard: { path: string; agent: string }[] = [];
/**
 * Fetches under another path what its page asks for: '/forbidden' becomes
 * '/from-worker/forbidden'. Claiming the clients gives it the page that registered it without a
 * reload.
 */
const WORKER = `onfetch = event => event.respondWith(fetch('/from-worker' + new URL(event.request.url).pathname));
  onactivate = event => event.waitUntil(clients.claim());`;
const server = createServer((request, response) => {
  const { url: path = '', headers } = request;
  heard.push({ path, agent: String(headers['user-agent']) });
  if (path === '/moved') {
    response.writeHead(302, { location: '/search' }).end();
    return;
  }
  // A browser registers no worker whose script comes as HTML.
  const type = path === '/worker.js' ? 'text/javascript' : 'text/html';
  response.writeHead(200, { 'content-type': type, 'access-control-allow-origin': '*' });
  response.end(path === '/worker.js' ? WORKER : `<title>${path}</title>`);
});
// Node hands upgrades to listeners of their own, not to the request handler, so sockets have to be
// entered in the log here.
new WebSocketServer({ server }).on('connection', (socket, { url = '' }) => {
  heard.push({ path: url, agent: '' });
  socket.send('hello');
});
let site = '';
beforeAll(async () => {
  site = `127.0.0.1:${await portOf(server)}`;
});
afterAll(() => {
  server.close();
  server.closeAllConnections();
});

const pageOf = (session: Session) =>
  desktop.windows.create({ width: 500, height: 400, page: { session } }).page;
/**
 * Splicing empties the log, so the next call gives what has come since.
 */
const paths = () => heard.splice(0).map(({ path }) => path);

test('a WebSocket may be the first that a session asks of the net', async () => {
  const page = pageOf(desktop.sessions.fromPartition('first-socket'));
  // A data URL needs no server, so the socket is the first thing asked of the net.
  await page.load('data:text/html,');
  await page.run(`new WebSocket('ws://${site}/socket').onmessage = ({ data }) => {
    document.title = data;
  }`);
  await expect.poll(() => page.title()).toBe('hello');
});

test('a session whose pages hold many streams open still reaches the next page', async () => {
  let streams = 0;
  const server = createHttpsServer(certificateOf(), ({ url }, response) => {
    if (url !== '/stream') return response.end('<title>page</title>');
    streams += 1;
    const headers = { 'content-type': 'text/event-stream', 'access-control-allow-origin': '*' };
    // The head is sent but the response never ended, so the stream keeps its connection.
    return response.writeHead(200, headers).flushHeaders();
  });
  onTestFinished(() => {
    server.close();
    server.closeAllConnections();
  });
  const port = await portOf(server, '0.0.0.0');
  const session = desktop.sessions.fromPartition('streams');
  session.setCertificateJudge(() => true);
  const page = pageOf(session);
  await page.load(`https://127.0.0.1:${port}/`);
  // 48 streams over eight hosts are six each, as many as Chromium opens to one host over HTTP/1.1.
  // Stream 9, for one, goes to 127.0.0.2.
  await page.run(`window.streams = Array.from({ length: 48 }, (_, at) =>
    new EventSource('https://127.0.0.' + (1 + at % 8) + ':${port}/stream'))`);
  await expect.poll(() => streams).toBe(48);
  const next = pageOf(session);
  // A ninth host has no streams of its own, so the limit for one host cannot hold this page back.
  await next.load(`https://127.0.0.9:${port}/`);
  expect(next.title()).toBe('page');
});

test('each session has its own judge of the addresses that may answer', async () => {
  const open = desktop.sessions.fromPartition('open');
  const closed = desktop.sessions.fromPartition('closed');
  const judged: string[] = [];
  // `push` returns the new length, 1 or more, so this notes the address and says no.
  closed.setPeerJudge(address => judged.push(address) < 0);
  await pageOf(open).load(`http://${site.replace('127.0.0.1', 'localhost')}/open`);
  // The socket of the first test may be in the log too. Reading empties it for the comparison with
  // nothing below.
  expect(paths()).toContain('/open');

  const page = pageOf(closed);
  for (const scheme of ['http', 'https']) {
    await expect(page.load(`${scheme}://${site}/closed`)).rejects.toThrow();
  }
  await page.load('data:text/html,');
  // The title changes once the fetch has settled and, if that failed, the socket too. Whether
  // anything got through is told by the server's log.
  const failed = `(async () => {
    const socket = new Promise(resolve => { new WebSocket('ws://${site}/').onerror = resolve; });
    await fetch('http://${site}/fetched', { mode: 'no-cors' }).catch(() => socket);
    document.title = 'failed';
  })()`;
  await page.run(failed);
  await expect.poll(() => page.title()).toBe('failed');
  expect(paths()).toEqual([]);
  // Two loads, the socket and the fetch make four; an address that is tried again is judged again.
  expect(judged.length).toBeGreaterThanOrEqual(4);
});

test('sites and pages are told the name that the session gives its browser', async () => {
  const session = desktop.sessions.fromPartition('named');
  await expect.poll(() => session.userAgent()).toMatch(/^Mozilla.* QtWebEngine\/\S+ Chrome\//);
  session.setUserAgent('Own/1.0');
  const page = pageOf(session);
  await page.load(`http://${site}/named`);
  expect(await page.value('navigator.userAgent')).toBe('Own/1.0');
  expect(heard.splice(0)).toEqual([{ path: '/named', agent: 'Own/1.0' }]);
});

test('sites and pages are told the client hints of the session, if Qt can change them', async () => {
  const headers: IncomingHttpHeaders[] = [];
  const server = createServer((request, response) => {
    headers.push(request.headers);
    response.writeHead(200, { 'content-type': 'text/html' }).end('<title>hints</title>');
  });
  onTestFinished(() => void server.close());
  const session = desktop.sessions.fromPartition('hinted');
  const brands = [
    { brand: 'Known Browser', version: '99' },
    { brand: 'Chromium', version: '98' },
  ];
  session.setClientHints({ brands, platform: 'Known System' });
  session.setRequestFilter(() => true);
  const page = pageOf(session);
  await page.load(`http://127.0.0.1:${await portOf(server)}/`);
  // Client hints can be changed only since Qt 6.8, which contains Chromium 122.
  if (Number(await page.value('/Chrome.(\\d+)/.exec(navigator.userAgent)[1]')) < 122) return;

  expect(headers[0]?.['sec-ch-ua']).toContain('"Known Browser";v="99"');
  expect(headers[0]?.['sec-ch-ua-platform']).toBe('"Known System"');
  // Four lists, one for each way a page can ask. Full versions are cut to their first number, so
  // '99.0' would count as '99'.
  const hints = await outcomeOf(
    page,
    `navigator.userAgentData.getHighEntropyValues(['fullVersionList']).then(values => [
      navigator.userAgentData.brands, values.brands, navigator.userAgentData.toJSON().brands,
      values.fullVersionList.map(({ brand, version }) => ({ brand, version: version.split('.')[0] })),
    ])`,
  );
  const all = expect.arrayContaining(brands);
  expect(hints).toEqual([all, all, all, all]);
});

test('a request goes where the filter sends it, however it began', async () => {
  const session = desktop.sessions.fromPartition('redirected');
  // The new address ends in '?safe', no longer in '/search', so it passes if the filter is asked
  // about it again.
  session.setRequestFilter(({ url }) =>
    url.endsWith('/search') ? { redirect: `${url}?safe` } : true,
  );
  const page = pageOf(session);
  await page.load(`http://${site}/search`);
  expect(page.title()).toBe('/search?safe');
  for (const way of [`location.href = '/search'`, `location.href = '/moved'`]) {
    // Gives the page another title first; otherwise that of the round before would pass at once.
    await page.load(`http://${site}/start`);
    await page.run(way);
    await expect.poll(() => page.title()).toBe('/search?safe');
  }
  expect(new Set(paths())).toEqual(new Set(['/search?safe', '/start', '/moved']));
});

test('a page tells where the filter let no redirect lead it', async () => {
  const session = desktop.sessions.fromPartition('barred');
  session.setRequestFilter(({ url }) => !url.endsWith('/search'));
  const page = pageOf(session);
  // The error names '/search' even where '/moved' was loaded: it tells the address that was
  // barred, not the one asked for.
  const barred = { errno: -20, url: `http://${site}/search` };
  for (const path of ['/search', '/moved']) {
    await expect(page.load(`http://${site}${path}`)).rejects.toMatchObject(barred);
  }
  expect(paths()).toEqual(['/moved']);
  await page.load(`http://${site}/start`);
  expect(paths()).toEqual(['/start']);
});

test('the filter is asked about WebSockets and what a worker fetches too', async () => {
  const session = desktop.sessions.fromPartition('watched');
  const asked: string[] = [];
  session.setRequestFilter(({ url }) => {
    asked.push(url.replace(site, ''));
    return !url.includes('/forbidden');
  });
  const page = pageOf(session);
  await page.load(`http://${site}/start`);
  await page.run(`navigator.serviceWorker.register('/worker.js')`);
  // Until the worker controls the page, a fetch would go past it.
  await expect.poll(() => page.value('Boolean(navigator.serviceWorker.controller)')).toBe(true);
  await page.run(`fetch('/forbidden'); new WebSocket('ws://${site}/forbidden')`);
  await expect.poll(() => asked).toContain('ws:///forbidden');
  await expect.poll(() => asked).toContain('http:///from-worker/forbidden');
  // Neither the socket nor the worker's fetch got as far as the server.
  expect(paths()).toEqual(['/start', '/worker.js']);
});
