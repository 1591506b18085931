/*
 * Checks the loopback listener that waits for the browser to come back from a sign-in. The open
 * helper starts a listener on a manual clock and notes it for closing, and visit sends a request
 * to its redirect address. A proper return settles the outcome and ends the listening, while a
 * refused one is answered with status 400, counted, and leaves the wait as it was. A time-out, an
 * abort and a close settle the outcome too. The pages are in Arabic because the shell set before
 * each test says so.
 */
import { execFile, execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { connect, createServer } from 'node:net';
import { networkInterfaces } from 'node:os';
import { promisify } from 'node:util';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import {
  type LoopbackReturn,
  openLoopbackReturn,
} from '../../../../../src/main/local/account/browser/loopback-return.ts';
import type { LoopbackReturnOptions } from '../../../../../src/main/local/account/browser/return-options.ts';
import { returnPagesFor } from '../../../../../src/main/local/account/browser/return-pages.ts';
import { setLoopbackReturnShell } from '../../../../../src/main/local/account/browser/return-shell.ts';
import { browse, type Visit } from '../../../../support/browse.ts';
import { manualClock } from '../../../../support/manual-clock.ts';

const STATE = 's'.repeat(43);
const accepted = vi.fn();
const opened: LoopbackReturn[] = [];
let clock = manualClock();

beforeEach(() => {
  // Renewed for each test, since the listener is handed whichever clock is current when open is
  // called.
  clock = manualClock();
  accepted.mockReset();
  setLoopbackReturnShell({ language: () => 'ar', accepted });
});
// Taking the handles out with splice empties the list, so no test closes those of an earlier one.
afterEach(() => Promise.all(opened.splice(0).map(handle => handle.close())));

async function open(options: Partial<LoopbackReturnOptions> = {}) {
  const handle = await openLoopbackReturn({ state: STATE, timeoutMs: 60_000, ...options }, clock);
  opened.push(handle);
  return handle;
}

/** As a browser comes back, by the address it was given. */
async function visit({ redirectUri }: LoopbackReturn, query: string, how: Visit & Path = {}) {
  // The address comes from the handle because the port differs from one listener to the next.
  const { status, page } = await browse(`${redirectUri}${how.path ?? '/'}?${query}`, how);
  return { status, page };
}

interface Path {
  readonly path?: string;
}

const right = `state=${STATE}&code=abc`;
const pages = returnPagesFor('ar');
const text = (page: Uint8Array) => Buffer.from(page).toString();

test('a return with a code is accepted once, answered with its page, and brings us forward', async () => {
  const handle = await open();
  expect(handle.redirectUri).toBe(`http://localhost:${handle.port}`);
  expect(await visit(handle, `${right}&session_state=x`)).toEqual({
    status: 200,
    page: text(pages.accepted),
  });
  expect(await handle.outcome).toEqual({ kind: 'code', code: 'abc' });
  // The shell is told some time after the outcome settles, hence the poll.
  await expect.poll(() => accepted).toHaveBeenCalledOnce();
  // One accepted return ends the listening, so the same address cannot be used a second time.
  await expect(visit(handle, right)).rejects.toThrow();
});

const addresses = Object.values(networkInterfaces()).flatMap(found => found ?? []);
test.runIf(addresses.some(({ address }) => address === '::1')).each(['::1', '::ffff:127.0.0.1'])(
  'it is heard where a browser may look first (%s), and by nobody else',
  async at => {
    const handle = await open();
    // A browser may resolve localhost to ::1 first. If another program could take that address on
    // the same port, it would receive the code, so listening there has to fail.
    const neighbour = createServer().listen({ host: '::1', port: handle.port });
    await expect(once(neighbour, 'listening')).rejects.toThrow('EADDRINUSE');
    expect(await visit(handle, right, { at })).toMatchObject({ status: 200 });
    expect(await handle.outcome).toEqual({ kind: 'code', code: 'abc' });
  },
);

// Starting a process under another user id takes root, so the test is skipped elsewhere.
test.runIf(process.getuid?.() === 0)(
  'another user of the computer brings nothing back',
  async () => {
    const handle = await open();
    const theirs = { uid: 12345, cwd: '/', encoding: 'utf8' } as const;
    // Bash opens the connection itself through /dev/tcp. The request is correct in state, code and
    // host, so the user behind it is the one thing left to refuse.
    const ask = `exec 3<>/dev/tcp/127.0.0.1/${handle.port}
    printf 'GET /?${right} HTTP/1.1\\r\\nhost: localhost:${handle.port}\\r\\n\\r\\n' >&3`;
    // Has hung up before anybody here can look.
    execFileSync('bash', ['-c', ask], theirs);
    const { stdout } = await promisify(execFile)('bash', ['-c', `${ask}; cat <&3`], theirs);
    expect(stdout).toContain(' 400 ');
    // Both calls count, the one that hung up early and the one that read its 400. The right user
    // still gets in afterwards.
    expect(handle.refusedCount).toBe(2);
    expect((await visit(handle, right)).status).toBe(200);
  },
);

describe('what is not the browser’s own return is refused and changes nothing', () => {
  // Builds extra members to reach the limit. State and code take two places, so 30 more make 32
  // and pass below, while 31 more make 33 and are refused.
  const members = (count: number) => Array.from({ length: count }, (_, at) => `&m${at}=1`).join('');

  test.each<[string, string, (Visit & Path)?]>([
    ['another state', `state=${'t'.repeat(43)}&code=abc`],
    ['no state', 'code=abc'],
    ['the state twice', `${right}&state=${STATE}`],
    ['a code and an error', `${right}&error=access_denied`],
    ['neither', `state=${STATE}`],
    ['a code with a space', `state=${STATE}&code=a+b`],
    ['a code too long', `state=${STATE}&code=${'a'.repeat(4097)}`],
    ['an error out of its characters', `state=${STATE}&error=%22`],
    ['too many members', `${right}${members(31)}`],
    ['a target too long', `${right}&more=${'a'.repeat(8192)}`],
    ['another path', right, { path: '/return' }],
    ['a fragment', `${right}#`],
    ['another method', right, { method: 'POST' }],
    ['another host', right, { headers: { host: '127.0.0.1:80' } }],
    ['an origin', right, { headers: { origin: 'null' } }],
    ['a script’s request', right, { headers: { 'sec-fetch-mode': 'cors' } }],
    ['a frame', right, { headers: { 'sec-fetch-dest': 'iframe' } }],
  ])('%s', async (_, query, how) => {
    const handle = await open();
    expect(await visit(handle, query, how)).toEqual({ status: 400, page: text(pages.refused) });
    expect(handle.refusedCount).toBe(1);
    const navigation = { 'sec-fetch-mode': 'navigate', 'sec-fetch-dest': 'document' };
    // The proper return comes after the refusal and on the same listener, which shows that the
    // refusal used nothing up. It also carries the headers of a real page navigation.
    await visit(handle, `${right}${members(30)}`, { headers: navigation });
    expect(await handle.outcome).toEqual({ kind: 'code', code: 'abc' });
  });
});

test('a request that is no HTTP is counted and cut', async () => {
  const handle = await open();
  // A host of 20,000 characters is more than Node's HTTP server takes by default, so the
  // connection ends without a page. The refusal is counted all the same.
  await expect(visit(handle, right, { headers: { host: 'x'.repeat(20_000) } })).rejects.toThrow();
  expect(handle.refusedCount).toBe(1);
});

test('an error that opens the browser again leaves us in the background, any other does not', async () => {
  const again = await open({ againOn: ['login_required'] });
  const answer = await visit(again, `state=${STATE}&error=login_required`);
  expect(answer).toEqual({ status: 200, page: text(pages.again) });
  // The listener is gone even though the sign-in goes on, because the next opening of the browser
  // uses a new one.
  await expect(visit(again, right)).rejects.toThrow();
  expect(accepted).not.toHaveBeenCalled();

  const over = await open({ againOn: ['login_required'] });
  // The caller closes at once; the page still arrives whole.
  void over.outcome.then(over.close);
  const denied = `state=${STATE}&error=access_denied&error_description=No`;
  expect(await visit(over, denied)).toEqual({ status: 200, page: text(pages.unfinished) });
  expect(await over.outcome).toEqual({ kind: 'error', error: 'access_denied' });
  await expect.poll(() => accepted).toHaveBeenCalledOnce();
});

test('the browser gets in past callers that stay silent', async () => {
  const handle = await open();
  const silent = Array.from({ length: 16 }, () => connect(handle.port, '127.0.0.1'));
  await Promise.all(
    silent.map(caller =>
      once(
        caller.on('error', () => {}),
        'connect',
      ),
    ),
  );
  expect((await visit(handle, right)).status).toBe(200);
});

test('hands over the further members that were asked for, as far as they came', async () => {
  // The 60,000 characters exceed the usual limit on the target, so it is raised. The scope never
  // comes and is missing from the result, and the member named other was not asked for and is
  // dropped.
  const options = { alsoRead: ['picked_file_ids', 'scope'], maxTargetChars: 65_536 };
  const handle = await open(options);
  const files = 'f'.repeat(60_000);
  await visit(handle, `${right}&picked_file_ids=${files}&other=1`);
  expect(await handle.outcome).toEqual({
    kind: 'code',
    code: 'abc',
    also: { picked_file_ids: files },
  });
});

test('after the time-out a late return reads for a while that nobody waits', async () => {
  const handle = await open({ expiredPageMs: 1_200_000 });
  await clock.advance(60_000);
  expect(await handle.outcome).toEqual({ kind: 'timeout' });
  // Closing after the time-out does not take the late page away. It stays until its own time is
  // over: 600,000 ms later it is still served, and at 1,200,000 ms it is gone.
  await handle.close();
  await clock.advance(600_000);
  expect((await visit(handle, right)).page).toBe(text(pages.refused));
  await clock.advance(600_000);
  await expect(visit(handle, right)).rejects.toThrow();
});

test('a time-out without such a time, an abort and a close each end the wait', async () => {
  const stopped = new AbortController();
  const [late, aborted, closed] = [
    await open(),
    await open({ signal: stopped.signal }),
    await open(),
  ];
  // The abort and the close come before the clock moves. The other way round, all three would end
  // as a time-out.
  stopped.abort();
  await closed.close();
  await clock.advance(60_000);
  const outcomes = await Promise.all([late.outcome, aborted.outcome, closed.outcome]);
  expect(outcomes.map(({ kind }) => kind)).toEqual(['timeout', 'aborted', 'aborted']);
  for (const handle of [late, aborted, closed])
    await expect(visit(handle, right)).rejects.toThrow();

  // A signal that was aborted beforehand still gives a handle, whose outcome is settled as
  // aborted.
  expect((await (await open({ signal: AbortSignal.abort() })).outcome).kind).toBe('aborted');
});

// Several rows sit one step outside a limit: 31 characters of state, 8,191 of target, 3,600,001
// ms. The name code is refused as a further parameter because the listener reads it anyway, and a
// name given twice is refused too.
test.each<[string, object]>([
  ['A sign-in state of at least 32 characters is required.', { state: 's'.repeat(31) }],
  ['The return address is localhost or 127.0.0.1.', { host: '::1' }],
  ['alsoRead names at most four other parameters, each [a-z_]{1,40}.', { alsoRead: ['code'] }],
  ['alsoRead names at most four other parameters, each [a-z_]{1,40}.', { alsoRead: ['a', 'a'] }],
  ['maxTargetChars is between 8,192 and 65,536.', { maxTargetChars: 8191 }],
  ['The pages speak he, en or ar.', { language: 'fr' }],
  ['The purpose is sign-in or connection.', { purpose: 'mail' }],
  ['againOn names at most four error values.', { againOn: ['"'] }],
  ['expiredPageMs is between 0 and an hour.', { expiredPageMs: 3_600_001 }],
])('%s (%j)', async (message, options) => {
  await expect(open(options)).rejects.toThrow(message);
});
