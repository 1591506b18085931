import { expect, test } from 'vitest';
import { createSettingsStores } from '../../../src/main/page-gate/settings-stores.ts';
import { getLocalUnsafeUrlCategory } from '../../../src/main/web-safety/local-filter-lists.ts';
import { screenFilterRequest } from '../../../src/main/web-safety/request-screening.ts';
import { createSiteFilter } from '../../../src/main/web-safety/site-filter.ts';

function siteFilter(override: 'off' | null) {
  const nowhere = { folder: '/nowhere', writeFile: async () => {} };
  const stores = createSettingsStores({ ...nowhere, packaged: true, log: () => {} });
  const filter = createSiteFilter({ stores, categoryOf: getLocalUnsafeUrlCategory });
  filter.setMachinePolicyOverride(override);
  return filter;
}

const SEARCH = 'https://www.google.com/search?q=weather';
const SAFE = { redirect: `${SEARCH}&safe=active` };

test.each([
  // What the filter says of the address, and what it says when it is off.
  ['https://example.com/', 'main-frame', true, true],
  ['https://www.pornhub.com/', 'main-frame', false, true],
  ['https://www.pornhub.com/', 'other', false, true],
  ['wss://www.pornhub.com/', 'other', false, true],
  ['http://example.com/', 'sub-frame', false, true],
  ['ws://example.com/', 'other', false, true],
  // The marks of deceit count whether it is on or not, also for a listed host.
  ['https://person:secret@www.google.com/', 'main-frame', false, false],
  ['https://paypal.example.com/checkout', 'other', false, false],
  ['wss://paypal.example.com/checkout', 'other', false, false],
  ['http://www.google.com/checkout', 'other', false, false],
  ['https://93.184.215.14/checkout', 'other', false, false],
  ['nonsense', 'other', false, false],
  [SEARCH, 'main-frame', SAFE, true],
  [SEARCH, 'sub-frame', SAFE, true],
  [SEARCH, 'other', true, true],
  [SAFE.redirect, 'main-frame', true, true],
] as const)('a request to %s as %s', (url, type, on, off) => {
  expect(screenFilterRequest({ url, type }, siteFilter(null))).toEqual(on);
  expect(screenFilterRequest({ url, type }, siteFilter('off'))).toEqual(off);
});
