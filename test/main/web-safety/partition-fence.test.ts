import { expect, test } from 'vitest';
import { DEFAULT_POLICY_SNAPSHOT } from '../../../src/main/web-safety/filter-policy.ts';
import { createPartitionFence } from '../../../src/main/web-safety/partition-fence.ts';
import { LOCAL_ORIGIN } from '../../../src/shared/contracts/local-constants.ts';
import { testDesktop } from '../../support/desktop.ts';

const ENGINE = 'Mozilla/5.0 (X11; Linux) QtWebEngine/6.4.2 Chrome/102.0.5005.177 Safari/537.36';
const AS_CHROME = (system: string) =>
  `Mozilla/5.0 (${system}) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/102.0.0.0 Safari/537.36`;

/** Views of one partition, on a computer of this kind; every site is allowed. */
async function fenced(partition: string, platform: NodeJS.Platform = 'linux') {
  const { desktop, host } = await testDesktop();
  host.reply('session.user-agent', ({ text }) => text ?? ENGINE);
  const [first, session] = [desktop.sessions.default, desktop.sessions.fromPartition(partition)];
  await expect.poll(() => first.userAgent()).toBe(ENGINE);
  const recorded: string[] = [];
  const fence = createPartitionFence({
    sessions: desktop.sessions,
    partitions: { recordUserPartition: name => recorded.push(name) },
    siteFilter: {
      evaluateUrl: () => 'allowed',
      getActiveFilterPolicySnapshot: () => DEFAULT_POLICY_SNAPSHOT,
    },
    platform,
  });
  fence.applyFilterToPartition(partition);
  fence.applyFilterToPartition(partition);
  const request = { session: 1, method: 'GET', type: 'other' } as const;
  return {
    session,
    recorded,
    hints: () => host.asked('session.client-hints').map(({ hints }) => hints),
    ask: (url: string, initiator = 'https://a.example') =>
      host.question('session.request', { ...request, url, initiator }),
    watched: () => host.asked('session.watch-requests').length > 0,
  };
}

test.each([
  ['persist:browser', 'linux', ENGINE],
  ['persist:m365', 'linux', ENGINE.replace('QtWebEngine/6.4.2 ', '')],
  ['persist:whatsapp-web', 'linux', AS_CHROME('Windows NT 10.0; Win64; x64')],
  ['persist:whatsapp-web', 'darwin', AS_CHROME('Macintosh; Intel Mac OS X 10_15_7')],
] as const)(
  'sites see the browser of %s on %s as it is meant for them',
  async (name, platform, agent) => {
    const { session, recorded } = await fenced(name, platform);
    expect(session.userAgent()).toBe(agent);
    expect(recorded).toEqual([name, name]);
  },
);

test('only sites that need Chrome get its client hints', async () => {
  const brands = [
    { brand: 'Not(A:Brand', version: '99' },
    { brand: 'Google Chrome', version: '102' },
    { brand: 'Chromium', version: '102' },
  ];
  const windows = { platform: 'Windows', platformVersion: '10.0.0' };
  const system = { ...windows, architecture: 'x86', bitness: '' };
  expect((await fenced('persist:whatsapp-web', 'linux')).hints()).toEqual([{ brands, ...system }]);
  expect((await fenced('persist:whatsapp-web', 'darwin')).hints()).toEqual([{ brands }]);
  expect((await fenced('persist:browser')).hints()).toEqual([]);
});

test('no site learns that somebody comes from this computer', async () => {
  const { ask } = await fenced('persist:a');
  const site = 'https://b.example/';
  expect(ask(site, 'https://localhost')).toEqual({ cancel: false, headers: { Referer: '' } });
  expect(ask(site)).toEqual({ cancel: false, headers: {} });
  expect(ask('https://localhost/', 'https://localhost')).toEqual({ cancel: false, headers: {} });
});

test.each([
  [`${LOCAL_ORIGIN}/desk`, true],
  [`${LOCAL_ORIGIN.replace('https', 'wss')}./socket`, true],
  ['blob:https://a.example/1', false],
  ['https://a.example/', false],
])('a view that asks for %s', async (url, cancel) => {
  const { ask } = await fenced('persist:a');
  expect(ask(url).cancel).toBe(cancel);
});

test('a partition that is not kept is left alone', async () => {
  const { recorded, watched } = await fenced('passing');
  expect([recorded, watched()]).toEqual([[], false]);
});
