import { openTasks } from '../../programs/pages/app/tasks/tasks.ts';
import type { ListedTask } from '../../programs/shared/tasks.ts';
import { listenerList } from '../../src/shared/listeners.ts';
import { keyedQueue } from '../../src/shared/queues.ts';
import { type Clock, wait } from '../../src/shared/timers.ts';

/** A word to the workspace is lost with a page that goes so soon. */
const ON_ITS_WAY_MS = 10;

/** The workspace's list of what its pages have under way, and the browser that knows which of them live. */
export function playedTasks(clock: Clock) {
  const held = keyedQueue<string>();
  const told = listenerList<[all: readonly ListedTask[]]>();
  const workspace: { listed: readonly ListedTask[]; isAway: boolean } = {
    listed: [],
    isAway: false,
  };
  async function change(id: string, ...added: readonly ListedTask[]) {
    if (workspace.isAway) throw new Error('away');
    workspace.listed = [...added, ...workspace.listed.filter(task => task.id !== id)];
    told.tell(workspace.listed);
  }
  return {
    workspace,
    /** Each with its own end, after which the workspace hears nothing of it. */
    page() {
      let end = () => {};
      const isGone = new Promise<void>(resolve => {
        end = resolve;
      });
      let lives = true;
      async function whileAlive(work: () => Promise<void>) {
        await wait(clock, ON_ITS_WAY_MS);
        return lives ? work() : new Promise<void>(() => {});
      }
      const tasks = openTasks({
        listed: {
          follow(hear) {
            told.add(hear);
            hear(workspace.listed);
          },
          begun: task => whileAlive(() => change(task.id, task)),
          over: id => whileAlive(() => change(id)),
        },
        locks: { request: (name, run) => held.run(name, () => Promise.race([run(), isGone])) },
        clock,
      });
      return {
        tasks,
        end() {
          lives = false;
          end();
        },
      };
    },
  };
}
