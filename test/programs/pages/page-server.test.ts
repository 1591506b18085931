import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { pageServer } from '../../../programs/pages/page-server.ts';
import type { RunningProgram } from '../../../programs/shared/local-program.ts';

const hop = new Uint8Array(32).fill(1);
const port = { post() {}, onMessage: () => () => {}, onGone: () => () => {} };
let appDirectory: string;
let server: RunningProgram;
beforeAll(async () => {
  appDirectory = await mkdtemp(join(tmpdir(), 'pages-'));
  await writeFile(join(appDirectory, 'desktop.js'), 'run()');
  await writeFile(join(appDirectory, 'desktop.js.map'), 'secret');
  server = await pageServer.open({ hop, secrets: {}, settings: { appDirectory }, peers: {} }, port);
});
afterAll(async () => {
  await server.close();
  await rm(appDirectory, { recursive: true });
});

function ask(path: string, { method = 'GET', cookie = '' } = {}) {
  return fetch(`http://127.0.0.1:${server.port}${path}`, {
    method,
    redirect: 'manual',
    headers: { 'x-kelvora-local-hop': Buffer.from(hop).toString('base64url'), cookie },
  });
}

test.each([
  ['/desktop', 200, 'text/html; charset=utf-8'],
  ['/desktop?from=start', 200, 'text/html; charset=utf-8'],
  ['/sign-in', 200, 'text/html; charset=utf-8'],
  ['/desktop.js', 200, 'text/javascript; charset=utf-8'],
  ['/', 302, null],
  ['/desktop.js.map', 404, null],
  ['/..%2fetc/passwd', 404, null],
  ['/constructor', 404, null],
])('%s answers %i', async (path, status, type) => {
  const response = await ask(path);
  expect([response.status, response.headers.get('content-type')]).toEqual([status, type]);
  expect(response.headers.get('content-security-policy')).toContain("default-src 'none'");
});

test.each([
  ['app_language=he', 'lang="he" dir="rtl"'],
  ['a=1; app_language=ar', 'lang="ar" dir="rtl"'],
  ['app_language="><script>', 'lang="en" dir="ltr"'],
])('with the cookie %s the page is written %s', async (cookie, attributes) => {
  expect(await (await ask('/desktop', { cookie })).text()).toContain(attributes);
});

test('only reading is answered', async () => {
  expect((await ask('/desktop', { method: 'POST' })).status).toBe(405);
  const head = await ask('/desktop', { method: 'HEAD' });
  expect([Number(head.headers.get('content-length')) > 100, await head.text()]).toEqual([true, '']);
});
