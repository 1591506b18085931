/*
 * Feeds the watch state with looks, release answers and events at chosen seconds, then runs the
 * whole watch on a true disk and on fake files with a manual clock. The courses pin down how long
 * things must stand still before the state tells, asks or ends. The last two tests are about the
 * loop around that state: it has to catch different ways of saving, look again after events or a
 * poll, keep to one look at a time, and drop an answer that arrives after a stop.
 */
import { mkdir, rename, rm, unlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import {
  type copyFiles,
  type Look,
  signatureOf,
} from '../../../../src/main/local/office/copy-look.ts';
import { copyWatch } from '../../../../src/main/local/office/copy-watch.ts';
import {
  copyWatchState,
  type WatchStart,
} from '../../../../src/main/local/office/copy-watch-state.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

/**
 * Size and time are the same for each version, so a change shows in the inode number alone.
 */
const saved = (version: number) => ({ size: 9n, mtimeNs: 5n, ino: BigInt(version) });
const copy = (version: number, ...others: readonly string[]): Look => ({
  folder: 'present',
  copy: saved(version),
  names: [...others, 'Plan.docx'],
  overfull: false,
});
const without = (...names: readonly string[]): Look => ({ ...copy(0), copy: null, names });
/**
 * Such looks do not count towards the ten seconds after which a missing copy is gone: in the
 * course below they go on from 31 s to 60 s without a word.
 */
const OVERFULL = { ...without(), overfull: true };
const MISSING: Look = { ...without(), folder: 'missing' };

type Moment = readonly [second: number, look: Look | 'released' | 'held' | 'event', told?: string];

/** What a watch from version 1 on makes of each moment; nothing where none is said. */
const COURSES: Readonly<
  Record<string, { readonly start?: Partial<WatchStart>; readonly course: readonly Moment[] }>
> = {
  'a save that stands still': {
    course: [
      [0, copy(1)],
      [10, copy(2)],
      [12, copy(2)],
      [13, copy(2), 'saved'],
      [20, copy(2)],
    ],
  },
  'saves that follow each other, and one that is taken back': {
    course: [
      [0, copy(2)],
      [2, copy(3)],
      [4, copy(3)],
      [5, copy(3), 'saved'],
      [6, copy(4)],
      [7, copy(3)],
      [20, copy(3)],
    ],
  },
  'a save through another file': {
    course: [
      [0, copy(1)],
      [1, without('a1B2c3D4')],
      [60, without('a1B2c3D4')],
      [61, copy(2)],
      [64, copy(2), 'saved'],
    ],
  },
  'a copy deleted for good': {
    course: [
      [0, copy(1)],
      [5, without()],
      [14, without()],
      [15, without(), 'gone, ended'],
      [16, copy(2), 'ended'],
    ],
  },
  'signs that a save is still under way': {
    course: [
      [0, without('x.TMP')],
      [30, without('x.TMP')],
      [31, OVERFULL],
      [60, OVERFULL],
      [61, without()],
      [70, without()],
      [70, 'event'],
      [75, without()],
      [80, without(), 'gone, ended'],
    ],
  },
  'an editor that lets go': {
    course: [
      [0, copy(2)],
      [3, copy(2), 'saved'],
      [60, copy(2), 'test'],
      [60, 'held'],
      [119, copy(2)],
      [120, copy(2), 'test'],
      [120, 'released', 'released'],
      [300, copy(2)],
      [301, copy(2, '~$Plan.docx')],
      [400, copy(2, '~$Plan.docx')],
      [401, copy(2)],
      [461, copy(2), 'test'],
      [461, 'released', 'released'],
      [462, without()],
      [500, without()],
      [501, copy(3)],
      [504, copy(3), 'saved'],
    ],
  },
  'an editor that never saved': {
    course: [
      [0, copy(1)],
      [600, copy(1)],
    ],
  },
  'a released copy whose folder goes': {
    start: { mayRelease: true },
    course: [
      [60, copy(1)],
      [120, copy(1), 'test'],
      [120, 'released', 'released'],
      [121, MISSING, 'ended'],
    ],
  },
  'a watch that goes on over an empty folder': {
    start: { emptied: true },
    course: [
      [0, without()],
      [600, without()],
      [601, copy(2)],
      [604, copy(2), 'saved'],
    ],
  },
};

// In the first course version 2 appears at 10 s, is too young at 12 s and is told at 13 s, after
// three still seconds; it is then the new baseline, so 20 s is silent. A missing copy needs ten
// seconds, as from 5 s to 15 s. An event starts that wait again: absent since 61 s, the copy is
// gone only at 80 s, ten seconds after the event at 70 s. Release tests wait 60 s, both after the
// copy was first seen unchanged and after an answer of held.
test.each(Object.entries(COURSES))('tells of %s', (_, { start, course }) => {
  const state = copyWatchState({
    platform: 'win32',
    start: { baseline: saved(1), mayRelease: false, ...start },
    now: 0,
  });
  for (const [second, what, told = ''] of course) {
    const now = second * 1000;
    // An event returns no step to compare; its effect shows in later looks.
    if (what === 'event') {
      state.activity(now);
      continue;
    }
    const step = typeof what === 'string' ? state.releaseTested(what, now) : state.look(what, now);
    // The order is fixed here: notices first, then a wish for a release test, then the end. A last
    // look at a deleted copy therefore reads 'gone, ended'.
    const made = [...step.tell, step.releaseTest && 'test', step.ended && 'ended'];
    expect(made.filter(Boolean).join(', '), `at ${second} s`).toBe(told);
  }
});

test('asks no editor where an open file refuses nobody', () => {
  const state = copyWatchState({
    platform: 'linux',
    start: { baseline: saved(1), mayRelease: true },
    now: 0,
  });
  // With the same start on win32, a course above asks 60 seconds after the first look.
  expect(state.look(copy(1), 0).releaseTest).toBe(false);
  expect(state.look(copy(1), 600_000).releaseTest).toBe(false);
});

/** A busy disk may take its time between the steps of one save. */
const FAST = {
  pollMs: 20,
  saveStillMs: 1000,
  releaseStillMs: 60,
  releaseRetestMs: 60,
  goneStillMs: 1000,
  eventSettleMs: 5,
};

test('hears each way of saving, and the end, on a true disk', async () => {
  const folder = join(await temporaryFolder(), 'abcdefgh');
  const file = join(folder, 'Plan.docx');
  await mkdir(folder);
  await writeFile(file, 'first');
  // The baseline is taken after the first write and before the watch starts, so that the first
  // content does not count as a save.
  const state = copyWatchState({
    platform: 'linux',
    timing: FAST,
    start: { baseline: await signatureOf(file), mayRelease: false },
    now: performance.now(),
  });
  const tell = vi.fn();
  const ended = vi.fn();
  const releaseTest = async () => 'failed' as const;
  const watch = copyWatch({ folder, file, state, timing: FAST, tell, releaseTest, ended });
  onTestFinished(watch.stop);
  watch.start();
  // Compares all notices so far, not just the newest, so a doubled or stray one fails the test as
  // well.
  const hears = (...notices: string[]) =>
    expect.poll(() => tell.mock.calls.flat()).toEqual(notices);

  await writeFile(file, 'written over');
  await hears('saved');
  // The new content waits under another name while the copy is removed, and is then renamed into
  // place. For a moment the copy is missing, which must end as one more 'saved' and not as 'gone'.
  await writeFile(join(folder, '0A1B2C3D'), 'another file');
  await unlink(file);
  await rename(join(folder, '0A1B2C3D'), file);
  await hears('saved', 'saved');
  await rm(folder, { recursive: true });
  await hears('saved', 'saved', 'gone');
  expect(ended).toHaveBeenCalledOnce();
});

test('is never put off by a folder that does not rest, and drops what a stop overtook', async () => {
  const clock = manualClock();
  // The fake files below fill in both functions: event reports a change in the folder, and answer
  // completes the look that is hanging. A look stays under way until the test answers it, so the
  // test decides what overlaps.
  let event = () => {};
  let looks = 0;
  let answer = () => {};
  const files = {
    lstat: () =>
      new Promise<{ isDirectory(): boolean }>(resolve => {
        looks += 1;
        answer = () => resolve({ isDirectory: () => true });
      }),
    lstatBig: async () => ({ ...saved(1), isFile: () => true }),
    listNames: async () => ({ names: ['Plan.docx'], overfull: false }),
    watch(_folder: string, onEvent: () => void) {
      event = onEvent;
      return { close() {} };
    },
  } satisfies typeof copyFiles;
  const state = copyWatchState({
    platform: 'linux',
    start: { baseline: null, mayRelease: false },
    now: 0,
  });
  const tell = vi.fn();
  const releaseTest = async () => 'failed' as const;
  const ended = vi.fn();
  const watch = copyWatch({
    folder: '/w',
    file: '/w/c',
    state,
    files,
    clock,
    tell,
    releaseTest,
    ended,
  });
  watch.start();
  await clock.advance(0);
  expect(looks).toBe(1);
  event();
  // The event has had 250 ms to cause a look, but a second one must not start beside the first. It
  // is remembered and follows as soon as the first is answered.
  await clock.advance(250);
  expect(looks, 'while one is under way').toBe(1);
  answer();
  await clock.advance(0);
  expect(looks, 'at once after it').toBe(2);
  answer();
  await clock.advance(0);
  // Six events come 40 ms apart, so the folder gets no longer rest than that. The third look must
  // still have begun 250 ms after the first of them, which a delay that starts over with each
  // event would not achieve.
  for (let at = 0; at < 240; at += 40) {
    event();
    await clock.advance(40);
  }
  await clock.advance(10);
  expect(looks).toBe(3);
  answer();
  // No event came this time, so it is the regular poll that starts the fourth look.
  await clock.advance(2_000);
  expect(looks).toBe(4);
  await clock.advance(2_000);
  watch.stop();
  // The fourth look was still hanging when the watch stopped. Its late answer may neither be told
  // nor lead to another look.
  answer();
  await clock.advance(10_000);
  expect(looks).toBe(4);
  expect(tell).not.toHaveBeenCalled();
});
