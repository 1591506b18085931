/*
 * Runs the activity monitor against a played computer and a manual clock, and checks which states
 * it tells and when. Tests change the computer's members or fire the sleep and wake listeners,
 * then advance the clock, since the monitor notices a changed member at a poll. What it sends
 * lands in one list that the assertions read.
 */
import { expect, it } from 'vitest';
import { mailActivityMonitor } from '../../../../src/main/local/mail/mail-activity.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import { manualClock } from '../../../support/manual-clock.ts';

function watched(isAttached: () => boolean = () => true) {
  const clock = manualClock();
  const computer = { unlocked: true, online: true, idle: 10 };
  const sleep = listenerList();
  const wake = listenerList();
  const start = clock.now();
  // Holds the state, the moment the notice names and the moment it was sent, both in milliseconds
  // since the start. A notice sent while nobody is attached is not recorded.
  const heard: [string, number, number][] = [];
  const monitor = mailActivityMonitor({
    workspaceUnlocked: () => computer.unlocked,
    power: { onSuspend: sleep.add, onResume: wake.add },
    network: { isOnline: () => computer.online },
    idleSeconds: () => computer.idle,
    send({ state, at }) {
      if (isAttached()) heard.push([state, at - start, clock.now() - start]);
      return isAttached();
    },
    pollMs: 15_000,
    clock,
    log: () => {},
  });
  return { clock, computer, heard, monitor, sleep, wake };
}

// Idle begins at exactly 300 seconds, and a reading that is no number counts as idle. Where
// several states hold, locked goes before offline, and offline before idle.
it.each([
  [{}, 'active'],
  [{ idle: 299 }, 'active'],
  [{ idle: 300 }, 'idle'],
  [{ idle: Number.NaN }, 'idle'],
  [{ idle: 300, online: false }, 'offline'],
  [{ online: false, unlocked: false }, 'locked'],
])('the computer at %o is told as "%s"', (state, told) => {
  const { computer, heard, monitor } = watched();
  Object.assign(computer, state);
  monitor.start();
  expect(heard).toEqual([[told, 0, 0]]);
});

it('tells the return of the network first, one notice a second, each with its own moment', async () => {
  const { clock, computer, heard, monitor } = watched();
  monitor.start();
  computer.online = false;
  await clock.advance(15_000);
  computer.online = true;
  await clock.advance(15_000);
  // The poll at 30,000 finds two things to tell. "online" goes out at once, "active" a second
  // later at 31,000, still naming 30,000.
  await clock.advance(2_000);
  expect(heard).toEqual([
    ['active', 0, 0],
    ['offline', 15_000, 15_000],
    ['online', 30_000, 30_000],
    ['active', 30_000, 31_000],
  ]);
});

it('leaves out what was over before its second came', async () => {
  const { clock, computer, heard, monitor, sleep, wake } = watched();
  monitor.start();
  sleep.tell();
  computer.idle = 1_000;
  await clock.advance(400);
  wake.tell();
  // The person sets the clock back: the wait stays one second.
  clock.setNow(clock.now() - 3_600_000);
  // 400 and 600 ms complete the second since the first notice. The sleep ended within it, so only
  // "idle" is left to tell.
  await clock.advance(600);
  expect(heard.map(([state]) => state)).toEqual(['active', 'idle']);
});

it('tells a backend program that becomes ready the state of now, since when it holds', async () => {
  let isAttached = false;
  const { clock, heard, monitor } = watched(() => isAttached);
  monitor.start();
  await clock.advance(5_000);
  isAttached = true;
  monitor.resend();
  expect(heard).toEqual([['active', 0, 5_000]]);
  monitor.stop();
  expect(clock.waiting).toBe(0);
});
