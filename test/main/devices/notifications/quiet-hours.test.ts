/*
 * Checks that the question whether Windows is quiet is answered at once from the last finished
 * probe. A probe runs PowerShell in the background through the `programs` port, and its output
 * counts from the next question on. The manual clock decides when a result is stale.
 */
import { expect, it } from 'vitest';
import { createQuietHours } from '../../../../src/main/devices/notifications/quiet-hours.ts';
import { manualClock, settled } from '../../../support/manual-clock.ts';

function quietHours(platform: NodeJS.Platform) {
  const clock = manualClock();
  const started: string[] = [];
  const state = { said: '6\r\n' };
  const quiet = createQuietHours({
    platform,
    clock,
    systemRoot: () => 'D:\\Win',
    programs: {
      async run(program) {
        started.push(program);
        return { code: 0, stdout: state.said };
      },
    },
  });
  return { quiet, clock, started, state };
}

it('never waits for Windows: the first answer is no, and each probe serves the next one', async () => {
  const { quiet, clock, started, state } = quietHours('win32');
  expect(quiet.isOsQuietHoursActive()).toBe(false);
  await settled();
  expect(quiet.isOsQuietHoursActive()).toBe(true);
  expect(started).toEqual(['D:\\Win\\System32\\WindowsPowerShell\\v1.0\\powershell.exe']);

  // None of these outputs means quiet. After 3001 ms the limit of 3000 is passed and a probe
  // starts; the call with 4000 adds none. Three rounds and the first probe make four.
  for (const said of ['5', '', 'none']) {
    state.said = said;
    await clock.advance(3001);
    quiet.refreshIfStale(3000);
    quiet.refreshIfStale(4000);
    await settled();
    expect(quiet.isOsQuietHoursActive()).toBe(false);
  }
  expect(started).toHaveLength(4);
  state.said = '2';
  // A question never waits for its own probe, so this new answer must come from one that a timer
  // started during these 45 seconds.
  await clock.advance(45_000);
  expect(quiet.isOsQuietHoursActive()).toBe(true);
});

it('asks nothing elsewhere', () => {
  const { quiet, started } = quietHours('linux');
  // A limit of zero would make any result stale, yet no program is started on Linux.
  quiet.refreshIfStale(0);
  expect([quiet.isOsQuietHoursActive(), started]).toEqual([false, []]);
});
