import { serialQueue } from '../../../../shared/queues.ts';
import type { LocalSupervisor } from './local-supervisor.ts';

/** The workspace's programs over the whole run: each start has a supervisor of its own. */
export type RestartableProcesses = ReturnType<typeof restartableWorkspaceProcesses>;

export function restartableWorkspaceProcesses({
  createSupervisor,
}: {
  readonly createSupervisor: () => LocalSupervisor;
}) {
  const turns = serialQueue();
  let current: LocalSupervisor | null = null;
  let latest: LocalSupervisor | null = null;
  let stops = 0;
  let over = false;
  return Object.freeze({
    current: () => current,
    /** Answers the phase reached; a group that was started before is left as it is. */
    start() {
      const before = stops;
      return turns.run(async () => {
        // Whoever has asked for a stop since would wait for minutes until all is started.
        if (over || before !== stops) return 'stopped';
        if (current !== null) return current.state().phase;
        current = createSupervisor();
        latest = current;
        return current.start();
      });
    },
    /**
     * Cuts a start short. A limit is that of the run's own end: it also holds for a stop that is
     * already under way, and nothing starts after it.
     */
    stop(withinMs?: number) {
      stops += 1;
      over ||= withinMs !== undefined;
      // At once, ahead of the turns: a start under way would hold them up for minutes.
      void latest?.stop('quit', withinMs);
      return turns.run(async () => {
        const supervisor = current;
        current = null;
        await supervisor?.stop('quit', withinMs);
      });
    },
    /** The last resort when the process ends; reaches what a stop under way has not yet ended. */
    killAllNow: () => latest?.killAllNow(),
  });
}
