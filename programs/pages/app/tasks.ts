import { succeeds } from '../../../src/shared/guarded.ts';
import { listenerList } from '../../../src/shared/listeners.ts';
import { singleFlight } from '../../../src/shared/queues.ts';
import { type Clock, wait, within } from '../../../src/shared/timers.ts';
import { MOST_NAMED, type Source, type Task } from '../../shared/tasks.ts';
import type { ListedTasks } from './workspace.ts';

export type { Task };
export type Tasks = ReturnType<typeof openTasks>;

/** Which tasks are meant. */
export type KindRule = (kind: Task['kind']) => boolean;

export interface TasksPorts {
  readonly listed: ListedTasks;
  /** The browser's own: it lets go of what a page holds as soon as the page is gone. */
  readonly locks: { request(name: string, whileHeld: () => unknown): Promise<unknown> };
  readonly clock: Clock;
}

/** What is over sooner is not worth a word to the workspace. */
const SHORT_MS = 300;
const RETRY_MS = 2_000;
/** A download goes on without its page, and the next one hears of it as soon as it stands. */
const TAKEN_ON_MS = 1_000;

/**
 * Whatever takes its time and would be lost with the page. Before the page goes the person is asked
 * about it, and where nobody could ask, as at a lock, the next page tells what broke off.
 */
export function openTasks({ listed, locks, clock }: TasksPorts) {
  const changed = listenerList();
  /** Each with its files that are still to come. */
  const own = new Map<string, Pick<Task, 'kind' | 'names'>>();
  /** Each ends once the workspace knows, too, that its task has ended. */
  const listings = new Map<Promise<void>, Task['kind']>();
  let all: readonly Task[] = [];
  /** Their page is gone. Until a task's lock is free, another window may still be at it. */
  const orphaned = new Set<string>();
  const watched = new Set<string>();

  const restOf = (id: string) => own.get(id)?.names;

  listed.follow(told => {
    all = told;
    for (const task of all) void watch(task);
    changed.tell();
  });

  async function watch(task: Task) {
    if (watched.has(task.id)) return;
    watched.add(task.id);
    await locks.request(lockOf(task), () => {});
    if (task.kind === 'download') await wait(clock, TAKEN_ON_MS);
    orphaned.add(task.id);
    changed.tell();
  }

  async function tellOver(id: string) {
    while (!(await succeeds(listed.over(id)))) await wait(clock, RETRY_MS);
  }

  async function list(id: string, over: Promise<void>, tellRest: () => Promise<void>) {
    watched.add(id);
    void locks.request(lockOf({ id }), () => over);
    if ((await within(over, SHORT_MS, { clock })).end === 'done') return;
    await tellRest();
    await over;
    // What is on its way would list the task anew.
    await tellRest();
    // A workspace that is away holds up no page that is to go.
    if (!(await succeeds(listed.over(id)))) void tellOver(id);
  }

  function open(kind: Task['kind'], names: readonly string[], source?: Source) {
    const id = crypto.randomUUID();
    const begunAt = new Date(clock.now()).toISOString();
    let told: readonly string[] | null = null;
    const tellRest = singleFlight(async () => {
      for (let rest = restOf(id); rest && rest !== told; rest = restOf(id)) {
        told = rest;
        // They come one after the other, so the last ones are missing in any case.
        const task = { id, kind, names: rest.slice(-MOST_NAMED), begunAt };
        await succeeds(listed.begun({ ...task, ...(source && { source }) }));
      }
    });
    let end = () => {};
    const over = new Promise<void>(resolve => {
      end = resolve;
    });
    own.set(id, { kind, names });
    const listing = list(id, over, tellRest).finally(() => listings.delete(listing));
    listings.set(listing, kind);
    changed.tell();
    return {
      end() {
        own.delete(id);
        end();
        changed.tell();
      },
      reached(count: number) {
        // Until its end the last one is not done either.
        const rest = names.slice(Math.min(count, names.length - 1));
        const before = restOf(id);
        if (!before || before.length === rest.length) return;
        own.set(id, { kind, names: rest });
        // Which files were added the workspace knows itself, but not which lie on the computer.
        if (kind === 'copy' && told) void tellRest();
      },
    };
  }

  return Object.freeze({
    onChange: changed.add,
    /** Answers its end. */
    begin: (kind: Task['kind'], names: readonly string[], source?: Source): (() => void) =>
      open(kind, names, source).end,
    /** Work on many files says how many of them it has reached the end of. */
    async during<T>(
      kind: Task['kind'],
      names: readonly string[],
      work: (reached: (count: number) => void) => Promise<T>,
    ): Promise<T> {
      const { end, reached } = open(kind, names);
      try {
        return await work(reached);
      } finally {
        end();
      }
    },
    /** The files to which something still happens: one that was downloaded is also being kept. */
    names: (isMeant: KindRule = ofAnyKind): readonly string[] => {
      const meant = [...own.values()].filter(({ kind }) => isMeant(kind));
      return [...new Set(meant.flatMap(({ names }) => names))];
    },
    isDone: () => own.size === 0,
    /** Ends when nothing is under way, and the next page will tell of nothing that it broke off. */
    async settled(isMeant: KindRule = ofAnyKind) {
      const meant = () => [...listings].filter(([, kind]) => isMeant(kind));
      for (let rest = meant(); rest.length > 0; rest = meant()) {
        await Promise.all(rest.map(([listing]) => listing));
        // What was made, such as a PDF, is kept by another task, which begins a moment later.
        await wait(clock, 0);
      }
    },
    /** What went with its page, until the person takes note. */
    brokenOff: (): readonly Task[] => all.filter(({ id }) => orphaned.has(id)),
    told(task: Task) {
      void succeeds(listed.begun({ ...task, isTold: true }));
    },
    dismiss({ id }: Task) {
      orphaned.delete(id);
      changed.tell();
      void tellOver(id);
    },
  });
}

const ofAnyKind = () => true;

const lockOf = ({ id }: Pick<Task, 'id'>) => `task ${id}`;
