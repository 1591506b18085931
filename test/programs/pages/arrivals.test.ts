/*
 * Checks a queue of arriving files through its own list: order, progress, cancelling and names.
 * The played workspace holds each write open until the test calls `take`, so one file can be
 * looked at while the others wait. The promise from `bring` settles when all files of that call
 * have been dealt with, and tells which were kept and which failed.
 */
import { setImmediate } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { openArrivals } from '../../../programs/pages/app/files/arrivals.ts';
import { keptFiles } from '../../../programs/pages/app/files/kept-files.ts';
import type { Passing } from '../../../programs/pages/app/upload.ts';
import type { KeptFile } from '../../../programs/shared/kept-files.ts';
import { manualClock } from '../../support/manual-clock.ts';
import { playedTasks } from '../../support/played-tasks.ts';

/** The workspace takes a file once the test lets it. */
function arriving() {
  const clock = manualClock();
  const listed: string[] = [];
  const removed: string[] = [];
  // Replaced at each write by that write's `resolve`, so `take` finishes the file written last.
  let takeNext = () => {};
  let passing: Passing | undefined;
  const files = keptFiles({
    ...{ clock, tasks: playedTasks(clock).page().tasks },
    files: {
      read: async () => null,
      write: (_id, _content, given) =>
        new Promise((resolve, reject) => {
          passing = given;
          takeNext = resolve;
          // A cancelled write ends in a rejection, as a broken transfer would. If the write was
          // already taken, the abort changes nothing.
          given?.signal?.addEventListener('abort', () => reject(new Error('off')));
        }),
      remove: async id => void removed.push(id),
    },
    listed: {
      follow() {},
      followOutside() {},
      askOutside: async () => {},
      add: async ({ name }: KeptFile) => void listed.push(name),
      remove: async () => {},
      addressOf: () => '',
      readBeginning: async () => new Uint8Array(),
    },
  });
  const arrivals = openArrivals(files, 'nameless');
  return {
    ...{ arrivals, listed, removed },
    sent: (bytes: number) => passing?.sent?.(bytes),
    async take() {
      takeNext();
      // Gives the waiting callbacks a turn, so the list and the next write are up to date for the
      // caller.
      await setImmediate();
    },
    shown: () => arrivals.all().map(({ name, sent }) => `${name} ${sent}`),
    // Finds the first arrival of that name. A name that is not in the list is passed over without
    // an error, so a test must check the list afterwards.
    cancel: (name: string) =>
      arrivals
        .all()
        .find(arrival => arrival.name === name)
        ?.cancel(),
  };
}

/**
 * Each file holds three bytes, so a progress of 2 is partway through.
 */
const given = (...names: readonly string[]) => names.map(name => new File(['123'], name));

it('files come one after the other, and each tells how far it is', async () => {
  const { arrivals, sent, take, shown, listed } = arriving();
  const brought = arrivals.bring(given('one', 'two'));
  // Bringing starts asynchronously. Without this turn there would be no write yet for `sent` to
  // report to.
  await setImmediate();
  sent(2);
  expect(shown()).toEqual(['one 2', 'two 0']);
  await take();
  // The finished file leaves the list of arrivals and is added to the kept ones, while the next
  // starts from 0.
  expect([shown(), listed]).toEqual([['two 0'], ['one']]);
  await take();
  expect(await brought).toEqual({ kept: ['one', 'two'], failed: [] });
  expect(shown()).toEqual([]);
});

it('one that is called off leaves nothing, whether it has begun or waits', async () => {
  const { arrivals, take, shown, cancel, listed, removed } = arriving();
  const brought = arrivals.bring(given('begun', 'waits', 'comes'));
  await setImmediate();
  cancel('waits');
  // This one has a write under way, which the abort rejects. The one called off before it was
  // still waiting.
  cancel('begun');
  await setImmediate();
  // Only the begun file leads to a removal, and the third takes its turn without being asked.
  expect([shown(), removed.length]).toEqual([['comes 0'], 1]);
  await take();
  // Cancelled files are neither kept nor failed.
  expect(await brought).toEqual({ kept: ['comes'], failed: [] });
  expect(listed).toEqual(['comes']);
});

it('a file whose name another one has that still waits gets a name of its own', async () => {
  const { arrivals, shown } = arriving();
  // The promises stay open because nothing is taken here. Names are compared with those still
  // waiting, also from another call, hence `(2)` and then `(3)`.
  void arrivals.bring(given('one', 'two.txt', 'two.txt'));
  void arrivals.bring(given('two.txt'));
  await setImmediate();
  expect(shown()).toEqual(['one 0', 'two.txt 0', 'two (2).txt 0', 'two (3).txt 0']);
});
