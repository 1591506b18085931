/*
 * Runs `keptFiles` over blobs and a list in memory, where changes to either pass through `change`
 * and fail as `state` says, while reads go on.
 */
import { type KeptFile, keptFiles } from '../../programs/pages/app/files/kept-files.ts';
import { RefusedError } from '../../programs/pages/app/workspace.ts';
import { manualClock } from './manual-clock.ts';
import { playedTasks } from './played-tasks.ts';

/** The person's files on a page, over a workspace that refuses every change while it is away. */
export function playedFiles() {
  const held = new Map<string, Blob>();
  const state = { isAway: false, isFull: false };
  const change = (run: () => unknown) => {
    // Thrown before `run`, so a refused change leaves blobs and list as they were. With both flags
    // set, being away wins.
    if (state.isAway) throw new Error('away');
    if (state.isFull) throw new RefusedError(507);
    run();
  };
  let all: readonly KeptFile[] = [];
  let hear = (_: readonly KeptFile[]) => {};
  const list = (next: readonly KeptFile[]) => {
    all = next;
    hear(all);
  };
  const clock = manualClock();
  const others = (...ids: readonly string[]) => all.filter(file => !ids.includes(file.id));
  const { page } = playedTasks(clock);
  const { tasks } = page();
  const kept = keptFiles({
    tasks,
    files: {
      read: async (id: string) => held.get(id) ?? null,
      bring: async (id: string, content: Blob) => change(() => held.set(id, content)),
      remove: async (id: string) => change(() => held.delete(id)),
    },
    listed: {
      follow(told) {
        hear = told;
      },
      followOutside() {},
      askOutside: async () => {},
      addressOf: () => '',
      // An unknown id reads as no bytes, not as a failure.
      readPart: async (id, from) =>
        new Uint8Array((await held.get(id)?.slice(from).arrayBuffer()) ?? []),
      // The file goes to the front and replaces an entry with its id: adding b to a, b gives b, a.
      add: async file => change(() => list([file, ...others(file.id)])),
      remove: async ids => change(() => list(others(...ids))),
    },
    clock,
  });
  return { kept, state, clock, otherPage: page() };
}
