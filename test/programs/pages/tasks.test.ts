import { expect, it, vi } from 'vitest';
import { wait } from '../../../src/shared/timers.ts';
import { manualClock } from '../../support/manual-clock.ts';
import { playedTasks } from '../../support/played-tasks.ts';

it('what went with its page is told by the others until the person takes note', async () => {
  const clock = manualClock();
  const { page, workspace } = playedTasks(clock);
  const [first, panel] = [page(), page()];
  first.tasks.begin('adding', ['Film']);
  panel.tasks.begin('copy', ['Plan']);
  await clock.advance(400);
  const names = ({ tasks }: typeof first) => tasks.brokenOff().map(task => task.names);
  expect([names(first), names(panel)]).toEqual([[], []]);

  first.end();
  await clock.advance(0);
  const next = page();
  await clock.advance(0);
  expect([names(panel), names(next)]).toEqual([[['Film']], [['Film']]]);
  const [film] = next.tasks.brokenOff();
  if (film) next.tasks.dismiss(film);
  await clock.advance(100);
  expect([names(panel), names(next), workspace.listed.length]).toEqual([[], [], 1]);
});

it('a copy that went with its page is told with the files that it had not reached', async () => {
  const clock = manualClock();
  const { page, workspace } = playedTasks(clock);
  const { tasks } = page();
  const files = ['Letter', 'Film', 'Plan', 'Song'];
  let reach = (_: number) => {};
  const copying = tasks.during('copy', files, reached => {
    reach = reached;
    reached(1);
    return wait(clock, 1_000);
  });
  await clock.advance(400);
  expect(workspace.listed).toMatchObject([{ names: ['Film', 'Plan', 'Song'] }]);
  reach(2);
  reach(3);
  await clock.advance(100);
  expect(workspace.listed).toMatchObject([{ names: ['Song'] }]);

  // Its last word is still on its way when it ends, and another one comes late.
  await clock.advance(495);
  reach(4);
  await clock.advance(5);
  await copying;
  reach(4);
  expect(tasks.isDone()).toBe(true);
  await clock.advance(100);
  expect(workspace.listed).toEqual([]);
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

it('what ended while the workspace was away is not told as broken off', async () => {
  const clock = manualClock();
  const { page, workspace } = playedTasks(clock);
  const { tasks } = page();
  const end = tasks.begin('adding', ['Film']);
  await clock.advance(400);
  workspace.isAway = true;
  end();
  await clock.advance(2_000);
  workspace.isAway = false;
  await clock.advance(2_000);
  expect(workspace.listed).toEqual([]);
});
