import { once } from 'node:events';
import { get, type IncomingMessage, type RequestListener } from 'node:http';
import { Readable } from 'node:stream';
import { expect, it, onTestFinished, vi } from 'vitest';
import { serve } from '../../../development/http.ts';
import { openStreamRoad } from '../../../src/main/radio/stream-road.ts';

const HEADERS = { 'Content-Type': 'audio/mpeg' };

/** Where the engine asks for what a tuner answers so. */
async function road(
  answer: (pageHasGone: Promise<unknown>) => Promise<AsyncIterable<Uint8Array>>,
): Promise<string> {
  let listener: RequestListener = () => {};
  let pageHasGone: Promise<unknown> = Promise.resolve();
  openStreamRoad(
    {
      pageSession: { setSchemeHandler() {} },
      front: {
        setAnswer(_, given) {
          listener = given;
        },
      },
    },
    {
      async handleStreamRequest() {
        return { status: 200, headers: HEADERS, body: await answer(pageHasGone) };
      },
    },
  );
  const { origin, close } = await serve((request, response) => {
    pageHasGone = once(response, 'close');
    listener(request, response);
  });
  onTestFinished(close);
  return origin;
}

/** A station that sends what it is told to, before a page that has begun to listen. */
async function listen() {
  const asked: ((piece: Uint8Array | null) => void)[] = [];
  const failing: ((error: Error) => void)[] = [];
  const left = vi.fn();
  const reading = {
    next: () =>
      new Promise<IteratorResult<Uint8Array, undefined>>((resolve, reject) => {
        asked.push(value =>
          resolve(value ? { done: false, value } : { done: true, value: undefined }),
        );
        failing.push(reject);
      }),
    async return() {
      left();
      asked.at(-1)?.(null);
      return { done: true, value: undefined } as const;
    },
  };
  const request = get(await road(async () => ({ [Symbol.asyncIterator]: () => reading })));
  await expect.poll(() => asked).toHaveLength(1);
  asked[0]?.(Buffer.from('one'));
  const [answer] = (await once(request, 'response')) as [IncomingMessage];
  expect(String(await once(answer, 'data'))).toBe('one');
  expect(answer.headers['content-security-policy']).toBe("default-src 'none'; sandbox");
  return { asked, failing, left, answer };
}

it('hands on each piece at once, and ends with the station', async () => {
  const { asked, answer } = await listen();
  asked[1]?.(Buffer.from('two'));
  expect(String(await once(answer, 'data'))).toBe('two');
  asked[2]?.(null);
  await once(answer, 'end');
  expect(answer.headers['content-type']).toBe('audio/mpeg');
});

it('asks the station for nothing while the page takes nothing', async () => {
  const { asked, answer } = await listen();
  answer.pause();
  const piece = Buffer.alloc(1024 * 1024);
  let given = 1;
  while (given < asked.length && given < 64) {
    asked[given]?.(piece);
    given += 1;
    await new Promise(resolve => setTimeout(resolve, 20));
  }
  expect(given).toBeLessThan(64);
  answer.resume();
  await expect.poll(() => asked.length).toBeGreaterThan(given);
});

it('breaks off where the station breaks off', async () => {
  const { failing, answer } = await listen();
  failing[1]?.(new Error('The station is gone.'));
  await expect(once(answer, 'end')).rejects.toThrow('aborted');
});

it('leaves the station at once when the page goes, even while nothing comes', async () => {
  const { left, answer } = await listen();
  expect(left).not.toHaveBeenCalled();
  answer.destroy();
  await expect.poll(() => left).toHaveBeenCalled();
});

it('leaves a station that answers only after the page has gone', async () => {
  const left = vi.fn(async () => ({ done: true, value: undefined }) as const);
  const next = () => new Promise<never>(() => {});
  const page = new AbortController();
  const origin = await road(async pageHasGone => {
    page.abort();
    await pageHasGone;
    return { [Symbol.asyncIterator]: () => ({ next, return: left }) };
  });
  await expect(fetch(origin, page)).rejects.toThrow();
  await expect.poll(() => left).toHaveBeenCalled();
});

it.each([
  ['bytes=0-', 200, null],
  ['bytes=43885-', 206, 'bytes 43885-999999999999/1000000000000'],
])('lets the engine play on after a break (%s)', async (range, status, rest) => {
  const origin = await road(async () => Readable.from([Buffer.from('music')]));
  const answer = await fetch(origin, { headers: { range } });
  expect([answer.status, answer.headers.get('content-range')]).toEqual([status, rest]);
  expect(await answer.text()).toBe('music');
});
