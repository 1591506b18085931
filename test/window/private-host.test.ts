/*
 * Checks in real windows which requests carry the secret and which certificate is accepted under
 * the private name. Both sites note the secret that came with a request, so a test loads a page,
 * has it ask for something and then reads those notes. The tests share one page and both sites,
 * and their order counts, because the change of certificate is not undone.
 */
import { randomBytes } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { installLocalHostResolverRule } from '../../src/main/local/front/host-resolver-rule.ts';
import { applyLocalSessionPolicy } from '../../src/main/local/session/session-policy.ts';
import { spkiPinOf } from '../../src/main/local/vault/certificate/installation-certificate.ts';
import type { Page } from '../../src/platform/pages.ts';
import type { Session } from '../../src/platform/sessions.ts';
import {
  LOCAL_HOST,
  LOCAL_ORIGIN,
  secretHeaderValue,
} from '../../src/shared/contracts/local-constants.ts';
import { foreignSite, privateSite } from './private-site.ts';
import { realDesktop } from './real-desktop.ts';

const requestSecret = randomBytes(32);
const SECRET = secretHeaderValue(requestSecret);

let foreign: Awaited<ReturnType<typeof foreignSite>>;
let site: Awaited<ReturnType<typeof privateSite>>;
/**
 * Each step needs the one before it: the private site redirects to the foreign one's address, and
 * the resolver rule takes the private site's port.
 */
const { desktop } = realDesktop(async ({ application }) => {
  foreign = await foreignSite();
  site = await privateSite(foreign.url);
  installLocalHostResolverRule(application.switches, site.port, application.isReady);
});
let session: Session;
let page: Page;

beforeAll(() => {
  session = desktop.sessions.fromPartition('private');
  const policy = { pin: spkiPinOf(site.publicKey), requestSecret };
  applyLocalSessionPolicy(session, policy, { defaultSession: desktop.sessions.default });
  page = desktop.windows.create({ width: 500, height: 400, page: { session } }).page;
});
afterAll(() => {
  site.close();
  foreign.close();
});

test('pages of the private host are trusted by their pinned certificate and sent the secret', async () => {
  await page.load(`${LOCAL_ORIGIN}/desk`);
  expect(page.title()).toBe('/desk');
  await page.run(`fetch('/fetched'); new WebSocket('wss://' + location.host + '/socket')`);
  const secrets = { '/desk': SECRET, '/fetched': SECRET, '/socket': SECRET };
  await expect.poll(() => site.secrets).toMatchObject(secrets);
});

test('no other page and no other host gets the secret', async () => {
  await page.load(`${LOCAL_ORIGIN}/desk`);
  // The private site redirects both the fetch and the navigation to the foreign one. The query
  // gives the navigation an entry of its own in `secrets`, and it starts even if the fetch fails.
  await page.run(`fetch('/away').catch(() => {}).then(() => { location.href = '/away?again'; })`);
  await expect.poll(() => site.secrets).toHaveProperty(['/away?again'], SECRET);

  await page.load(foreign.url);
  const ask = `fetch('${LOCAL_ORIGIN}/asked'); new WebSocket('wss://${LOCAL_HOST}/listened')`;
  await page.run(ask);
  await expect.poll(() => site.secrets).toMatchObject({ '/asked': '', '/listened': '' });
  // This holds only if the foreign site was asked at least once and each time without the secret;
  // with no request at all the set would be empty and the test would fail.
  expect(new Set(foreign.secrets)).toEqual(new Set(['']));
});

test('the way back to a page that has moved away takes no secret along', async () => {
  await page.load(`${LOCAL_ORIGIN}/moved`);
  await page.load(foreign.url);
  const refused = new Promise(resolve => page.on('did-fail-load', resolve));
  // The private site showed `/moved` once and redirects it from then on, so going back asks it
  // again and is led to the foreign site.
  page.back();
  await refused;
  expect(new Set(foreign.secrets)).toEqual(new Set(['']));
});

test('another certificate under the private name is refused', async () => {
  site.takeOver();
  await expect(page.load(`${LOCAL_ORIGIN}/desk`)).rejects.toMatchObject({ errno: -202 });
});

test('a session without the pin trusts nothing there', async () => {
  // Created without a session, this page is not in the `private` one that was given the pin.
  const other = desktop.windows.create({ width: 500, height: 400 }).page;
  await expect(other.load(`${LOCAL_ORIGIN}/desk`)).rejects.toMatchObject({ errno: -202 });
});
