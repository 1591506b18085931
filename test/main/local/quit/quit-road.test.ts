/*
 * Drives the quit road with a test desktop, one window and stubs for the parts it is bound to, and
 * checks how the program ends: the order of the steps, the exit code, the ending mark and whether
 * it opens again. `running` builds all of this anew for each test and hands back the stubs
 * together with levers for time and access state. An ending is asynchronous, so the tests poll for
 * the exit or the mark before they look at the stubs.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import type { LocalAccessState } from '../../../../src/main/local/access/access-states.ts';
import type { ApplicationState } from '../../../../src/main/local/application/application-state.ts';
import {
  ENDING_MARK_FILE,
  endingPorts,
} from '../../../../src/main/local/quit/local-ending-mark.ts';
import { createQuitRoad } from '../../../../src/main/local/quit/quit-road.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { accessSnapshot, applicationState } from '../../../support/application-state.ts';
import { testDesktop } from '../../../support/desktop.ts';

/** The program runs with one window, which closes only once the quit road has released it. */
async function running({ removing = false, holdsQuit = false } = {}) {
  const { desktop, host, exits, folder } = await testDesktop();
  const signals = new Map<string, () => void>();
  const log: string[] = [];
  const relaunch = vi.fn();
  // Running time moves only through `lastsFor`, so a minute costs the test nothing. The rest of
  // the clock is the system's.
  let elapsed = 0;
  const application = { ...desktop.application, relaunch };
  const road = createQuitRoad(
    { ...desktop, application },
    {
      clock: { ...systemClock, elapsed: () => elapsed },
      folder,
      ending: endingPorts(folder),
      process: { on: (name, listener) => signals.set(name, listener) },
      log: line => log.push(line),
    },
  );
  // Shared by the close listener and the two window ports below: the road sets it to let the
  // window go and clears it when the quit is called off.
  let released = false;
  const window = desktop.windows.create({ width: 400, height: 300 });
  window.on('close', event => {
    if (!released) event.preventDefault();
  });
  // Every quit is stopped at `before-quit`, before the windows are asked to close.
  if (holdsQuit) desktop.application.on('before-quit', event => event.preventDefault());
  const leaveWorkspace = vi.fn(async () => {});
  const shutdown = vi.fn(async () => {});
  const dispose = vi.fn();
  const lostWindows = { count: vi.fn() };
  const updates = { quitStarting: vi.fn(), quitCalledOff: vi.fn(), atQuit: vi.fn(async () => {}) };
  const states = listenerList<[ApplicationState]>();
  road.bind({
    updates,
    application: {
      onState: states.add,
      // The gate stands still: its epoch stays at 1 and it drops the listener it is given, so a
      // test changes the access state through `onState` alone.
      pageGate: () => ({ unlockedEpoch: () => 1, onLockStarted: () => () => {} }),
      removalSettled: async () => {},
      removalUnderWay: () => removing,
      shutdown,
      killAllNow: () => {},
    },
    windows: {
      mainWindow: () => window,
      releaseForQuit: () => (released = true),
      holdAfterCancelledQuit: () => (released = false),
      leaveWorkspace,
      approveQuit: () => {},
      dispose,
    },
    stores: { written: async () => {} },
    lostWindows,
  });
  // Looks on the disk and does not ask the road, so it sees what another process would see.
  const isMarked = () => existsSync(join(folder, ENDING_MARK_FILE));
  return {
    ...{ desktop, host, log, road, window, signals, exits, isMarked },
    ...{ leaveWorkspace, shutdown, dispose, relaunch, updates, lostWindows },
    // Reaches only listeners that were added through `onState`, which is why `bind` has to come
    // first.
    isIn: (state: LocalAccessState) =>
      states.tell(applicationState({ access: accessSnapshot({ state }) })),
    lastsFor(ms: number) {
      elapsed = ms;
    },
  };
}

// A run of 60000 ms opens again and one of 59000 ms does not, but once the workspace was unlocked
// 1000 ms are enough. When another ending or a removal is under way, even the full minute does not
// help.
it.each([
  { why: 'it had run for long', lasted: 60_000, opensAgain: true },
  { why: 'it had only begun', lasted: 59_000, opensAgain: false },
  { why: 'somebody had opened the workspace', lasted: 1000, wasOpened: true, opensAgain: true },
  { why: 'the person was quitting', lasted: 60_000, ends: 'quit', opensAgain: false },
  { why: 'a signal was ending it', lasted: 60_000, ends: 'SIGTERM', opensAgain: false },
  { why: 'the session was ending', lasted: 60_000, ends: 'shutdown', opensAgain: false },
  { why: 'it removes the workspace', lasted: 60_000, removing: true, opensAgain: false },
] as const)('opens again after its windows were lost: $opensAgain, as $why', async given => {
  const { lasted, ends, wasOpened = false, removing = false, opensAgain } = given;
  const { desktop, host, signals, relaunch, exits, isIn, lastsFor, updates, lostWindows } =
    await running({ removing });
  lastsFor(lasted);
  if (wasOpened) isIn('unlocked');
  // Locked again before the loss: what counts is that the workspace was open once, not that it is
  // open now.
  isIn('locked');
  if (ends === 'quit') desktop.application.quit();
  if (ends === 'SIGTERM') signals.get(ends)?.();
  if (ends === 'shutdown') host.fire('presence.power', { what: ends });
  // The quit, signal or session end of the case has begun by now, so the loss arrives in the
  // middle of it.
  host.lose('ended');
  await expect.poll(() => exits).not.toHaveLength(0);
  expect(relaunch).toHaveBeenCalledTimes(opensAgain ? 1 : 0);
  // The update step belongs to a quit by the person; a signal, a session end and a loss of windows
  // leave it out.
  expect(updates.atQuit).toHaveBeenCalledTimes(ends === 'quit' ? 1 : 0);
  // A loss is counted only where it is itself the cause of the ending. That includes the run that
  // had only begun, which is counted although it does not open again.
  expect(lostWindows.count).toHaveBeenCalledTimes(ends || removing ? 0 : 1);
});

it('ends in order after a fault of its own, and opens again', async () => {
  const { road, relaunch, exits, lastsFor, leaveWorkspace, shutdown } = await running();
  lastsFor(60_000);
  road.endAfterFault();
  // A second fault during the ending must not start it anew, hence the single relaunch and the
  // single shutdown below.
  road.endAfterFault();
  // A fault ends with code 1, where the quits asked for from outside end with 0.
  await expect.poll(() => exits[0]).toBe(1);
  expect(shutdown).toHaveBeenCalledAfter(leaveWorkspace);
  expect([relaunch, shutdown].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
});

it('leaves an update to the next start where that follows at once', async () => {
  const { road, desktop, host, relaunch, exits, updates } = await running();
  // The recall comes at `will-quit`, too late to bring the window forward, so the program ends and
  // opens again. The update step is then left out.
  desktop.application.on('will-quit', () => host.fire('app.recalled', {}));
  road.quit();
  await expect.poll(() => exits).toEqual([0]);
  expect([relaunch, updates.atQuit].map(({ mock }) => mock.calls.length)).toEqual([1, 0]);
});

it.each(['the person', 'SIGTERM', 'SIGINT'])('ends in order when %s asks', async who => {
  const { road, signals, shutdown, dispose, exits, isMarked } = await running();
  if (who === 'the person') road.quit();
  else signals.get(who)?.();
  await expect.poll(() => exits).toEqual([0]);
  expect(shutdown).toHaveBeenCalledTimes(1);
  expect(dispose).toHaveBeenCalledAfter(shutdown);
  // The mark stays after the exit. A later start reads from it which process to wait for.
  expect(isMarked()).toBe(true);
});

it('takes everything back when the quit is called off', async () => {
  const { desktop, road, window, exits, isMarked, leaveWorkspace, updates } = await running({
    holdsQuit: true,
  });
  // Records the mark while the quit is still going. One `true` here and `false` later show that it
  // was written first and taken away afterwards.
  const marked: boolean[] = [];
  desktop.application.on('before-quit', () => marked.push(isMarked()));
  road.quit();
  await expect.poll(() => marked).toEqual([true]);
  await expect.poll(isMarked).toBe(false);
  expect(updates.quitCalledOff).toHaveBeenCalledAfter(updates.quitStarting);
  window.close();
  // One turn of the event loop, so that a close that was let through could have destroyed the
  // window before the check.
  await new Promise(setImmediate);
  expect(window.isDestroyed()).toBe(false);
  // The page that holds the quit has something to ask.
  expect(leaveWorkspace).not.toHaveBeenCalled();
  expect(exits).toEqual([]);
});

it('comes forward when a person on a Mac comes to it by its icon', async () => {
  const { road, host } = await running();
  const forward = vi.fn();
  road.bringForwardBy(forward);
  host.fire('app.recalled', {});
  expect(forward).toHaveBeenCalledTimes(1);
});

it('leaves no mark in a profile that is being removed', async () => {
  const { road, exits, isMarked } = await running({ removing: true });
  road.quit();
  await expect.poll(() => exits).toEqual([0]);
  // A mark would be a new file in the very folder that the removal clears.
  expect(isMarked()).toBe(false);
});

it('never says that the profile folder is shown when no program showed it', async () => {
  const { road, host, exits, log } = await running();
  // The host answers that no program took the folder. The program still ends with 0, and the log
  // has to name the failure.
  host.reply('outside.show-in-folder', () => false);
  road.showProfileFolder();
  await expect.poll(() => exits).toEqual([0]);
  expect(log).toContain('the profile folder could not be shown: LOCAL_PROFILE_FOLDER_NOT_SHOWN');
});
