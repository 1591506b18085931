import { expect, it } from 'vitest';
import { followDownloads } from '../../../programs/pages/app/files/downloads.ts';
import type {
  DownloadComplete,
  DownloadForInternalSave,
  DownloadProgress,
} from '../../../src/shared/contracts/page-downloads.ts';
import { listenerList } from '../../../src/shared/listeners.ts';
import { manualClock } from '../../support/manual-clock.ts';
import { playedTasks } from '../../support/played-tasks.ts';

const MB = 1_000_000;
const FILM = 'https://a.example/film';

function following({ keep = async () => true, next = 'two' as string | null } = {}) {
  const clock = manualClock();
  const { page } = playedTasks(clock);
  const { tasks } = page();
  const asked: string[] = [];
  const progress = listenerList<[DownloadProgress]>();
  const file = listenerList<[DownloadForInternalSave]>();
  const complete = listenerList<[DownloadComplete]>();
  const cancelled: string[] = [];
  const downloads = followDownloads({
    shell: {
      onDownloadProgress: progress.add,
      onDownloadForInternalSave: file.add,
      onDownloadComplete: complete.add,
      cancelDownload: id => cancelled.push(id),
      async goOnWithDownload() {
        const left = next;
        next = null;
        return left;
      },
    },
    keep,
    beginAnew: ({ address }) => asked.push(address),
    tasks,
    clock,
  });
  const facts = { filename: 'Film', partition: 'persist:a', url: FILM, mimeType: '' };
  return {
    ...{ clock, tasks, downloads, cancelled, page, asked },
    progress: (received: number, id = 'one') =>
      progress.tell({ ...facts, id, received, total: 10 * MB }),
    file: () => file.tell({ ...facts, id: 'one', fileSize: 0, data: new Uint8Array() }),
    complete: (state: DownloadComplete['state'], id = 'one') =>
      complete.tell({ ...facts, id, state }),
    shown: () => downloads.all().map(({ id, state }) => `${id} ${state}`),
  };
}

it('is under way until it ends, and stays in sight for a moment once it is kept', async () => {
  const { progress, file, complete, shown, tasks, clock } = following();
  progress(1);
  progress(2);
  expect(tasks.names()).toEqual(['Film']);
  file();
  complete('completed');
  expect(tasks.isDone()).toBe(true);
  await clock.advance(0);
  expect(shown()).toEqual(['one kept']);
  await clock.advance(10_000);
  expect(shown()).toEqual([]);
});

it('goes on in its place where it broke off, and the program lets go of one that is taken off', async () => {
  const { progress, complete, shown, downloads, cancelled } = following();
  progress(1);
  progress(1, 'other');
  complete('interrupted');
  const twice = [downloads.tryAgain('one'), downloads.tryAgain('one')];
  expect(await Promise.all(twice)).toEqual([true, true]);
  expect(shown()).toEqual(['two running', 'other running']);
  complete('interrupted', 'two');
  downloads.cancel('two');
  expect([shown(), cancelled]).toEqual([['other running'], ['two']]);
  // It ends once the program says so.
  downloads.cancel('other');
  expect(shown()).toEqual(['other running']);
  complete('cancelled', 'other');
  expect([shown(), cancelled]).toEqual([[], ['two', 'other']]);
});

it('is asked for again from the beginning where it went with the page before, if it came from a site', async () => {
  const { page, clock, shown, downloads, asked } = following();
  const before = page();
  before.tasks.begin('download', ['Film'], { address: FILM, partition: 'persist:a' });
  before.tasks.begin('download', ['Drawing']);
  await clock.advance(400);
  before.end();
  await clock.advance(1000);
  const states = () => shown().map(one => one.split(' ')[1]);
  expect(states().sort()).toEqual(['interrupted', 'lost']);
  const film = downloads.all().find(({ state }) => state === 'interrupted');
  expect([await downloads.tryAgain(film?.id ?? ''), asked, states()]).toEqual([
    ...[true, [FILM], ['lost']],
  ]);
  downloads.cancel(downloads.all()[0]?.id ?? '');
  expect(states()).toEqual([]);
});

it('says what became of one that cannot go on, or cannot be kept', async () => {
  const { progress, file, complete, shown, downloads, clock } = following({
    keep: async () => false,
    next: null,
  });
  progress(1);
  complete('interrupted');
  expect([await downloads.tryAgain('one'), shown()]).toEqual([false, ['one interrupted']]);
  progress(1);
  file();
  complete('completed');
  await clock.advance(0);
  expect(shown()).toEqual([]);
});

it('tells how long it takes by its pace of the last seconds', async () => {
  const { progress, downloads, clock } = following();
  const left = () => downloads.all()[0]?.secondsLeft;
  progress(0);
  expect(left()).toBeNull();
  await clock.advance(1000);
  progress(MB);
  expect(left()).toBe(9);
  await clock.advance(500);
  progress(2 * MB);
  expect(left()).toBe(9);
  await clock.advance(500);
  progress(3 * MB);
  expect(left()).toBe(6);
});
