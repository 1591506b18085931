/*
 * Checks the tools that order and time asynchronous work: queues, shared runs, a race against a
 * limit, a repeat and a listener list. Time comes from a manual clock that a test moves forward
 * itself, so limits and intervals pass without real waiting. Where order matters, the callbacks
 * push into `seen`, and the whole list is compared at the end.
 */
import { describe, expect, it, vi } from 'vitest';
import { listenerList } from '../../src/shared/listeners.ts';
import { keyedQueue, serialQueue, singleFlight } from '../../src/shared/queues.ts';
import { every, within } from '../../src/shared/timers.ts';
import { manualClock, settled } from '../support/manual-clock.ts';

describe('queues', () => {
  it('runs one after the other, and a failure stops nobody', async () => {
    const { run } = serialQueue();
    const seen: string[] = [];
    // The first piece of work waits before it pushes. A queue that started the second at once
    // would give `second` before `first`.
    const first = run(async () => {
      await settled();
      seen.push('first');
      throw new Error('first');
    });
    const second = run(() => seen.push('second'));
    await expect(first).rejects.toThrow('first');
    await second;
    expect(seen).toEqual(['first', 'second']);
  });

  it('keeps keys apart', async () => {
    const { run } = keyedQueue<string>();
    const seen: string[] = [];
    const slow = run('a', async () => {
      await settled();
      seen.push('a1');
    });
    const next = run('a', () => seen.push('a2'));
    // Here `b` ends while `a1` is still held back, so it comes first in the list; `a2` has to wait
    // for `a1`, since both have the key `a`.
    await run('b', () => seen.push('b'));
    await Promise.all([slow, next]);
    expect(seen).toEqual(['b', 'a1', 'a2']);
  });

  it('shares a run under way and starts anew after it', async () => {
    const work = vi.fn(async () => 1);
    const fly = singleFlight(work);
    // The two calls made together share one run and the later call starts another, hence two runs
    // for three calls.
    await Promise.all([fly(), fly()]);
    await fly();
    expect(work).toHaveBeenCalledTimes(2);
  });
});

describe('a race with a limit', () => {
  it('answers who was first and leaves no timer behind', async () => {
    const clock = manualClock();
    const never = new Promise<never>(() => {});
    const stop = new AbortController();
    expect(await within(Promise.resolve(1), 10, { clock })).toEqual({ end: 'done', value: 1 });
    const late = within(never, 10, { clock });
    await clock.advance(10);
    expect(await late).toEqual({ end: 'late' });
    // With an endless limit the ten milliseconds end nothing, which leaves the abort as the sole
    // way out.
    const aborted = within(never, Number.POSITIVE_INFINITY, { clock, signal: stop.signal });
    await clock.advance(10);
    stop.abort();
    expect(await aborted).toEqual({ end: 'aborted' });
    expect(clock.waiting).toBe(0);
  });

  it('silences a failure that comes too late', async () => {
    const clock = manualClock();
    let fail = (_: Error) => {};
    const work = new Promise<void>((_, reject) => {
      fail = reject;
    });
    const raced = within(work, 5, { clock });
    await clock.advance(5);
    // The race has already ended as late. Were nobody handling this rejection, Vitest would report
    // it as unhandled and fail the run.
    fail(new Error('too late'));
    expect(await raced).toEqual({ end: 'late' });
  });

  it('repeats until it is cancelled from inside', async () => {
    const clock = manualClock();
    const run = vi.fn(() => {
      // `cancel` is assigned below, which works because the first call comes with the clock's
      // advance. There is time for ten runs in 100 ms, but the third one cancels.
      if (run.mock.calls.length === 3) cancel();
    });
    const cancel = every(clock, 10, run);
    await clock.advance(100);
    expect(run).toHaveBeenCalledTimes(3);
  });
});

describe('listeners', () => {
  it('are told in order over a copy; a thrower changes nothing', () => {
    const list = listenerList<[number]>();
    const seen: string[] = [];
    const remove = list.add(value => {
      seen.push(`a${value}`);
      // The first listener removes itself, adds another and throws, all during one telling. `b`
      // still hears 1, and `late` hears nothing before 2.
      remove();
      list.add(() => seen.push('late'));
      throw new Error('a');
    });
    list.add(value => seen.push(`b${value}`));
    list.tell(1);
    expect(seen).toEqual(['a1', 'b1']);
    list.tell(2);
    expect(seen).toEqual(['a1', 'b1', 'b2', 'late']);
  });
});
