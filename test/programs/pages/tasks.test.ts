/*
 * Plays several pages that share one workspace and checks what each of them knows of the others'
 * tasks: what is running, what broke off and what is being recorded. Pages and workspace come from
 * playedTasks and run on a manual clock, so nothing passes between them until a test advances it.
 * A task counts as broken off when its page goes before it ended, or when it was stopped. Setting
 * isAway cuts the workspace off, which shows whether the pages make up for the gap later.
 */
import { expect, it, vi } from 'vitest';
import { wait } from '../../../src/shared/timers.ts';
import { manualClock } from '../../support/manual-clock.ts';
import { playedTasks } from '../../support/played-tasks.ts';

/** After a page went, its last word may still come. */
const LAST_WORD_MS = 1_000;

it('what went with its page is told by the others until the person takes note', async () => {
  const clock = manualClock();
  const { page, workspace } = playedTasks(clock);
  const [first, panel] = [page(), page()];
  first.tasks.begin('adding', ['Film']);
  const copy = panel.tasks.begin('copy', ['Plan']);
  await clock.advance(400);
  const names = ({ tasks }: typeof first) => tasks.brokenOff().map(task => task.names);
  // As long as both pages live, their unfinished tasks are running and not broken off.
  expect([names(first), names(panel)]).toEqual([[], []]);

  first.end();
  await clock.advance(LAST_WORD_MS);
  // Opened after the first page went, so it can know of Film only from what outlived that page.
  const next = page();
  await clock.advance(LAST_WORD_MS);
  expect([names(panel), names(next)]).toEqual([[['Film']], [['Film']]]);
  const [film] = next.tasks.brokenOff();
  if (film) next.tasks.dismiss(film);
  await clock.advance(100);
  // Dismissing in one window clears the other as well. The one entry left in the workspace is the
  // copy of Plan, which is still running.
  expect([names(panel), names(next), workspace.listed.length]).toEqual([[], [], 1]);

  // What ended in another window did not break off, however long the workspace hears nothing of it.
  workspace.isAway = true;
  copy.end();
  await clock.advance(5_000);
  expect(names(next)).toEqual([]);
  workspace.isAway = false;
  await clock.advance(2_000);
  expect(workspace.listed).toEqual([]);
});

it('what begins while the workspace is away is known to it as soon as it is back', async () => {
  const clock = manualClock();
  const { page, workspace } = playedTasks(clock);
  const { tasks } = page();
  workspace.isAway = true;
  const film = tasks.begin('adding', ['Film']);
  const song = tasks.begin('adding', ['Song']);
  await clock.advance(400);
  song.end();
  workspace.isAway = false;
  await clock.advance(2_000);
  // Song began and ended during the absence, so the workspace never gets to list it.
  expect(workspace.listed).toMatchObject([{ names: ['Film'] }]);
  film.end();
  await clock.advance(100);
  expect(workspace.listed).toEqual([]);
});

it('what broke off by itself holds nobody up, and is told until the person takes note', async () => {
  const clock = manualClock();
  const { page, workspace } = playedTasks(clock);
  const first = page();
  const [film, song] = ['Film', 'Song'].map(name => first.tasks.begin('download', [name]));
  // Sooner than the workspace has heard of either.
  film?.stop();
  song?.stop();
  // A stopped task no longer counts as running, even though the workspace has not been told yet.
  expect(first.tasks.isDone()).toBe(true);
  await clock.advance(400);
  await first.tasks.settled();
  // Ending a task after it was stopped takes it off the list, so only Film is told later.
  song?.end();
  await clock.advance(100);
  first.end();
  const next = page();
  await clock.advance(LAST_WORD_MS);
  expect(next.tasks.brokenOff()).toMatchObject([{ names: ['Film'] }]);
  expect(workspace.listed).toHaveLength(1);
});

it('a copy that went with its page is told with the files that it had not reached', async () => {
  const clock = manualClock();
  const { page, workspace } = playedTasks(clock);
  const { tasks } = page();
  const task = tasks.begin('copy', ['Letter', 'Film', 'Plan', 'Song']);
  task.left(['Film', 'Plan', 'Song']);
  await clock.advance(400);
  // Letter was done before the workspace first heard of the copy, so it is missing from the very
  // first entry.
  expect(workspace.listed).toMatchObject([{ names: ['Film', 'Plan', 'Song'] }]);
  task.left(['Plan', 'Song']);
  task.left(['Song']);
  await clock.advance(100);
  expect(workspace.listed).toMatchObject([{ names: ['Song'] }]);

  // Its last word is still on its way when it ends, and another one comes late.
  task.left([]);
  await clock.advance(5);
  task.end();
  // A word that comes after the end must not put the task back on the list.
  task.left(['Song']);
  expect(tasks.isDone()).toBe(true);
  await clock.advance(100);
  expect(workspace.listed).toEqual([]);
});

it('what broke off is told no more as far as it was made good', async () => {
  const clock = manualClock();
  const { page, workspace } = playedTasks(clock);
  const [first, next] = [page(), page()];
  first.tasks.begin('copy', ['Letter', 'Film', 'Plan']);
  first.tasks.begin('adding', ['Plan']);
  await clock.advance(400);
  first.end();
  await clock.advance(LAST_WORD_MS);
  // Plan broke off twice, once in the copy and once in the adding, so the kinds have to be told
  // apart.
  const copies = () => next.tasks.brokenOff().filter(({ kind }) => kind === 'copy');
  next.tasks.madeGood('copy', ['Film']);
  await clock.advance(100);
  expect(copies()).toMatchObject([{ names: ['Letter', 'Plan'] }]);
  // Film was made good before, and naming it again does no harm. The adding of Plan stays, since
  // only the copy was made good.
  next.tasks.madeGood('copy', ['Letter', 'Film', 'Plan']);
  await clock.advance(100);
  expect(workspace.listed).toMatchObject([{ kind: 'adding' }]);
});

it('a page that may go has kept what was made last, and told that it ended', async () => {
  const clock = manualClock();
  const { page, workspace } = playedTasks(clock);
  const { tasks, end } = page();
  const task = (ms: number) => () => tasks.during('adding', ['Plan'], () => wait(clock, ms));
  const kept = vi.fn();
  // Whatever stands between the two, as a notice does.
  void task(100)().finally(Boolean).finally(Boolean).then(task(1_000)).then(kept);
  const gone = tasks.settled().then(() => {
    end();
    return kept.mock.calls.length;
  });
  await clock.advance(2_000);
  expect([await gone, workspace.listed]).toEqual([1, []]);
});

it('every window knows what is recorded in another, and no longer', async () => {
  const clock = manualClock();
  const { page } = playedTasks(clock);
  const [first, panel] = [page(), page()];
  const ended = first.tasks.begin('recording', ['Talk']);
  first.tasks.begin('recording', ['Screen']);
  first.tasks.begin('adding', ['Film']);
  await clock.advance(400);
  // Talk began first, so the names come sorted and not in the order of their beginning. Film is
  // left out because it is not a recording.
  expect(panel.tasks.recorded()).toEqual(['Screen', 'Talk']);
  ended.come();
  await clock.advance(100);
  expect(panel.tasks.recorded()).toEqual(['Screen']);
  first.end();
  await clock.advance(LAST_WORD_MS);
  // Screen was never ended, but a recording whose page is gone must not be told as still running.
  expect(panel.tasks.recorded()).toEqual([]);
});
