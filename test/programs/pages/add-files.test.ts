/*
 * Checks how chosen files are added to the workspace: one at a time, with progress, cancelling,
 * new names for taken ones and a report of what failed. Most tests use a played workspace in which
 * a file stays under way until the test calls `take`, so the state between two files can be looked
 * at. Progress and cancelling go through the list of tasks. The last test uses ready-made played
 * files instead, to add the same folder repeatedly.
 */
import { setImmediate } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { keptFiles } from '../../../programs/pages/app/files/kept-files.ts';
import type { Passing } from '../../../programs/pages/app/upload.ts';
import type { KeptFile } from '../../../programs/shared/kept-files.ts';
import { manualClock } from '../../support/manual-clock.ts';
import { playedFiles } from '../../support/played-files.ts';
import { playedTasks } from '../../support/played-tasks.ts';
import '../../support/page-globals.ts';

/**
 * A dynamic import runs after all static ones, so the page globals are in place before this module
 * is evaluated.
 */
const { bringFiles } = await import('../../../programs/pages/app/files/add-files.ts');

/** The workspace takes a file once the test lets it. */
function arriving() {
  const clock = manualClock();
  const listed: string[] = [];
  const removed: string[] = [];
  // Holds the `resolve` of the file brought last. Until one is brought, calling it does nothing.
  let takeNext = () => {};
  let passing: Passing | undefined;
  const { page, workspace } = playedTasks(clock);
  const files = keptFiles({
    ...{ clock, tasks: page().tasks },
    files: {
      read: async () => null,
      bring: (_id, content, given) =>
        new Promise((resolve, reject) => {
          // The first settlement of a promise wins, so after this rejection neither `take` nor an
          // abort changes the outcome for that file.
          if (content instanceof MovedFile) reject(new Error('moved'));
          passing = given;
          takeNext = resolve;
          // Stands for a transfer that breaks when its signal aborts. After `take` has resolved
          // the promise this has no effect.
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
      readPart: async () => new Uint8Array(),
    },
  });
  const { all } = files.tasks;
  return {
    ...{ clock, workspace, listed, removed },
    // The name `moved` picks the class that cannot be read. The class is declared further down,
    // which works because this runs after the module has been evaluated.
    bring: (...names: readonly string[]) =>
      bringFiles(
        files,
        names.map(name => new (name === 'moved' ? MovedFile : File)(['123'], name)),
      ),
    sent: (bytes: number) => passing?.sent?.(bytes),
    async take() {
      takeNext();
      // Lets the waiting promise callbacks run, so the finished file is listed and the next one
      // has begun when `take` returns.
      await setImmediate();
    },
    shown: () => all().map(({ name, done }) => `${plain(name)} ${done}`),
    cancel: (name: string) =>
      all()
        .find(task => plain(task.name) === name)
        ?.acts[0]?.act(),
  };
}

/** Since it was chosen. */
class MovedFile extends File {
  /**
   * Fails at the moment of reading, while name and size can still be asked for.
   */
  override stream(): never {
    throw new Error('moved');
  }
}

/**
 * Takes out the Unicode direction isolates, invisible characters that would make a shown name
 * differ from the plain one.
 */
const plain = (name: string) => name.replace(/[\u2066-\u2069]/g, '');

it('files come one after the other, and each tells how far it is', async () => {
  const { bring, sent, take, shown, listed } = arriving();
  const brought = bring('one', 'two');
  await setImmediate();
  sent(2);
  // The 2 bytes count for the file under way and not for the one that waits.
  expect(shown()).toEqual(['one 2', 'two 0']);
  await take();
  expect([shown(), listed]).toEqual([['two 0'], ['one']]);
  await take();
  expect(await brought).toEqual({ kept: ['one', 'two'], failed: [] });
  expect(shown()).toEqual([]);
});

it('one that is called off leaves nothing, whether it has begun or waits', async () => {
  const { bring, take, shown, cancel, listed, removed } = arriving();
  const brought = bring('begun', 'waits', 'comes');
  await setImmediate();
  // The waiting file is called off first, while `begun` is still under way, so it cannot have
  // started in the meantime.
  cancel('waits');
  cancel('begun');
  await setImmediate();
  // One removal for two cancelled files: the one that never began has nothing to remove.
  expect([shown(), removed.length]).toEqual([['comes 0'], 1]);
  await take();
  expect(await brought).toEqual({ kept: ['comes'], failed: [] });
  expect(listed).toEqual(['comes']);
});

it('a file whose name another one has that still waits gets a name of its own', async () => {
  const { bring, shown } = arriving();
  // Nothing is taken in this test, so all names belong to files still under way or waiting. The
  // numbers count on across both calls: `(2)` within the first, `(3)` in the second.
  void bring('one', 'two.txt', 'two.txt');
  void bring('two.txt');
  await setImmediate();
  expect(shown()).toEqual(['one 0', 'two.txt 0', 'two (2).txt 0', 'two (3).txt 0']);
});

it('one that could not be read stays missing while others still come, also for the next page', async () => {
  const { bring, take, clock, workspace } = arriving();
  const brought = bring('moved', 'comes');
  await clock.advance(400);
  // `moved` has failed by now but is still among the names, next to the file that is under way.
  expect(workspace.listed).toMatchObject([{ names: ['moved', 'comes'] }]);
  await take();
  expect(await brought).toEqual({ kept: ['comes'], failed: ['moved'] });
});

it('whoever adds a folder once more has what was missing, and nothing twice', async () => {
  const { kept } = playedFiles();
  const add = (folder: Readonly<Record<string, string>>) =>
    bringFiles(
      kept,
      Object.entries(folder).map(([name, text]) => new File([text], name)),
    );
  await add({ here: 'same', picture: 'tree', empty: '' });
  const folder = { here: 'same', picture: 'bush', empty: '', missing: 'new' };
  // Equal name and content gives back the file already kept, even when it is empty. `picture` has
  // the old name but other content, so it is kept as `picture (2)`.
  expect((await add(folder)).kept).toEqual(['here', 'picture (2)', 'empty', 'missing']);
  // The repeated call finds `bush` under its numbered name and does not make a `picture (3)`.
  expect((await add(folder)).kept).toEqual(['here', 'picture (2)', 'empty', 'missing']);
  const names = kept.all()?.map(({ name }) => name);
  // Five entries after three calls, newest first: three from the first, two from the second and
  // none from the third.
  expect(names).toEqual(['missing', 'picture (2)', 'empty', 'picture', 'here']);
  // The second is how a copy of the first is called on the computer.
  for (const name of ['דו"ח', 'דו״ח']) expect((await add({ [name]: '7' })).kept).toEqual(['דו"ח']);
});
