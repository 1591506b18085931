import { createServer, type ServerResponse } from 'node:http';
import { afterAll, expect, test } from 'vitest';
import { portOf } from './port-of.ts';
import { realDesktop } from './real-desktop.ts';

const held: ServerResponse[] = [];
const server = createServer((_, response) => void held.push(response));
const { desktop } = realDesktop(async () => {
  process.env.https_proxy = `pac+http://127.0.0.1:${await portOf(server)}/proxy.pac`;
});
afterAll(() => void server.close());

test('windows live on while nobody answers for the script that names the proxies', async () => {
  const asked = desktop.network.proxyFor('https://a.test/');
  await expect.poll(() => held.length).toBe(1);
  const window = desktop.windows.create({ width: 300, height: 200 });
  await window.page.load('data:text/html,<title>alive</title>');
  expect(window.page.title()).toBe('alive');
  held[0]?.end();
  expect(await asked).toBeNull();
});
