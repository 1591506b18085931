/*
 * Checks how starts and stops that overlap are put in order by the owner of the workspace's
 * supervisors. `owner` gives it a fresh pretended world for each supervisor it asks for and keeps
 * them in `worlds`, whose length tells how many were made. Starts and stops are often left
 * pending, and `pass` then moves the clocks so that they can settle.
 */
import { expect, it } from 'vitest';
import { restartableWorkspaceProcesses } from '../../../../../src/main/local/programs/supervisor/restartable-processes.ts';
import { type Behaviour, type World, world } from './pretended-programs.ts';

const owner = (behaviour: (supervisor: number) => Behaviour = () => ({})) => {
  const worlds: World[] = [];
  const processes = restartableWorkspaceProcesses({
    createSupervisor: () => {
      const does = behaviour(worlds.length);
      const made = world(() => does);
      worlds.push(made);
      return made.supervisor;
    },
  });
  // A start may make a new world while time passes, so the loop reads the length anew and gives
  // one round more than there are worlds. A clock thus moves further than `ms`: with one world,
  // pass(100) advances it by 200 ms. The wait for setImmediate lets pending promises run between
  // rounds.
  const pass = async (ms: number) => {
    for (let each = 0; each <= worlds.length; each += 1) {
      for (const { clock } of worlds) await clock.advance(ms);
      await new Promise(resolve => setImmediate(resolve));
    }
  };
  return { processes, worlds, pass };
};

it('gives each start a supervisor of its own, once the last one was stopped', async () => {
  const { processes, worlds, pass } = owner(at => (at === 0 ? { refusesToStart: 'throws' } : {}));
  const failed = processes.start();
  await pass(10_000);
  expect(await failed).toBe('failed');
  // With no stop in between, this start makes no new supervisor; that is why two worlds are
  // counted at the end, not three.
  expect(await processes.start()).toBe('failed');
  const stopped = processes.stop();
  const again = processes.start();
  await pass(10_000);
  await stopped;
  expect(await again).toBe('running');
  expect(worlds).toHaveLength(2);
  expect(processes.current()).toBe(worlds[1]?.supervisor);
});

it('lets a stop cut an unfinished start', async () => {
  const { processes, worlds, pass } = owner(() => ({ says: null }));
  const started = processes.start();
  await pass(100);
  const stopped = processes.stop();
  await pass(100);
  await stopped;
  expect(['stopping', 'stopped']).toContain(await started);
  expect(processes.current()).toBeNull();
  expect(worlds[0]?.programs.some(program => program.alive)).toBe(false);
});

it('does not begin a start that a stop has overtaken', async () => {
  const { processes, worlds, pass } = owner(() => ({ deaf: true }));
  void processes.start();
  await pass(100);
  void processes.stop();
  const again = processes.start();
  const quit = processes.stop();
  await pass(100_000);
  await quit;
  expect(await again).toBe('stopped');
  expect(worlds).toHaveLength(1);
});

it('lets a quit hurry a stop that has begun without a limit', async () => {
  const { processes, worlds, pass } = owner(() => ({ deaf: true, stubborn: true }));
  void processes.start();
  await pass(100);
  void processes.stop();
  await pass(1);
  // After this stop with a limit a later start is refused with 'stopped', whereas the first test
  // starts again after a plain stop().
  const quit = processes.stop(25_000);
  await pass(35_000);
  await quit;
  const lastWords = worlds[0]?.log.findLast(line => line.startsWith('stop engine'));
  expect(Number(lastWords?.match(/\d+/)?.[0])).toBeGreaterThan(5_000);
  // A backup that the quit broke off wants its programs back.
  expect(await processes.start()).toBe('stopped');
});

it('as a last resort also kills what a stop still waits for', async () => {
  const { processes, worlds, pass } = owner(() => ({ deaf: true }));
  void processes.start();
  await pass(100);
  void processes.stop();
  await pass(1);
  // The two short passes move the clock by 4 ms in all, far below the shortest stop grace of
  // 10,000 ms, so the programs cannot have left because that ran out.
  processes.killAllNow();
  await pass(1);
  expect(worlds[0]?.programs.some(program => program.alive)).toBe(false);
});
