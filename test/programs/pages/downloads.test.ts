/*
 * Plays the program's download events into `followDownloads` and looks at the tasks a person would
 * see, the shares given to the taskbar and what the workspace has listed. `following` builds this
 * stage anew for each test and returns short ways to send events and press a task's buttons. Time
 * moves by `clock.advance`, and `advance(0)` lets pending promises settle.
 */
import { expect, it } from 'vitest';
import type {
  DownloadComplete,
  DownloadForInternalSave,
  DownloadProgress,
} from '../../../src/shared/contracts/page-downloads.ts';
import { listenerList } from '../../../src/shared/listeners.ts';
import { manualClock } from '../../support/manual-clock.ts';
import '../../support/page-globals.ts';
import { playedTasks } from '../../support/played-tasks.ts';

/**
 * A dynamic import runs after the static ones above, so `page-globals.ts`, imported for its
 * effects alone, has already run when this module loads.
 */
const { followDownloads } = await import('../../../programs/pages/app/files/downloads.ts');

const MB = 1_000_000;

function following({ keep = async () => true, next = 'two' as string | null } = {}) {
  const clock = manualClock();
  const { page, workspace } = playedTasks(clock);
  const { tasks } = page();
  const progress = listenerList<[DownloadProgress]>();
  const file = listenerList<[DownloadForInternalSave]>();
  const complete = listenerList<[DownloadComplete]>();
  const cancelled: string[] = [];
  const shares: number[] = [];
  followDownloads({
    program: {
      onDownloadProgress: progress.add,
      onDownloadForInternalSave: file.add,
      onDownloadComplete: complete.add,
      cancelDownload: id => cancelled.push(id),
      // Hands out the id under which the download goes on once, and null from then on, so a second
      // call is told that it cannot go on.
      async goOnWithDownload() {
        const left = next;
        next = null;
        return left;
      },
      setTaskbarProgress: share => shares.push(share),
    },
    keep,
    tasks,
    clock,
  });
  const facts = { partition: 'persist:a', url: 'https://a.example/film', mimeType: '' };
  const named = (id: string) => ({ ...facts, id, filename: `Film ${id}` });
  // Names are cut down to plain letters, digits, underscores and spaces, so the tests can look for
  // `Film one` whatever marks of direction surround it.
  const seen = () => tasks.all().map(one => ({ ...one, name: one.name.replace(/[^\w ]/g, '') }));
  return {
    ...{ clock, tasks, workspace, cancelled, shares },
    progress: (received: number, id = 'one') =>
      progress.tell({ ...named(id), received, total: 10 * MB }),
    file: () => file.tell({ ...named('one'), fileSize: 0, data: new Uint8Array() }),
    complete: (state: DownloadComplete['state'], id = 'one') =>
      complete.tell({ ...named(id), state }),
    shown: () =>
      seen().map(({ name, words }) => `${name}: ${words.replace(/[\u2066-\u2069]/g, '')}`),
    act: (film: string, name: string) =>
      seen()
        .find(task => task.name === film)
        ?.acts.find(act => act.name === name)
        ?.act(),
  };
}

it('is under way until it ends, and stays in sight for a moment once it is kept', async () => {
  const { progress, file, complete, shown, tasks, clock, shares } = following();
  progress(MB);
  progress(2 * MB);
  expect(tasks.names()).toEqual(['Film one']);
  file();
  complete('completed');
  // The task counts as done right after the event, while `Saved` is looked for after `advance(0)`,
  // when the promise of `keep` has had its turn.
  expect(tasks.isDone()).toBe(true);
  await clock.advance(0);
  // 1 MB and 2 MB of 10 MB give the first two shares, 0.1 and 0.2.
  expect([shown(), shares]).toEqual([['Film one: Saved'], [0.1, 0.2, 1, -1]]);
  await clock.advance(10_000);
  expect(shown()).toEqual([]);
});

it('goes on where it broke off, and the program lets go of one that is taken off', async () => {
  const { progress, complete, shown, act, cancelled, clock, workspace } = following();
  progress(MB);
  complete('interrupted');
  expect(shown()).toEqual(['Film one: The download was interrupted.']);
  act('Film one', 'Try again');
  // A second press must not matter: were it to reach the program, the answer would be null, as if
  // the download could not go on.
  act('Film one', 'Try again');
  await clock.advance(400);
  expect(shown()).toEqual(['Film one: 1 MB of 10 MB']);
  expect(workspace.listed).toMatchObject([{ source: { address: 'https://a.example/film' } }]);
  // The program goes on under a new id. The task has to move to it, or the film would be listed
  // twice, as `one` and as `two`.
  progress(2 * MB, 'two');
  expect(shown()).toEqual(['Film two: 2 MB of 10 MB']);
  complete('interrupted', 'two');
  act('Film two', 'Remove');
  expect([shown(), cancelled]).toEqual([[], ['two']]);
  progress(MB, 'other');
  act('Film other', 'Cancel');
  // It ends once the program says so.
  expect(shown()).toHaveLength(1);
  complete('cancelled', 'other');
  expect([shown(), cancelled]).toEqual([[], ['two', 'other']]);
});

it('stays known to the workspace when it broke off, until the person takes note', async () => {
  const { progress, complete, tasks, act, workspace, clock } = following();
  progress(MB);
  complete('interrupted');
  await clock.advance(400);
  expect(tasks.isDone()).toBe(true);
  expect(workspace.listed).toMatchObject([{ source: { address: 'https://a.example/film' } }]);
  act('Film one', 'Remove');
  await clock.advance(100);
  expect(workspace.listed).toEqual([]);
});

it('stays where it cannot go on, and goes where it cannot be kept', async () => {
  const { progress, file, complete, shown, act, clock } = following({
    keep: async () => false,
    next: null,
  });
  progress(MB);
  complete('interrupted');
  act('Film one', 'Try again');
  await clock.advance(0);
  expect(shown()).toEqual(['Film one: The download was interrupted.']);
  act('Film one', 'Remove');
  progress(MB);
  file();
  // The file arrived, but `keep` answers false, so the task leaves the list instead of saying
  // `Saved`.
  complete('completed');
  await clock.advance(0);
  expect(shown()).toEqual([]);
});

it('tells how long it takes by its pace of the last seconds', async () => {
  const { progress, shown, clock } = following();
  const left = () => /\d+(?= seconds left)/.exec(shown()[0] ?? '')?.[0];
  // One reading gives no pace yet, so no time is told.
  progress(0);
  expect(left()).toBeUndefined();
  await clock.advance(1000);
  progress(MB);
  // 1 MB came in the first second, so the 9 MB that are left take 9 seconds at that pace.
  expect(left()).toBe('9');
  await clock.advance(500);
  progress(2 * MB);
  // Another 1 MB came in half a second, yet the number stands; it is seen to change when a whole
  // second has passed since it was told.
  expect(left()).toBe('9');
  await clock.advance(500);
  progress(3 * MB);
  expect(left()).toBe('6');
});
