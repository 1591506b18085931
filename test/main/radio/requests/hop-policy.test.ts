/*
 * Pins what assertRadioHopAllowed admits and the exact words of each refusal. The address itself
 * is judged, the site filter is asked before the name service, and every resolved address has to
 * be public. The helper reduces a check to 'admitted' or its failure message, while other tests
 * look at the returned addresses and the error codes. One manual clock is shared by all of them.
 */
import { expect, test, vi } from 'vitest';
import {
  assertRadioHopAllowed,
  type HopPolicy,
} from '../../../../src/main/radio/requests/hop-policy.ts';
import { manualClock } from '../../../support/manual-clock.ts';

const PUBLIC = ['8.8.8.8', '2606:4700::1111'];
const policy: HopPolicy = { evaluateUrl: () => 'allowed', resolveHost: async () => PUBLIC };
const limits = { signal: new AbortController().signal, timeoutMs: 5000, clock: manualClock() };

async function outcome(url: string, changes: Partial<HopPolicy> = {}) {
  // Both results are handled before the clock moves, so a check that fails during the advance
  // leaves no unhandled rejection.
  const judged = assertRadioHopAllowed(url, { ...policy, ...changes }, limits).then(
    () => 'admitted',
    (error: Error) => error.message,
  );
  // Lets the whole time limit pass, so a name service that stays silent ends in a timeout instead
  // of hanging the test. A check that has already settled is not affected.
  await limits.clock.advance(5000);
  return judged;
}

test.each([
  ['https://radio.example.com/live?x=1', 'admitted'],
  ['https://radio.example.com:443/', 'admitted'],
  ['https://radio.example.com:8443/', 'admitted'],
  ['https://localhost.example.com/', 'admitted'],
  ['https://8.8.8.8/', 'admitted'],
  ['https://[2606:4700::1111]/', 'admitted'],
  ['http://radio.example.com/', 'insecure-station-blocked: plaintext http'],
  ['http://user@radio.example.com/', 'blocked-by-site-filter: credentials in url'],
  ['ftp://radio.example.com/', 'blocked-by-site-filter: scheme ftp:'],
  ['radio.example.com', 'blocked-by-site-filter: unparseable url'],
  [`https://radio.example.com/${'a'.repeat(2022)}`, 'admitted'],
  [`https://radio.example.com/${'a'.repeat(2023)}`, 'blocked-by-site-filter: url too long'],
  ['https://:secret@radio.example.com/', 'blocked-by-site-filter: credentials in url'],
  ['https://radio.example.com:6667/', 'blocked-by-site-filter: restricted port 6667'],
  ['https://127.0.0.1:0/', 'blocked-by-site-filter: restricted port 0'],
  ['https://127.0.0.1/', 'blocked-by-site-filter: non-public address'],
  ['https://0x7f.1/', 'blocked-by-site-filter: non-public address'],
  ['https://2130706433./', 'blocked-by-site-filter: non-public address'],
  ['https://[::1]/', 'blocked-by-site-filter: non-public address'],
  ['https://[::ffff:192.168.0.1]/', 'blocked-by-site-filter: non-public address'],
  ['https://printer/', 'blocked-by-site-filter: special-use host name'],
  ['https://printer.LOCAL./', 'blocked-by-site-filter: special-use host name'],
  ['https://nas.home.arpa/', 'blocked-by-site-filter: special-use host name'],
])('%s: %s', async (url, expected) => {
  expect(await outcome(url)).toBe(expected);
});

test('hands on the addresses that were judged', async () => {
  // A literal address is its own result and comes back without the brackets of the URL.
  const literal = await assertRadioHopAllowed('https://[2606:4700::1111]/a', policy, limits);
  expect(literal.addresses).toEqual(['2606:4700::1111']);
  // The full list is returned with the parsed URL, so the request can connect to the judged
  // addresses without a second lookup.
  const named = await assertRadioHopAllowed('https://Radio.example.com', policy, limits);
  expect([named.url.href, named.addresses]).toEqual(['https://radio.example.com/', PUBLIC]);
});

test('asks the site filter before the name service', async () => {
  const resolveHost = vi.fn(policy.resolveHost);
  const blocking: HopPolicy = { evaluateUrl: () => 'blocked', resolveHost };
  expect(await outcome('https://radio.example.com/', blocking)).toBe(
    'blocked-by-site-filter: site filter',
  );
  expect(resolveHost).not.toHaveBeenCalled();
});

// One private address spoils the whole list, and an entry that is no text counts as non-public. An
// answer that is not a list counts as having no address. The text of a thrown error, which names
// the host, is replaced by 'dns failure'.
test.each<[string, () => unknown, string]>([
  [
    'a private one among others',
    () => ['8.8.8.8', '10.0.0.1'],
    'blocked-by-site-filter: host resolves to a non-public address',
  ],
  [
    'something else than texts',
    () => [8],
    'blocked-by-site-filter: host resolves to a non-public address',
  ],
  ['none', () => [], 'network: no address'],
  ['no list', () => '8.8.8.8', 'network: no address'],
  [
    'a failure',
    () => {
      throw new Error('ENOTFOUND radio.example.com');
    },
    'network: dns failure',
  ],
  ['nothing in time', () => new Promise(() => {}), 'network: dns timeout'],
])('the name service answers %s', async (_, answer, expected) => {
  // The cast admits answers that the type forbids, and a resolver that throws at once instead of
  // rejecting.
  const resolveHost = answer as HopPolicy['resolveHost'];
  expect(await outcome('https://radio.example.com/', { resolveHost })).toBe(expected);
});

test('an abort ends the wait for the name service, and its later failure stays silent', async () => {
  const caller = new AbortController();
  // Replaced on each lookup, so the test can make that lookup fail after the check has ended.
  let fail = (_: Error) => {};
  const resolveHost = () =>
    new Promise<never>((_, reject) => {
      fail = reject;
    });
  const url = 'https://radio.example.com/';
  const ended = { ...limits, signal: caller.signal };
  const check = () => assertRadioHopAllowed(url, { ...policy, resolveHost }, ended);
  const waiting = check();
  // Gives the check a turn to get under way before the abort.
  await Promise.resolve();
  caller.abort();
  await expect(waiting).rejects.toMatchObject({ code: 'aborted', detail: 'cancelled' });
  // Nobody waits for this lookup any more. Left unhandled, its rejection would be reported by
  // Vitest as an error of the run.
  fail(new Error('too late'));
  // The signal is already aborted here. The lookup never answers and the clock stands still, so
  // only the signal can end this check.
  await expect(check()).rejects.toMatchObject({ code: 'aborted' });
});
