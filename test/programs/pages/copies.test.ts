/*
 * Checks copying files to the computer and how a copy that broke off stays listed until it is done
 * or dismissed. Each test begins after a lock that left one such copy behind. The program is
 * played by hand: a test starts a copy, lets the clock run so that the request goes out, reports
 * progress with reach and closes the request with end. The outcome is read from the tasks of the
 * page and from the list in the workspace.
 */
import { expect, it } from 'vitest';
import type {
  CopyProgress,
  CopyToThisComputerResult,
} from '../../../src/shared/contracts/copy-to-this-computer.ts';
import '../../support/page-globals.ts';
import { manualClock } from '../../support/manual-clock.ts';
import { playedTasks } from '../../support/played-tasks.ts';

const { copiesToComputer } = await import('../../../programs/pages/app/files/copies.ts');

const files = ['Letter', 'Film'].map(name => ({ id: name, name, size: 1, keptAt: '' }));

/** After a lock that broke off a copy of both files. */
async function afterLock() {
  const clock = manualClock();
  const { page, workspace } = playedTasks(clock);
  const before = page();
  before.tasks.begin('copy', ['Letter', 'Film']);
  await clock.advance(400);
  // Ending the page in the middle of its copy leaves one entry in workspace.listed, which the
  // counts below start from.
  before.end();
  const { tasks } = page();
  await clock.advance(1_000);
  // Both do nothing until copiesToComputer listens and asks; then they are replaced by the real
  // callbacks.
  let tell = (_: CopyProgress) => {};
  let end = (_: CopyToThisComputerResult) => {};
  const copies = copiesToComputer({
    program: {
      copyToThisComputerProtocol: 'copy-to-this-computer-v1',
      onCopyProgress(hear) {
        tell = hear;
        return () => {};
      },
      copyToThisComputer: () =>
        new Promise(resolve => {
          // Each request puts its own resolve here, so end() answers the latest one. With several
          // batches it must be called once for each.
          end = resolve;
        }),
      cancelCopy() {},
      revealCopied() {},
      openCopied: async () => ({ ok: true }),
    },
    askTickets: async () => [],
    tasks,
  });
  return {
    ...{ clock, workspace, tasks, copies },
    // Counts each file as one byte, with a fixed total of two files.
    reach: (done: number) => tell({ done, total: 2, bytesDone: done, bytesTotal: 2 }),
    async end(result: CopyToThisComputerResult) {
      end(result);
      await clock.advance(400);
    },
  };
}

it('what broke off is told until it is copied again, and not only until somebody wants to', async () => {
  const { copies, clock, reach, end, workspace } = await afterLock();
  const cancelled = copies.copy(files);
  await clock.advance(400);
  await end({ ok: false, code: 'cancelled' });
  // The cancelled try removes nothing: the one entry from before the lock is still listed.
  expect([await cancelled, workspace.listed.length]).toEqual([false, 1]);
  const copied = copies.copy(files);
  await clock.advance(0);
  reach(1);
  // One file is done, so Letter is free again and only Film is under way.
  expect(files.map(({ id }) => copies.isCopying(id))).toEqual([false, true]);
  await end({ ok: true, saved: 2, skipped: 0, blocked: 0, location: '/home' });
  expect([await copied, workspace.listed]).toEqual([true, []]);
});

it('one that fails stays known with what it had not reached, until the person takes note', async () => {
  const { copies, clock, reach, end, workspace, tasks } = await afterLock();
  void copies.copy(files);
  await clock.advance(0);
  reach(1);
  await end({ ok: false, code: 'disk_full', saved: 1, done: 1 });
  // Done in this page, yet still listed. The entry names Film alone, since Letter had been
  // reached, and it replaces the older one that named both.
  expect([tasks.isDone(), workspace.listed]).toMatchObject([true, [{ names: ['Film'] }]]);
  const [seen] = tasks.all();
  expect([seen?.name, seen?.words]).toEqual([
    expect.stringMatching('Film'),
    expect.stringMatching(/^There is not enough room.*1/),
  ]);
  expect(seen?.acts.map(({ name }) => name)).toEqual(['Try again', 'Close']);
  seen?.acts[1]?.act();
  await clock.advance(100);
  expect([tasks.all(), workspace.listed]).toEqual([[], []]);
});

it('one that was refused where the person wanted it has not broken off', async () => {
  const { copies, clock, end, workspace, tasks } = await afterLock();
  void copies.copy(files);
  await clock.advance(400);
  await end({ ok: false, code: 'location_refused' });
  // Still the single entry from before the lock; the refused try adds none of its own.
  expect([tasks.all().length, workspace.listed.length]).toEqual([1, 1]);
});

it('of more files than the program takes at once the rest comes next, and what came stays told', async () => {
  const { copies, clock, reach, end, tasks } = await afterLock();
  const many = Array.from({ length: 501 }, (_, at) => ({
    id: `${at}`,
    name: 'A',
    size: 1,
    keptAt: '',
  }));
  const copied = copies.copy(many);
  await clock.advance(0);
  // The first batch holds 500 files, with ids 0 to 499: 499 saved and 1 skipped. The second holds
  // only the file with id 500.
  await end({ ok: true, saved: 499, skipped: 1, blocked: 0, location: '/home' });
  reach(0);
  expect(['499', '500'].map(copies.isCopying)).toEqual([false, true]);
  await end({ ok: false, code: 'cancelled' });
  // Cancelling the second batch makes the whole copy false, but the 499 files saved by the first
  // are still told.
  expect([await copied, tasks.all()[0]?.words]).toEqual([
    false,
    expect.stringMatching(/stopped.*499/),
  ]);
});
