import type { ServerResponse } from 'node:http';
import { expect, test } from 'vitest';
import { STATION_URLS, TONE } from '../../../support/played-stations.ts';
import { listen, radioForTest } from './tuned-radio.ts';

test.each(['plain', 'titled', 'm3u', 'pls', 'moved', 'stalls'] as const)(
  'plays a station that is %s, and lets it go with the page',
  async name => {
    const { stations, tune, ask } = await radioForTest();
    const { status, headers, body } = await ask(await tune(STATION_URLS[name]));
    expect([status, headers]).toEqual([
      200,
      {
        'Content-Type': 'audio/mpeg',
        'Cache-Control': 'no-store',
        'X-Content-Type-Options': 'nosniff',
      },
    ]);
    expect(await listen(body, 3 * TONE.length)).toEqual(Buffer.concat([TONE, TONE, TONE]));
    await expect.poll(() => stations.listeners).toBe(0);
  },
);

const ODD = 'https://odd.example.com';
const list = (...lines: string[]) => ({
  'content-type': 'audio/x-mpegurl',
  body: lines.join('\n'),
});
const moved = (location: string) => ({ status: 302, location });

test.each<[string, string, Record<string, string | number>]>([
  ['insecure-station-blocked', 'a redirect to http', moved('http://odd.example.com/')],
  ['blocked-by-site-filter', 'a redirect into the own network', moved('https://192.168.0.1/')],
  ['blocked-by-site-filter', 'a redirect to a private name', moved('https://printer.local/')],
  ['blocked-by-site-filter', 'a redirect that leads nowhere', moved('https://[')],
  ['blocked-by-site-filter', 'a list into the own network', list('https://10.0.0.1/')],
  ['network', 'a redirect in circles', moved('/')],
  ['network', 'a failure', { status: 404 }],
  ['unsupported-format', 'a page', { 'content-type': 'text/html' }],
  ['unsupported-format', 'no type', {}],
  ['unsupported-format', 'a list of a list', list(STATION_URLS.m3u)],
  ['unsupported-format', 'an empty list', list('#EXTM3U')],
  ['unsupported-format', 'a list without end', list('#'.repeat(65_537))],
  ['insecure-station-blocked', 'a list of http alone', list('http://odd.example.com/')],
  [
    'unsupported-format',
    'titles too close to each other',
    { 'content-type': 'audio/mpeg', 'icy-metaint': 1023 },
  ],
])('%s: a station answers with %s', async (code, _, { status = 200, body = '', ...headers }) => {
  const { internet, tuner, tune } = await radioForTest();
  const open = new Set<ServerResponse>();
  internet.answer('odd.example.com', (_, response) => {
    open.add(response.on('close', () => open.delete(response)));
    response.writeHead(Number(status), headers).write(`${body}\n`);
    if (body !== '') response.end();
  });
  expect(await tune(ODD)).toBe(code);
  await expect.poll(() => open.size).toBe(0);
  expect(tuner.getStatus()).toEqual({ liveTokens: 0, activeStreams: 0, tunesInFlight: 0 });
});

test.each([
  [STATION_URLS.segments, 'unsupported-format'],
  [STATION_URLS.dead, 'network'],
  ['http://stations.example.com/plain', 'insecure-station-blocked'],
])('%s: %s', async (url, code) => {
  const { tune } = await radioForTest();
  expect(await tune(url)).toBe(code);
});

test('follows five redirects and no sixth', async () => {
  const { internet, tune } = await radioForTest();
  internet.answer('odd.example.com', ({ url = '' }, response) => {
    const left = Number(url.slice(1));
    const location = left > 1 ? `/${left - 1}` : STATION_URLS.plain;
    response.writeHead(302, { location }).end();
  });
  expect(await tune(`${ODD}/5`)).toMatch(/^vimra-radio:/);
  expect(await tune(`${ODD}/6`)).toBe('network');
});

test('follows a redirect whose letters are not escaped', async () => {
  const { internet, tune } = await radioForTest();
  const asked: string[] = [];
  internet.answer('odd.example.com', ({ url = '' }, response) => {
    asked.push(decodeURI(url));
    const location = url === '/' ? Buffer.from('/רדיו').toString('latin1') : STATION_URLS.plain;
    response.writeHead(302, { location }).end();
  });
  expect(await tune(ODD)).toMatch(/^vimra-radio:/);
  expect(asked).toEqual(['/', '/רדיו']);
});
