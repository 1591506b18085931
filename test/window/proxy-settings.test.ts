import { spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import { expect, test } from 'vitest';
import { WINDOW_HOST } from './real-desktop.ts';

const START = { name: 'Test', icons: '', switches: {}, schemes: [], safeAnswers: {} };

/**
 * Starts a window host with these environment variables, and asks it which proxy to use for the
 * URL. Returns the answer and the events that were sent before it.
 */
async function askForProxy(settings: string, url = 'https://b.test/') {
  const variables = settings.split(' ').map(setting => setting.split('='));
  const [python, ...words] = WINDOW_HOST.command;
  const host = spawn(python, words, {
    env: { ...process.env, QT_QPA_PLATFORM: 'offscreen', ...Object.fromEntries(variables) },
    stdio: ['pipe', 'pipe', 'inherit'],
  });
  const lines = [
    { start: START },
    { id: 1, op: 'network.proxy', args: { url: 'https://a.test/' } },
    { id: 2, op: 'network.proxy', args: { url } },
  ];
  for (const line of lines) host.stdin.write(`${JSON.stringify(line)}\n`);
  const events: string[] = [];
  for await (const line of createInterface({ input: host.stdout })) {
    const { event, re, value, error } = JSON.parse(line);
    if (event !== undefined) events.push(event);
    if (re === 2) {
      host.stdin.end();
      return { proxy: value, error, events };
    }
  }
  throw new Error('The window host exited without an answer.');
}

test.concurrent.each([
  ['https_proxy=proxy.test:3128', { kind: 'http', host: 'proxy.test', port: 3128 }],
  ['HTTPS_PROXY=10.0.0.1:3128', { kind: 'http', host: '10.0.0.1', port: 3128 }],
  [
    'https_proxy=http://me:p%40w@proxy.test',
    { kind: 'http', port: 80, user: 'me', password: 'p@w' },
  ],
  ['https_proxy=socks5h://proxy.test', { kind: 'socks', host: 'proxy.test', port: 1080 }],
  ['all_proxy=socks5://proxy.test:9', { kind: 'socks', host: 'proxy.test', port: 9 }],
  ['https_proxy=direct://', null],
])('the system setting %s is followed', async (setting, expected) => {
  const { proxy } = await askForProxy(setting);
  if (expected === null) expect(proxy).toBeNull();
  else expect(proxy).toMatchObject(expected);
});

test('all_proxy is used for http addresses if only https addresses have a proxy of their own', async () => {
  const settings = 'https_proxy=http://proxy.test all_proxy=socks5://other.test';
  const { proxy } = await askForProxy(settings, 'http://b.test/');
  expect(proxy).toMatchObject({ kind: 'socks', host: 'other.test' });
});

test.concurrent.each(['https_proxy=https://proxy.test:443', 'https_proxy=socks4://proxy.test'])(
  '%s is refused and reported once, because the app does not support this kind of proxy',
  async setting => {
    const { error, events } = await askForProxy(setting);
    expect(error).toBe('unsupported');
    expect(events.filter(event => event === 'network.no-usable-proxy')).toHaveLength(1);
  },
);
