/*
 * Checks who has to end a request opened by openRadioHop. The hop ends it itself on a redirect, a
 * failure, a timeout or an abort by the caller, but a plain response stays open until its reader
 * calls abort(). The helper gives each hop its own clock and caller, and isEnded looks at the
 * signal that the request received.
 */
import { expect, test } from 'vitest';
import { RadioFailure } from '../../../../src/main/radio/radio-failure.ts';
import { openRadioHop } from '../../../../src/main/radio/requests/open-hop.ts';
import type { RadioResponse } from '../../../../src/main/radio/requests/radio-request.ts';
import { manualClock, settled } from '../../../support/manual-clock.ts';
import { type PlayedAnswer, playedRequest, playedResponse } from './played-answer.ts';

function open(answer: () => RadioResponse | Promise<RadioResponse>, icyMetadata?: boolean) {
  const clock = manualClock();
  const caller = new AbortController();
  const played = playedRequest(answer);
  const hop = {
    url: new URL('https://radio.example.com/live'),
    addresses: ['1.2.3.4'],
    accept: 'audio/*',
    ...(icyMetadata !== undefined && { icyMetadata }),
    signal: caller.signal,
    timeoutMs: 8000,
    clock,
  };
  const ask = () => openRadioHop(played.request, hop);
  // An opened hop would become '[object Object]' here, so a test that expects a fault fails
  // visibly and does not pass by accident.
  const fault = () => ask().then(String, (error: Error) => error.message);
  return { ...played, clock, caller, ask, fault };
}

test('leaves an answer to whoever reads it', async () => {
  const { ask, request, isEnded, clock, caller } = open(playedResponse, true);
  const hop = await ask();
  expect(request.mock.lastCall?.[0]).toMatchObject({
    url: 'https://radio.example.com/live',
    addresses: ['1.2.3.4'],
    headers: { Accept: 'audio/*', 'Icy-MetaData': '1' },
  });
  // From the answer on, neither the caller's signal nor the limit of 8000 ms touches the request,
  // even after a minute.
  caller.abort();
  await clock.advance(60_000);
  expect(isEnded()).toBe(false);
  if (hop.kind === 'response') hop.abort();
  expect(isEnded()).toBe(true);
});

// A redirect needs a redirect status and exactly one location. With none or two the answer stays a
// plain response, and so do 304 and 201 even with a location.
test.each<[PlayedAnswer, string | null]>([
  [{ statusCode: 301, headers: { location: ['/a'] } }, '/a'],
  [{ statusCode: 308, headers: { location: 'https://b.example.com/' } }, 'https://b.example.com/'],
  [{ statusCode: 302 }, null],
  [{ statusCode: 302, headers: { location: ['/a', '/b'] } }, null],
  [{ statusCode: 304, headers: { location: '/a' } }, null],
  [{ statusCode: 201, headers: { location: '/a' } }, null],
])('%j leads to %s', async (answer, location) => {
  const { ask, isEnded } = open(() => playedResponse(answer));
  const { statusCode } = answer;
  expect(await ask()).toMatchObject(
    location === null ? { kind: 'response' } : { kind: 'redirect', statusCode, location },
  );
  // A redirect is ended at once, since only its location is used. Any other answer still has a
  // reader to come.
  expect(isEnded()).toBe(location !== null);
});

// A RadioFailure keeps its code and text. Anything else becomes 'network', with its message cut to
// 200 characters: 201 go in and 200 come out.
test.each<[string, unknown, string]>([
  ['a refusal', new RadioFailure('blocked-by-site-filter', 'x'), 'blocked-by-site-filter: x'],
  ['a broken connection', new Error('a'.repeat(201)), `network: ${'a'.repeat(200)}`],
  ['no error at all', 'gone', 'network: gone'],
])('fails by %s, and ends the request', async (_, failure, message) => {
  const { fault, isEnded } = open(() => Promise.reject(failure));
  expect(await fault()).toBe(message);
  expect(isEnded()).toBe(true);
});

test.each<[string, (hop: ReturnType<typeof open>) => unknown, string]>([
  ['the time is over', ({ clock }) => clock.advance(8000), 'network: no response in time'],
  ['the caller gives up', ({ caller }) => caller.abort(), 'aborted: cancelled'],
])('when %s, nobody hears what comes later', async (_, end, message) => {
  // Tries both late outcomes, an answer and a failure, after the hop has already given up.
  for (const isAnswered of [true, false]) {
    let settle = () => {};
    const later = new Promise<RadioResponse>((resolve, reject) => {
      settle = () => (isAnswered ? resolve(playedResponse()) : reject(new Error('too late')));
    });
    const hop = open(() => later);
    const fault = hop.fault();
    // One millisecond before the limit the request must still be running, so the end that follows
    // is the row's doing.
    await hop.clock.advance(7999);
    expect(hop.isEnded()).toBe(false);
    await end(hop);
    expect(await fault).toBe(message);
    // The request is ended and the clock has nothing left waiting, so no timer outlives the hop.
    expect([hop.isEnded(), hop.clock.waiting]).toEqual([true, 0]);
    // Settles the request too late. The pause after it gives an unhandled rejection time to show
    // itself.
    settle();
    await settled();
  }
});

test('asks nothing for a caller who has gone', async () => {
  const { fault, caller, request } = open(playedResponse);
  // Comes before fault() is called, which is possible because the helper does not ask until then.
  caller.abort();
  expect(await fault()).toBe('aborted: cancelled');
  expect(request).not.toHaveBeenCalled();
});
