/*
 * Checks how the front's counters become log lines. The first test feeds frontCountersLine plain
 * objects; the second runs logFrontCounters on a manual clock, so the order of advances, counter
 * changes and final() calls alone decides what reaches the log.
 */
import { expect, it } from 'vitest';
import {
  frontCountersLine,
  logFrontCounters,
} from '../../../../src/main/local/front/front-counters.ts';
import { manualClock } from '../../../support/manual-clock.ts';

it('a line names only plain counters that counted something', () => {
  const counters = { served: 2, 'refused:locked': 3, Refused: 1, 'a:b:c': 1, idle: 0, half: 0.5 };
  expect(frontCountersLine(counters, 'running')).toBe('front counters: refused:locked=3 served=2');
  expect(frontCountersLine({ idle: 0 }, 'stop')).toBeNull();
  // Makes c10 to c50, 41 names with one count each; the line must end at c49, so it holds 40
  // entries at the most.
  const many = Array.from({ length: 41 }, (_, index) => [`c${index + 10}`, 1] as const);
  expect(frontCountersLine(Object.fromEntries(many), 'stop')).toMatch(/^front .* c49=1$/);
});

it('the log hears of news only, and of the last count in any case', async () => {
  const clock = manualClock();
  const log: string[] = [];
  const counters: Record<string, number> = { served: 1 };
  const { final } = logFrontCounters({ counters: () => counters }, line => log.push(line), {
    everyMs: 1_000,
    clock,
  });
  // Three intervals pass with served unchanged at 1, yet the expected log holds a single line for
  // them.
  await clock.advance(3_000);
  counters.served = 2;
  await clock.advance(1_000);
  // The stop line comes although served=2 was already logged; a second final() and five more
  // intervals add nothing.
  final();
  final();
  await clock.advance(5_000);
  expect(log).toEqual([
    'front counters: served=1',
    'front counters: served=2',
    'front counters at the stop: served=2',
  ]);
});
