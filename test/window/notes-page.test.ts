import { once } from 'node:events';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocketServer } from 'ws';
import { readPageFiles } from '../../programs/pages/page-files.ts';
import { pageHtml } from '../../programs/pages/page-html.ts';
import type { Page } from '../../src/platform/pages.ts';
import { SHIPPED_LAYOUT } from '../support/shipped.ts';
import { realDesktop } from './real-desktop.ts';

const { desktop, xdotool } = realDesktop();

const NOTES = 600;
const idOf = (place: number) => `00000000-0000-4000-8000-${String(place).padStart(12, '0')}`;
const changedAt = new Date(0).toISOString();
/** What the workspace holds, by the notes' ids; nothing can be kept while it is away. */
const held = new Map(Array.from({ length: NOTES }, (_, place) => [idOf(place), `Note ${place}. `]));
let isAway = false;

const server = createServer(async (request, response) => {
  const [status, body] = await answer(request);
  response.writeHead(status).end(body);
});
let address: string;
let page: Page;
beforeAll(async () => {
  new WebSocketServer({ server }).on('connection', socket => socket.send('[]'));
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/desktop`;
  ({ page } = desktop.windows.create({ width: 1000, height: 700 }));
  await page.load(address);
});
afterAll(() => {
  server.close();
  server.closeAllConnections();
});

async function answer(request: IncomingMessage): Promise<[number, string | Uint8Array]> {
  const { method, url = '' } = request;
  const file = (await readPageFiles(SHIPPED_LAYOUT.pagesAppDirectory)).get(url);
  if (file) return [200, file.body];
  if (url === '/desktop') return [200, pageHtml('desktop', 'en')];
  if (isAway) return [503, ''];
  if (url === '/ws/session') return [200, JSON.stringify({ createdAt: changedAt })];
  const id = /[^/]*$/.exec(url)?.[0] ?? '';
  if (method === 'PUT') {
    held.set(id, JSON.parse(await text(request)).text);
    return [200, '{"revision":1}'];
  }
  const after = new URL(url, address).searchParams.get('id');
  const ids = [...held.keys()];
  const from = after ? ids.indexOf(after) + 1 : 0;
  const notes = ids.slice(from, from + 60).map(id => ({ id, text: held.get(id), changedAt }));
  return [200, JSON.stringify({ notes, more: from + 60 < ids.length })];
}

const focused = () => page.run('document.activeElement.value');

test('a note can be written on wherever the page was scrolled', async () => {
  const first = "document.querySelector('textarea')";
  await expect.poll(() => page.run(`${first}?.focus(); ${first}?.value`)).toBe('Note 0. ');
  const room = "document.querySelector('.notes-room')";
  const isFar = () => page.run(`${room}.scrollTo(0, 1e6); ${room}.scrollTop > 9000`);
  await expect.poll(isFar).toBe(true);
  xdotool('key', 'ctrl+End', 'a');
  await expect.poll(() => held.get(idOf(0))).toBe('Note 0. a');
  expect(await page.run(`${room}.scrollTop < 700`)).toBe(true);
});

test('a page that is loaded anew has kept all that was typed, and the focus', async () => {
  isAway = true;
  xdotool('key', 'b');
  const state = () => page.run("document.querySelector('.state').className");
  await expect.poll(state).toContain('notKept');
  isAway = false;
  await page.load(address);
  await expect.poll(focused).toBe('Note 0. ab');
  expect(held.get(idOf(0))).toBe('Note 0. ab');
});
