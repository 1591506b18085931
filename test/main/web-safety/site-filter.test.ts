import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createSettingsStores } from '../../../src/main/page-gate/settings-stores.ts';
import { getLocalUnsafeUrlCategory } from '../../../src/main/web-safety/local-filter-lists.ts';
import { createSiteFilter } from '../../../src/main/web-safety/site-filter.ts';
import { LOCAL_ORIGIN } from '../../../src/shared/contracts/local-constants.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

const SOUND = { policy: 'moderate', customWhitelist: [], customBlacklist: [] };

/** A site filter over the settings that an earlier run left; `start` is the next run. */
async function siteFilter(stored?: object | 'unreadable') {
  const folder = await temporaryFolder();
  const file = join(folder, 'filter-config.json');
  if (stored === 'unreadable') mkdirSync(file);
  else if (stored !== undefined) writeFileSync(file, JSON.stringify(stored));
  const start = () => {
    const warn = vi.fn();
    const categoryOf = vi.fn(getLocalUnsafeUrlCategory);
    const stores = createSettingsStores({ folder, packaged: true, log: () => {} });
    const filter = createSiteFilter({ stores, categoryOf, warn });
    filter.refreshLists();
    return { filter, stores, warn, categoryOf, active: filter.getActiveFilterPolicySnapshot() };
  };
  return { ...start(), start };
}

test.each([
  ['https://example.com/', 'allowed'],
  ['https://www.google.com/maps', 'whitelist'],
  [`${LOCAL_ORIGIN}/desktop`, 'whitelist'],
  ['https://www.pornhub.com/', 'blocked'],
  ['https://pornhub.com./', 'blocked'],
  ['https://notpornhub.com/', 'allowed'],
  ['https://example.com/sports-betting', 'blocked'],
  ['http://example.com/', 'blocked'],
  ['http://www.google.com/', 'blocked'],
  ['http://localhost:3000/', 'blocked'],
  ['https://2130706433/', 'blocked'],
  ['https://0177.0.0.1/', 'blocked'],
  ['https://0x7f.1/', 'blocked'],
  ['https://[::ffff:127.0.0.1]/', 'blocked'],
  ['https://nas.home.arpa./', 'blocked'],
  ['https://www.google.com/search?q=cocaine', 'blocked'],
  ['https://www.google.com/search?q=weather', 'whitelist'],
  ['https://www.google.com/maps?q=cocaine', 'whitelist'],
  ['example.com', 'blocked'],
  ['', 'blocked'],
])('by default, %s is %s', async (url, decision) => {
  const { filter } = await siteFilter();
  expect([filter.evaluateUrl(url), filter.evaluateUrl(url)]).toEqual([decision, decision]);
});

test('an own list goes before what the program brings, and a denial before a permission', async () => {
  const { filter } = await siteFilter({
    policy: 'strict',
    customWhitelist: [' Bet365.com', '*.below.test', '.dotted.test', 'localhost', 'both.test'],
    customBlacklist: ['zoom.us', 'both.test'],
  });
  const decide = (host: string, scheme = 'https') => filter.evaluateUrl(`${scheme}://${host}/`);
  expect(
    ['bet365.com', 'www.bet365.com', 'a.below.test', 'dotted.test'].map(host => decide(host)),
  ).toEqual(Array(4).fill('whitelist'));
  expect(['below.test', 'zoom.us', 'both.test', 'example.com'].map(host => decide(host))).toEqual(
    Array(4).fill('blocked'),
  );
  expect([decide('localhost', 'http'), decide('bet365.com', 'http')]).toEqual([
    'whitelist',
    'blocked',
  ]);
});

test('switched off, it allows everything but a radio station without encryption', async () => {
  const { filter, active } = await siteFilter({ ...SOUND, policy: 'off' });
  expect(active).toMatchObject({ enabled: false, policy: 'moderate' });
  expect(['http://example.com/', 'x'].map(filter.evaluateUrl)).toEqual(['allowed', 'allowed']);
  expect(['http://example.com/', 'x', 'https://example.com'].map(filter.evaluateRadioUrl)).toEqual([
    'blocked',
    'blocked',
    'allowed',
  ]);
});

const many = (count: number) => Array.from({ length: count }, (_, at) => `host-${at}.test`);

test.each<[string, object, 'taken' | 'refused']>([
  ['500 entries', { customBlacklist: many(500) }, 'taken'],
  ['501 entries', { customBlacklist: many(501) }, 'refused'],
  ['an entry that is no domain', { customBlacklist: ['a.test', 'b test'] }, 'refused'],
  ['an entry of one letter', { customWhitelist: ['a'] }, 'refused'],
  ['an entry that is no text', { customWhitelist: [1] }, 'refused'],
  ['no list', { customWhitelist: 'a.test' }, 'refused'],
  ['another strictness', { policy: 'lax' }, 'refused'],
  ['a payment policy that is none', { paymentPolicy: 'x' }, 'taken'],
])('a stored policy with %s: %s', async (_, change, outcome) => {
  const lastKnownGood = { ...SOUND, revision: 7 };
  const held = await siteFilter({ ...SOUND, revision: 8, ...change, lastKnownGood });
  expect(held.active.revision).toBe(outcome === 'taken' ? 8 : 7);

  const { filter, active } = await siteFilter({ ...SOUND, ...change });
  expect(active.policyHash === '').toBe(outcome === 'refused');
  if (outcome === 'taken') return;
  for (const override of [null, 'off', 'permissive']) {
    filter.setMachinePolicyOverride(override);
    const urls = ['https://example.com/', 'https://zoom.us/'];
    expect(urls.map(filter.evaluateUrl)).toEqual(['blocked', 'whitelist']);
  }
});

test('reads what stands beside the lists with care', async () => {
  const { active } = await siteFilter({
    ...SOUND,
    revision: 3.7,
    updatedAt: 5,
    allowInsecureRadio: 'yes',
    enabled: 'no',
    policyHash: 'f'.repeat(64),
    paymentPolicy: { mode: 'block', allowedDomains: ['b.test', 'A.test', 'b.test', '?'] },
  });
  expect(active).toMatchObject({ revision: 3, updatedAt: null, enabled: true });
  expect(active.allowInsecureRadio).toBe(false);
  expect(active.paymentPolicy).toEqual({
    mode: 'block',
    allowedDomains: ['a.test', 'b.test'],
    monitorDomains: [],
  });
  expect((await siteFilter({ ...SOUND, revision: -1 })).active.revision).toBe(1);
});

/** Computed apart from the program, by `sha256sum`. */
test.each([
  [{}, '6630ccc134f775bd7d523df9bf78c5abc1ddef23dff8c54474e850bb87af3e5c'],
  [
    { allowInsecureRadio: true, revision: 9, updatedAt: 'today' },
    'ee887bdade6a14b80ee1c6bc9ea353c8f52f37b826f3606356d88f2760bdea9c',
  ],
])('the hash speaks for what the policy says: %o', async (change, hash) => {
  expect((await siteFilter({ ...SOUND, ...change })).active.policyHash).toBe(hash);
});

test('an override of the computer stands above the policy and outlives the run', async () => {
  const { filter, stores, start } = await siteFilter();
  const url = 'https://example.com/';
  expect(filter.evaluateUrl(url)).toBe('allowed');
  expect(filter.setMachinePolicyOverride('strict')).toEqual({
    success: true,
    policyOverride: 'strict',
  });
  expect(filter.evaluateUrl(url)).toBe('blocked');
  expect(filter.setMachinePolicyOverride('lax')).toEqual({
    success: false,
    error: 'Invalid machine policy override',
  });
  await stores.written();

  const next = start().filter;
  expect(next.getEffectiveFilterPolicyState()).toMatchObject({
    effectivePolicy: 'strict',
    effectivePolicyEnabled: true,
    machinePolicyOverride: 'strict',
  });
  next.setMachinePolicyOverride(null);
  expect(next.evaluateUrl(url)).toBe('allowed');
});

test('without readable settings only listed hosts load', async () => {
  const { filter, warn } = await siteFilter('unreadable');
  const urls = ['https://example.com/', 'https://zoom.us/'];
  expect(urls.map(filter.evaluateUrl)).toEqual(['blocked', 'whitelist']);
  filter.setMachinePolicyOverride('off');
  expect(urls.map(filter.evaluateUrl)).toEqual(['blocked', 'whitelist']);
  expect(warn).toHaveBeenCalledWith('[site-filter] reading the policy failed: Error');
});

test('every refresh is told to all, with the new policy in force', async () => {
  const { filter, warn } = await siteFilter();
  const seen: (string | number)[] = [];
  filter.onFilterPolicyChanged(() => {
    throw new Error('no station');
  });
  const stop = filter.onFilterPolicyChanged(() => {
    seen.push(filter.getActiveFilterPolicySnapshot().policy);
  });
  filter.setMachinePolicyOverride('strict');
  stop();
  filter.refreshLists();
  expect(seen).toEqual(['strict']);
  expect(warn).toHaveBeenCalledWith('[site-filter] policy-change listener failed: no station');
});

test('remembers the last five hundred answers until the next refresh', async () => {
  const { filter, categoryOf } = await siteFilter();
  const ask = (from: number, to: number) => {
    categoryOf.mockClear();
    for (let at = from; at < to; at += 1) filter.evaluateUrl(`https://example.com/${at}`);
    return categoryOf.mock.calls.length;
  };
  expect([ask(0, 500), ask(0, 500)]).toEqual([500, 0]);
  ask(0, 1); // Now 1 is the one that was asked for longest ago.
  expect([ask(500, 501), ask(0, 1), ask(1, 2)]).toEqual([1, 0, 1]);
  filter.refreshLists();
  expect(ask(0, 1)).toBe(1);
});

test('searches a long address to its end, remembers none and lets none in that is too long', async () => {
  const { filter, categoryOf } = await siteFilter();
  const sized = (length: number, end = '') =>
    'https://example.com/'.padEnd(length - end.length, 'a') + end;
  const computed = (url: string) => {
    categoryOf.mockClear();
    const decisions = [filter.evaluateUrl(url), filter.evaluateUrl(url)];
    expect(decisions[0]).toBe(decisions[1]);
    return [decisions[0], categoryOf.mock.calls.length];
  };
  expect(computed(sized(4096))).toEqual(['allowed', 1]);
  expect(computed(sized(4097))).toEqual(['allowed', 2]);
  expect(computed(sized(16_384, '/cocaine'))).toEqual(['blocked', 2]);
  expect(computed(`${sized(16_384)}#${'a'.repeat(100_000)}`)).toEqual(['allowed', 2]);
  expect(computed(sized(16_385))).toEqual(['blocked', 0]);
});
