/*
 * Lets one task list publish its rows and a second one follow them, then checks that progress
 * travels one way and a cancel the other. The second list changes only some time after the first,
 * which is why the expectations poll.
 */
import { expect, it, vi } from 'vitest';
import { seeSharedTasks, shareTasks } from '../../../programs/pages/app/tasks/shared-tasks.ts';
import { manualClock } from '../../support/manual-clock.ts';
import { playedTasks } from '../../support/played-tasks.ts';

it('another window sees how far the workspace page is, and ends there what it is told to', async () => {
  const { page } = playedTasks(manualClock());
  const [main, panel] = [page().tasks, page().tasks];
  const film = main.begin('adding', ['Film', 'Song']);
  const cancelled = vi.fn();
  const row = (name: string, done: number) => ({
    ...{ name, words: `${done} of 9`, done, total: 9 },
    acts: [{ name: 'Cancel', act: () => cancelled(name) }],
  });
  film.show(row('Film', 0), row('Song', 0));
  shareTasks(main);
  seeSharedTasks(panel);
  await expect.poll(panel.all).toHaveLength(2);
  film.show(row('Film', 5), row('Song', 0));
  await expect.poll(() => panel.all()[0]?.done).toBe(5);
  // Called on the panel's copy of the row, yet it must run the callback that the main list holds
  // for Song.
  panel.all()[1]?.acts[0]?.act();
  await expect.poll(() => cancelled.mock.calls).toEqual([['Song']]);
  film.end();
  await expect.poll(panel.all).toEqual([]);
});
