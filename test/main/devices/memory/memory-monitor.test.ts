/*
 * Checks how memory readings become a pressure level and when the page is told of one.
 * `computeMemoryPressure` judges a single sample, `parseDarwinVmPressureLevel` reads what macOS
 * prints, and the monitor joins both on a timer. The monitor tests change a shared state, move the
 * clock by one interval per sample and read the messages heard so far.
 */
import { describe, expect, it } from 'vitest';
import {
  computeMemoryPressure,
  parseDarwinVmPressureLevel,
  startMemoryMonitor,
} from '../../../../src/main/devices/memory/memory-monitor.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { pageGround } from '../../../support/page-ground.ts';

/**
 * The two bounds are 2500 and 3500 times 1,048,576 bytes. Both are inclusive: one byte less gives
 * the lower level.
 */
const HIGH = 2_621_440_000;
const CRITICAL = 3_670_016_000;

// The worse of two measures wins. A free share of 0.1 is already high and 0.05 is critical, so a
// program at the high bound on a computer with 50 of 1000 bytes free is critical.
it.each([
  [HIGH - 1, 0.5, 'normal'],
  [HIGH, 0.5, 'high'],
  [CRITICAL - 1, 0.5, 'high'],
  [CRITICAL, 0.5, 'critical'],
  [0, 0.1, 'high'],
  [0, 0.05, 'critical'],
  [HIGH, 0.05, 'critical'],
])('%d bytes with a share of %d free are %s', (appWorkingSetBytes, free, level) => {
  const system = { systemTotalBytes: 1000, systemFreeBytes: 1000 * free };
  expect(computeMemoryPressure({ appWorkingSetBytes, ...system })).toBe(level);
});

it('does not go by a share of nothing, nor by one beside what the system says', () => {
  // Zero divided by zero is not a number, and such a share must not count as pressure.
  const none = { appWorkingSetBytes: 0, systemTotalBytes: 0, systemFreeBytes: 0 };
  expect(computeMemoryPressure(none)).toBe('normal');
  // Nothing free of 1000 would be critical by the share. Once `osPressure` is given, even as null,
  // the share is left out.
  const short = { ...none, systemTotalBytes: 1000 };
  expect(computeMemoryPressure({ ...short, osPressure: null })).toBe('normal');
  expect(computeMemoryPressure({ ...short, osPressure: 'high' })).toBe('high');
});

// Space around the number is allowed, but the rest must match whole: a lenient parse would read 4a
// as 4.
it.each([
  ['4\n', 'critical'],
  ['2', 'high'],
  ['1', 'normal'],
  ['3', null],
  ['4a', null],
  ['', null],
])('macOS means by %j: %s', (output, level) =>
  expect(parseDarwinVmPressureLevel(output)).toBe(level),
);

describe('the page hears', () => {
  async function monitor(platform: NodeJS.Platform = 'linux') {
    const clock = manualClock();
    const { ground, told } = await pageGround({ clock, platform });
    const state = { bytes: 0, sysctl: { code: 0, stdout: '1\n' } };
    const memory = {
      ofProgram: async () => state.bytes,
      ofComputer: () => ({ total: 1000, free: 500 }),
    };
    const programs = { ...ground.desktop.programs, run: async () => state.sysctl };
    startMemoryMonitor({ ...ground, desktop: { ...ground.desktop, memory, programs } });
    return {
      state,
      // One step of 15 seconds lets one sample be taken. The result holds all messages since the
      // start, not just those of this call.
      async heardAfter(...samples: readonly number[]) {
        for (const bytes of samples) {
          state.bytes = bytes;
          await clock.advance(15_000);
        }
        return told().map(({ values }) => values[0]);
      },
    };
  }

  // Pressure is told from the second raised sample in a row, with the level of that sample: high
  // then critical gives critical alone, and a normal sample between two high ones starts the count
  // again. Once a level has been told, a change to another raised level is told at once.
  it.each([
    [[HIGH, 0, HIGH], []],
    [[HIGH, HIGH], ['high']],
    [[HIGH, CRITICAL], ['critical']],
    [
      [0, CRITICAL, CRITICAL, HIGH],
      ['critical', 'high'],
    ],
  ])('after the samples %j: %j', async (samples, levels) => {
    const { heardAfter } = await monitor();
    expect(await heardAfter(...samples)).toEqual(levels.map(level => ({ level })));
  });

  it('what macOS said last, unless it says nothing any more', async () => {
    const { state, heardAfter } = await monitor('darwin');
    state.sysctl = { code: 0, stdout: '4\n' };
    // On Linux two raised samples are enough, here it takes three, because a sample goes by what
    // an earlier probe brought back.
    expect(await heardAfter(0, 0)).toEqual([]);
    expect(await heardAfter(0)).toEqual([{ level: 'critical' }]);
    state.sysctl = { code: -1, stdout: '' };
    // Two counts the critical message from before and one more: a failed probe does not keep the
    // old level alive.
    expect(await heardAfter(0, 0, 0)).toHaveLength(2);
  });
});
