/*
 * Checks fetchRadioJson against played answers: the host is judged first, then one request goes
 * out, and status, type, size, encoding and syntax all have to hold before a value comes back. The
 * helper turns a failure into its message, so values and faults can be compared in the same way.
 * Time passes only when a test advances the manual clock.
 */
import { expect, test, vi } from 'vitest';
import { fetchRadioJson } from '../../../../src/main/radio/requests/fetch-json.ts';
import type { RadioResponse } from '../../../../src/main/radio/requests/radio-request.ts';
import { type Clock, wait } from '../../../../src/shared/timers.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { type PlayedAnswer, playedRequest, playedResponse } from './played-answer.ts';

/**
 * The addresses are what the name service will answer. The default is public, and a private one
 * stops the fetch before the request.
 */
function fetchJson(
  answer: (clock: Clock) => RadioResponse | Promise<RadioResponse>,
  addresses = ['1.2.3.4'],
) {
  const clock = manualClock();
  const onHostResolved = vi.fn();
  const { request, isEnded } = playedRequest(() => answer(clock));
  const outcome = fetchRadioJson('https://directory.example.com/json', {
    request,
    policy: { evaluateUrl: () => 'allowed', resolveHost: async () => addresses },
    maxBytes: 100,
    timeoutMs: 3000,
    signal: new AbortController().signal,
    onHostResolved,
    clock,
  }).catch((error: Error) => error.message);
  return { clock, onHostResolved, request, isEnded, outcome };
}

const JSON_TYPE = { 'content-type': 'application/json; charset=utf-8' };

// The last row is valid JSON, but its 101 bytes exceed the cap of 100.
test.each<[string, PlayedAnswer, unknown]>([
  ['a list', { body: ['[1,', '"é"]'] }, [1, 'é']],
  ['nothing, in JSON', { body: ['null'] }, null],
  ['a mark first', { body: ['\ufeff{}'] }, {}],
  ['a kind of JSON', { headers: { 'content-type': ['application/a+json'] }, body: ['1'] }, 1],
  [
    'another type',
    { headers: { 'content-type': 'text/json' } },
    'network: directory answered a non-JSON body',
  ],
  ['no type', { headers: {} }, 'network: directory answered a non-JSON body'],
  ['a fault', { statusCode: 503 }, 'network: directory status 503'],
  [
    'another place',
    { statusCode: 302, headers: { location: '/a' } },
    'network: directory redirect refused',
  ],
  ['no UTF-8', { body: [Uint8Array.of(0x22, 0xff, 0x22)] }, 'network: directory body is not UTF-8'],
  ['half of it', { body: ['[1,'] }, 'network: directory body is not JSON'],
  ['too much', { body: ['1'.repeat(101)] }, 'network: body too large'],
])('the directory answers %s', async (_, answer, expected) => {
  // A row's headers replace JSON_TYPE as a whole, so an empty object means no content type at all.
  const { outcome, request, isEnded, onHostResolved } = fetchJson(() =>
    playedResponse({ headers: JSON_TYPE, ...answer }),
  );
  expect(await outcome).toEqual(expected);
  expect(request).toHaveBeenCalledTimes(1);
  expect(request.mock.lastCall?.[0].headers).toEqual({ Accept: 'application/json' });
  // Counted even when the answer turns out useless, because the host did resolve.
  expect(onHostResolved).toHaveBeenCalledTimes(1);
  // Rows without a body fail by status or type before anything is read. The request must then be
  // ended, or its connection would be left open.
  if (!answer.body) expect(isEnded()).toBe(true);
});

test('the answer and its body share one time', async () => {
  // Neither yields nor finishes, so nothing but the time limit can end the read.
  async function* silent() {
    yield await new Promise<never>(() => {});
  }
  const { clock, outcome, isEnded } = fetchJson(async clock => {
    // Uses up 2000 of the 3000 ms, which leaves 1000 for the body. If the body had a limit of its
    // own, the failure would come at 5000.
    await wait(clock, 2000);
    return playedResponse({ headers: JSON_TYPE, body: silent() });
  });
  await clock.advance(2999);
  expect(isEnded()).toBe(false);
  await clock.advance(1);
  expect(await outcome).toBe('network: body read timed out');
  expect(isEnded()).toBe(true);
});

test('asks nobody on the own network, and counts no name that leads there', async () => {
  const { outcome, request, onHostResolved } = fetchJson(() => playedResponse(), ['10.0.0.1']);
  expect(await outcome).toMatch('blocked-by-site-filter');
  // The callback is silent as well: a name that leads to a private address does not count as
  // resolved.
  expect([request.mock.calls, onHostResolved.mock.calls]).toEqual([[], []]);
});
