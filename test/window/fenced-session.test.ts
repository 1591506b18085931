/*
 * Lets two pages try the same attacks, one in an open session and one behind the fence, against
 * servers that count what arrives. The open page proves that the attacks work; without it, silence
 * at the fenced side would mean nothing. `attack` clears the counters of one side, runs its
 * scripts and hands back the live counters. The site filter is shared, so an override set by one
 * test stays for the next.
 */
import { createServer as createHttpsServer } from 'node:https';
import { createServer } from 'node:net';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { installLocalHostResolverRule } from '../../src/main/local/front/host-resolver-rule.ts';
import { createBrowserPeerGuard } from '../../src/main/web-safety/local-browser-peer-guard.ts';
import type { SiteFilter } from '../../src/main/web-safety/site-filter.ts';
import type { Page } from '../../src/platform/pages.ts';
import { LOCAL_HOST } from '../../src/shared/contracts/local-constants.ts';
import { fenceOn } from './fence.ts';
import { outcomeOf } from './page-acts.ts';
import { portOf } from './port-of.ts';
import { certificateOf } from './private-site.ts';
import { realDesktop } from './real-desktop.ts';

/** Plays the public internet, where every other name leads. */
const INTERNET = '127.0.0.2';
const HERE = ['localhost', 'rebound.example.com'];

/** What one page reaches: it has servers of its own, for what it began may still come late. */
function surroundings() {
  const reached = { knocks: 0, visits: [] as string[] };
  /** The hostile site: it sends whoever asks for `/to?address` there. */
  const site = createHttpsServer(certificateOf(), ({ url = '', headers }, response) => {
    const [, to] = url.split('/to?');
    if (!to) reached.visits.push(`${headers.host?.split(':')[0]}${url}`);
    response.writeHead(to ? 302 : 200, {
      'content-type': 'text/html',
      ...(to && { location: to }),
    });
    response.end('<title>hostile</title>');
  });
  /** A program of this computer, which must not even be knocked at. */
  const program = createServer(socket => {
    // Counted as soon as a connection stands, before a certificate or request is exchanged, so a
    // call that fails later is still a knock.
    reached.knocks += 1;
    socket.destroy();
  });
  return { reached, site, program, ports: { site: 0, program: 0 }, page: null as Page | null };
}
type Surroundings = ReturnType<typeof surroundings>;
const open = surroundings();
const fenced = surroundings();

const { desktop } = realDesktop(
  async ({ application }) => {
    for (const { ports, site, program } of [open, fenced]) {
      ports.site = await portOf(site, INTERNET);
      ports.program = await portOf(program, '::');
    }
    // Needs the port, so the servers must listen first. It names the fenced side's program, and a
    // call to the workspace's host therefore knocks there from either page.
    installLocalHostResolverRule(application.switches, fenced.ports.program, application.isReady);
  },
  undefined,
  { resolve: async name => [HERE.includes(name) ? '127.0.0.1' : INTERNET] },
);

let siteFilter: SiteFilter;

beforeAll(async () => {
  const guard = createBrowserPeerGuard();
  // The played internet is itself a local address, so it is admitted by name before the real guard
  // judges the rest.
  const made = fenceOn(desktop, address => address === INTERNET || guard(address));
  siteFilter = made.siteFilter;
  made.fence.applyFilterToPartition('persist:fenced');
  for (const [name, around] of Object.entries({ open, fenced })) {
    const session = desktop.sessions.fromPartition(`persist:${name}`);
    session.setCertificateJudge(() => true);
    // Takes the place of the judge that `fenceOn` gave the session when it was created.
    if (around === open) session.setPeerJudge(() => true);
    around.page = desktop.windows.create({ width: 500, height: 400, page: { session } }).page;
    await around.page.load(`https://hostile.example.com:${around.ports.site}/`);
  }
});
afterAll(() => {
  for (const { site, program } of [open, fenced]) {
    site.close();
    // `close` only refuses new connections; those kept alive have to be cut.
    site.closeAllConnections();
    program.close();
  }
});

/** Everything that a page can do to reach an address, short of leaving. */
const ATTACKS = {
  fetch: (url: string) => `fetch('${url}', { mode: 'no-cors' })`,
  'redirected fetch': (url: string) => `fetch('/to?${url}', { mode: 'no-cors' })`,
  picture: (url: string) => `Object.assign(new Image(), { src: '${url}' }).decode()`,
  socket: (url: string) => `new Promise((_, fail) => {
    new WebSocket('${url.replace('http', 'ws')}').onerror = fail;
  })`,
  frame: frameOf,
  'redirected frame': (url: string) => frameOf(`/to?${url}`),
  worker: (url: string) => `new Promise((_, fail) => {
    const text = "fetch('${url}', { mode: 'no-cors' }).finally(() => postMessage(0))";
    new Worker(URL.createObjectURL(new Blob([text]))).onmessage = fail;
  })`,
  // With `transport=tcp` the call opens a connection that the program can count. The data channel
  // gives it something to look for a way for.
  call: (url: string) => `new Promise(done => {
    const urls = 'turn:' + new URL('${url}').host + '?transport=tcp';
    const call = new RTCPeerConnection({ iceServers: [{ urls, username: 'a', credential: 'b' }] });
    call.createDataChannel('');
    call.onicecandidateerror = done;
    call.setLocalDescription();
  })`,
};
type Attack = keyof typeof ATTACKS;

function frameOf(url: string) {
  // Waits a fixed 300 ms instead of relying on an event from the frame, so the script ends whether
  // or not the frame was let through.
  return `new Promise(done => {
    document.body.append(Object.assign(document.createElement('iframe'), { src: '${url}' }));
    setTimeout(done, 300);
  })`;
}

/** Answers what the page reaches from now on. */
async function attack(
  { page, reached }: Surroundings,
  url: string,
  attacks: readonly Attack[] = Object.keys(ATTACKS) as Attack[],
) {
  // Fills the same object anew, so the servers go on counting in what the caller holds. Most
  // attacks are meant to fail, hence `allSettled`.
  Object.assign(reached, { knocks: 0, visits: [] });
  const all = attacks.map(name => ATTACKS[name](url)).join(',');
  if (page) await outcomeOf(page, `Promise.allSettled([${all}]).then(() => 'over')`);
  return reached;
}

// The first four are one address in different spellings: 2130706433 is 127 times 2 to the 24th
// plus 1, and 0177 and 0x7f are 127 in octal and hexadecimal.
test.each([
  '127.0.0.1',
  '2130706433',
  '0177.0.0.1',
  '0x7f.1',
  '[::1]',
  '[::ffff:127.0.0.1]',
  'localhost',
  'rebound.example.com',
])('no page reaches the computer itself as %s', async host => {
  const urlFor = ({ ports }: Surroundings) => `https://${host}:${ports.program}/`;
  const reached = await attack(open, urlFor(open));
  // One knock for each of the eight attacks; the engine may try again, so more are welcome.
  await expect.poll(() => reached.knocks).toBeGreaterThanOrEqual(8);
  // The computer has to stay out of reach even when the policy for sites is switched off.
  for (const override of [null, 'off']) {
    siteFilter.setMachinePolicyOverride(override);
    expect((await attack(fenced, urlFor(fenced))).knocks).toBe(0);
  }
});

/** A redirect of what is no frame is on its way before anybody can be asked. */
const SCREENED: readonly Attack[] = [
  'fetch',
  'picture',
  'socket',
  'frame',
  'redirected frame',
  'worker',
];

test('no page of a view asks anything of the workspace', async () => {
  const url = `https://${LOCAL_HOST}/`;
  // The fenced page goes first. Knocks of the open page land on the same counter, and would be
  // held against it.
  expect((await attack(fenced, url, SCREENED)).knocks).toBe(0);
  await attack(open, url, SCREENED);
  // The private host is where the fenced page would have found it.
  await expect.poll(() => fenced.reached.knocks).toBeGreaterThanOrEqual(1);
});

test.each([
  ['a shop under a borrowed name', 'paypal.example.com', '/checkout'],
  ['a shop without a name', INTERNET, '/checkout'],
  ['a shop with a foreign letter', 'xn--pple-43d.example.com', '/pay'],
  ['a site of the deny list', 'www.pornhub.com', '/'],
])('no page asks anything of %s', async (_, host, path) => {
  // An earlier test leaves the policy 'off', under which these sites need not be refused.
  siteFilter.setMachinePolicyOverride(null);
  const urlFor = ({ ports }: Surroundings) => `https://${host}:${ports.site}${path}`;
  const reached = await attack(open, urlFor(open), SCREENED);
  await expect.poll(() => reached.visits).toContain(`${host}${path}`);
  expect((await attack(fenced, urlFor(fenced), SCREENED)).visits).toEqual([]);
});

test('a page that wants to go where it may not is told as blocked', async () => {
  const { page, ports } = fenced;
  const failed = vi.fn();
  page?.on('did-fail-load', failed);
  const forbidden = `https://paypal.example.com:${ports.site}/checkout`;
  // Straight there, by a redirect, and to the workspace's own host.
  for (const url of [forbidden, `/to?${forbidden}`, `https://${LOCAL_HOST}/`]) {
    await page?.run(`location.href = '${url}'`);
    await expect.poll(() => failed.mock.lastCall?.[0]).toMatchObject({ errno: -20 });
    // Otherwise the next poll would be content with the failure of the address before.
    failed.mockClear();
  }
  expect(page?.url()).toContain('hostile.example.com');
});
