/*
 * Checks the limits that readRadioBodyCapped sets on a body: the declared length, the bytes that
 * really come, the time and the caller's signal. The helper allows 10 bytes and 3000 ms, turns
 * bytes or failure into text, and passes a mock as abort to show whether the request was ended.
 */
import { expect, test, vi } from 'vitest';
import { readRadioBodyCapped } from '../../../../src/main/radio/requests/read-body.ts';
import { manualClock, settled } from '../../../support/manual-clock.ts';
import { type PlayedAnswer, playedResponse } from './played-answer.ts';

function read(answer: PlayedAnswer) {
  const clock = manualClock();
  const caller = new AbortController();
  const abort = vi.fn();
  const body = readRadioBodyCapped(
    { kind: 'response', response: playedResponse(answer), abort },
    {
      maxBytes: 10,
      tooLargeCode: 'unsupported-format',
      signal: caller.signal,
      timeoutMs: 3000,
      clock,
    },
  );
  const outcome = body.then(
    bytes => new TextDecoder().decode(bytes),
    (error: Error) => error.message,
  );
  return { clock, caller, abort, outcome };
}

const DECLARED = 'unsupported-format: declared body too large';

// The body has exactly 10 bytes. A missing, empty or repeated length is ignored and the bytes are
// counted instead. '1e1' and the 16-digit form are refused although both equal 10 as numbers.
test.each<[string | string[] | undefined, string]>([
  [undefined, '0123456789'],
  ['10 ', '0123456789'],
  ['', '0123456789'],
  [['11', '11'], '0123456789'],
  [['11'], DECLARED],
  ['1e1', DECLARED],
  ['-1', DECLARED],
  ['0000000000000010', DECLARED],
])('a declared length of %j', async (length, expected) => {
  // Called when the first piece is asked for, so it tells whether reading began.
  const taken = vi.fn();
  async function* body() {
    taken();
    yield Buffer.from('01234');
    yield Buffer.from('56789');
  }
  const { outcome, abort } = read({ headers: { 'content-length': length }, body: body() });
  expect(await outcome).toBe(expected);
  const isRefused = expected === DECLARED;
  // A refused length ends the request without touching the body. A body read to its end needs no
  // abort.
  expect([taken.mock.calls.length, abort.mock.calls.length]).toEqual(isRefused ? [0, 1] : [1, 0]);
});

test('stops at the first byte too many, though more would come', async () => {
  async function* endless() {
    // The first piece leaves room for 3 bytes and the second brings the total to 14. A check made
    // only at the end would never come.
    for (;;) yield Buffer.from('0123456');
  }
  const { outcome, abort } = read({ body: endless() });
  expect(await outcome).toBe('unsupported-format: body too large');
  expect(abort).toHaveBeenCalled();
});

test.each<[string, (reading: ReturnType<typeof read>, fail: () => void) => unknown, string]>([
  ['too slow', ({ clock }) => clock.advance(3000), 'network: body read timed out'],
  ['given up', ({ caller }) => caller.abort(), 'aborted: cancelled'],
  ['broken off', (_, fail) => fail(), 'network: body read failed'],
])('a body that is %s ends the request', async (_, end, expected) => {
  let fail = () => {};
  // Holds the body open after its first byte until the test calls fail.
  const broken = new Promise<never>((_, reject) => {
    fail = () => reject(new Error('aborted'));
  });
  async function* body() {
    yield Buffer.from('0');
    yield await broken;
  }
  const reading = read({ body: body() });
  // A millisecond before the limit nothing may have ended, so the abort counted below belongs to
  // the row's own ending.
  await reading.clock.advance(2999);
  expect(reading.abort).not.toHaveBeenCalled();
  await end(reading, fail);
  expect(await reading.outcome).toBe(expected);
  expect([reading.abort.mock.calls.length, reading.clock.waiting]).toEqual([1, 0]);
  // In the first two rows the body breaks only now, after the reading is over, and this must not
  // surface as an unhandled rejection. In the third it repeats a settled failure and changes
  // nothing.
  fail();
  await settled();
});
