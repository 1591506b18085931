/*
 * Tests what happens when the local workspace cannot start: what counts as a failed start, how
 * long it may stand unseen, the box that tells of it, and how the run ends after the answer. The
 * watch takes states through a listener, waits on the clock, calls `show` with the failure's code
 * and passes the choice on to `end`. Manual clocks let the waits be measured to the millisecond,
 * and the box is answered by a pretended desktop.
 */
import { expect, it } from 'vitest';
import type { ApplicationState } from '../../../../src/main/local/application/application-state.ts';
import { viewFor } from '../../../../src/main/local/cards/local-window-view.ts';
import { endFailedStart } from '../../../../src/main/local/quit/failed-start/end-failed-start.ts';
import {
  failedStartCode,
  failureSeen,
  watchFailedStart,
} from '../../../../src/main/local/quit/failed-start/failed-start-watch.ts';
import {
  failureSentence,
  type StartFailureChoice,
  showStartFailure,
} from '../../../../src/main/local/quit/failed-start/start-failure-box.ts';
import { applicationState } from '../../../support/application-state.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { manualClock, settled } from '../../../support/manual-clock.ts';

const FAILED = applicationState({
  supervisor: { phase: 'failed', failure: { child: 'engine', reason: 'never-ready' } },
});

// The supervisor's failure reason serves as the code, with LOCAL_APP_START_FAILED when there is
// none. A stopping application has no failed start, even though its supervisor has failed.
it.each<[string, Partial<ApplicationState>, string | null]>([
  ['an open workspace', {}, null],
  [
    'a workspace that cannot open',
    {
      phase: 'unavailable',
      unavailable: { code: 'LOCAL_KEY_MISMATCH', part: null, retryable: true },
    },
    'LOCAL_KEY_MISMATCH',
  ],
  ['a program that was given up', { supervisor: FAILED.supervisor }, 'never-ready'],
  [
    'a failure without its reason',
    { supervisor: { phase: 'failed', failure: null } },
    'LOCAL_APP_START_FAILED',
  ],
  ['a program that stops', { supervisor: FAILED.supervisor, phase: 'stopping' }, null],
])('knows of %s whether its start failed', (_, state, code) => {
  expect(failedStartCode(applicationState(state))).toBe(code);
});

it('shows the failure in a box of its own, which a second start brings forward', async () => {
  const { desktop, host } = await testDesktop();
  // Does nothing until the dialog is asked for; the reply then puts in the function that settles
  // it. Hence the wait for `settled` before the box is answered.
  let answer = (_button: number) => {};
  host.reply(
    'dialog.message',
    () => new Promise(done => (answer = button => done({ button, checked: false }))),
  );
  const sentence = failureSentence('never-ready', 'he', FAILED);
  const chosen = showStartFailure(desktop, { sentence, language: 'he' });
  await settled();
  const [box] = host.asked('dialog.message');
  const [holder] = desktop.windows.all();
  expect(box).toMatchObject({ icon: 'error', window: holder?.id, rightToLeft: true });
  expect(box?.message).toContain('(מסד הנתונים)');
  answer(0);
  expect(await chosen).toBe('try-again');
  expect(desktop.windows.all()).toEqual([]);
});

function watchRig() {
  const clock = manualClock();
  const told: string[] = [];
  // Tests change `rig` after the watch began, so `state`, `shown` and `answer` are read from it at
  // each call. `tell` stores the new state before it informs the listener, so that both ways of
  // learning it agree.
  const rig = {
    state: applicationState(),
    shown: false,
    answer: async (): Promise<StartFailureChoice> => 'try-again',
    tell: (_state: ApplicationState) => {},
  };
  const dispose = watchFailedStart({
    state: () => rig.state,
    onState(listener) {
      rig.tell = state => {
        rig.state = state;
        listener(state);
      };
      return () => {};
    },
    failureShown: () => rig.shown,
    show(code) {
      told.push(code);
      return rig.answer();
    },
    end: async choice => void told.push(choice),
    clock,
    log: () => {},
  });
  return { rig, clock, told, dispose };
}

it('shows the box once a failure has stood unseen, and never twice', async () => {
  const { rig, clock, told } = watchRig();
  rig.tell(FAILED);
  await clock.advance(2000);
  // A recovered state ends the wait: the 2,000 ms of failure before it and the 2,000 ms after it
  // do not add up.
  rig.tell(applicationState());
  await clock.advance(2000);
  expect(told).toEqual([]);

  // While failureShown answers true no box comes, here for 7,999 ms; once it answers false, the
  // next millisecond brings the box.
  rig.shown = true;
  rig.tell(FAILED);
  await clock.advance(7999);
  rig.shown = false;
  expect(told).toEqual([]);
  await clock.advance(1);
  expect(told).toEqual(['never-ready', 'try-again']);
  // A new object with the same failure must not open a second box, even after the first was
  // answered.
  rig.tell({ ...FAILED });
  await clock.advance(60_000);
  expect(told).toHaveLength(2);
});

it('closes the program when the box itself fails, and shows none after its end', async () => {
  const broken = watchRig();
  broken.rig.answer = () => Promise.reject(new Error('no display'));
  broken.rig.tell(FAILED);
  await broken.clock.advance(3000);
  expect(broken.told).toEqual(['never-ready', 'close']);

  const disposed = watchRig();
  disposed.rig.tell(FAILED);
  disposed.dispose();
  await disposed.clock.advance(3000);
  expect(disposed.told).toEqual([]);
});

it('takes a failure as seen only on a window that shows its card', async () => {
  const { desktop } = await testDesktop();
  const window = desktop.windows.create({ width: 10, height: 10, show: false });
  const failure = viewFor(FAILED);
  expect(failureSeen(failure, window)).toBe(false);
  window.show();
  await settled();
  expect(failureSeen(failure, window)).toBe(true);
  // Being visible is not enough: the view must be that of a failure.
  expect(failureSeen(viewFor(applicationState({ phase: 'starting' })), window)).toBe(false);
  window.destroy();
  expect(failureSeen(failure, window)).toBe(false);
});

it.each<[StartFailureChoice, readonly unknown[]]>([
  ['try-again', ['kill', 'relaunch', 0]],
  ['close', ['kill', 1]],
])('ends after "%s" even if the stop hangs', async (choice, expected) => {
  const clock = manualClock();
  const done: unknown[] = [];
  const end = endFailedStart(choice, {
    // Never settles, so the 15,000 ms limit alone moves the ending on. The kill comes before the
    // relaunch and the exit, and the exit code is 0 for another try and 1 for closing.
    stop: () => new Promise(() => {}),
    killAllNow: () => done.push('kill'),
    relaunch: () => done.push('relaunch'),
    exit: code => done.push(code),
    clock,
  });
  await clock.advance(14_999);
  expect(done).toEqual([]);
  await clock.advance(1);
  await end;
  expect(done).toEqual(expected);
});
