import { createServer } from 'node:http';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocketServer } from 'ws';
import type { Page } from '../../src/platform/pages.ts';
import type { Window } from '../../src/platform/windows.ts';
import { keyboardIn } from './page-acts.ts';
import { idOf, playedWorkspace } from './played-workspace.ts';
import { portOf } from './port-of.ts';
import { realDesktop } from './real-desktop.ts';

const { desktop, xdotool } = realDesktop();

/** Nothing can be kept while the workspace is away. */
const { listener, held, state: workspace } = playedWorkspace(600);
const server = createServer(listener);
let address: string;
let window: Window;
let page: Page;
beforeAll(async () => {
  new WebSocketServer({ server }).on('connection', socket => socket.send('[]'));
  address = `http://127.0.0.1:${await portOf(server)}/desktop`;
  window = desktop.windows.create({ width: 1000, height: 700 });
  page = window.page;
  await page.load(address);
});
afterAll(() => {
  server.close();
  server.closeAllConnections();
});

const focused = () => page.run('document.activeElement.value');

test('a note can be written on wherever the page was scrolled', async () => {
  const first = "document.querySelector('textarea')";
  await expect.poll(() => page.run(`${first}?.focus(); ${first}?.value`)).toBe('Note 0. ');
  const room = "document.querySelector('.notes-room')";
  const isFar = () => page.run(`${room}.scrollTo(0, 1e6); ${room}.scrollTop > 9000`);
  await expect.poll(isFar).toBe(true);
  await keyboardIn(window);
  xdotool('key', 'ctrl+End', 'a');
  await expect.poll(() => held.get(idOf(0))).toBe('Note 0. a');
  expect(await page.run(`${room}.scrollTop < 700`)).toBe(true);
});

test('a page that is loaded anew has kept all that was typed, and the focus', async () => {
  workspace.isAway = true;
  xdotool('key', 'b');
  const state = () => page.run("document.querySelector('.state').className");
  await expect.poll(state).toContain('notKept');
  workspace.isAway = false;
  await page.load(address);
  await expect.poll(focused).toBe('Note 0. ab');
  await expect.poll(() => held.get(idOf(0))).toBe('Note 0. ab');
});
