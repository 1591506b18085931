import { succeeds } from '../../../../src/shared/guarded.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import { singleFlight } from '../../../../src/shared/queues.ts';
import { type Clock, wait, within } from '../../../../src/shared/timers.ts';
import { type ListedTask, MOST_NAMED, type Source } from '../../../shared/tasks.ts';
import type { MenuEntry } from '../desk/menu.tsx';
import type { Workspace } from '../workspace.ts';

/** What takes its time, as the person sees it: one file, or several that come as one. */
export interface Task {
  /** The same for all that began together. */
  readonly id: string;
  readonly kind: ListedTask['kind'];
  readonly name: string;
  /** How far it is, or how it ended. */
  readonly words: string;
  /** Bytes, while it runs; a total of 0 is not known. */
  readonly done?: number;
  readonly total?: number;
  readonly end?: 'well' | 'badly';
  /** The last one ends it, or takes it out of sight. */
  readonly acts: readonly MenuEntry[];
}

export type SeenTask = Omit<Task, 'id' | 'kind'>;

/** Which tasks are meant. */
export type KindRule = (kind: Task['kind']) => boolean;
export type Tasks = ReturnType<typeof openTasks>;
export type BegunTask = ReturnType<Tasks['begin']>;

interface TasksPorts {
  readonly listed: Workspace['tasks'];
  /** The browser's own: it lets go of what a page holds as soon as the page is gone. */
  readonly locks: { request(name: string, whileHeld: () => unknown): Promise<unknown> };
  readonly clock: Clock;
}

/** What is over sooner is not worth a word. */
export const SHORT_MS = 300;
const RETRY_MS = 2_000;
const READ_MS = 8_000;
/** The last word of a page may come after its end, and a download goes on with the next one. */
const LAST_WORD_MS = 1_000;

/**
 * Whatever takes its time and would be lost with the page. Before the page goes the person is asked
 * about it, and where nobody could ask, as at a lock, the next page tells what broke off.
 */
export function openTasks({ listed, locks, clock }: TasksPorts) {
  const changed = listenerList();
  /** They began here, and only this page ends them. */
  const own = new Set<string>();
  /** Each with its files that are still to come. */
  const running = new Map<string, ListedTask>();
  const shown = new Map<string, readonly Task[]>();
  const others: (() => readonly Task[])[] = [];
  /** Each ends once the workspace knows, too, what has become of its task. */
  const listings = new Map<Promise<void>, Task['kind']>();
  let all: readonly ListedTask[] = [];
  /** Their page is gone. Until then it holds their locks. */
  const orphaned = new Set<string>();
  const watched = new Set<string>();

  listed.follow(told => {
    all = told;
    for (const { id } of all) void watch(id);
    changed.tell();
  });

  async function watch(id: string) {
    if (own.has(id) || watched.has(id)) return;
    watched.add(id);
    await locks.request(lockOf(id), () => {});
    await wait(clock, LAST_WORD_MS);
    orphaned.add(id);
    changed.tell();
  }

  /** Tries until the workspace knows; one that is away holds up no page that is to go. */
  async function tellOver(id: string) {
    if (!(await succeeds(listed.over(id)))) clock.after(RETRY_MS, () => void tellOver(id));
  }

  /** What is given to `show`, `stop` and `end` is what the person sees of it from then on. */
  function begin(kind: Task['kind'], names: readonly string[], source?: Source) {
    const id = crypto.randomUUID();
    const begunAt = new Date(clock.now()).toISOString();
    /** Null: nobody has to hear of it any more. */
    let task: ListedTask | null = { id, kind, names, begunAt, ...(source && { source }) };
    let told: ListedTask | null = null;
    const tellTask = singleFlight(async () => {
      while (task && task !== told) {
        told = task;
        // They come one after the other, so the last ones are missing in any case.
        const names = task.names.slice(-MOST_NAMED);
        if (await succeeds(listed.begun({ ...task, names }))) continue;
        // It is away for a moment.
        told = null;
        clock.after(RETRY_MS, () => void tellTask());
        return;
      }
    });
    async function tellEnd() {
      // What is on its way would list the task anew.
      await tellTask();
      if (!task) await tellOver(id);
    }
    let halt = () => {};
    const halted = new Promise<void>(resolve => {
      halt = resolve;
    });
    async function list() {
      if ((await within(halted, SHORT_MS, { clock })).end === 'done' && !task) return;
      void locks.request(lockOf(id), () => new Promise(() => {}));
      await tellTask();
      await halted;
      await tellEnd();
    }
    function show(...seen: readonly SeenTask[]) {
      if (seen.length === 0) shown.delete(id);
      else
        shown.set(
          id,
          seen.map(task => ({ id, kind, ...task })),
        );
      changed.tell();
    }
    /** It broke off by itself. Until its end the next page tells of it too. */
    function stop(...seen: readonly SeenTask[]) {
      running.delete(id);
      halt();
      show(...seen);
    }

    function end(...seen: readonly SeenTask[]) {
      const hadStopped = task !== null && !running.has(id);
      task = null;
      if (hadStopped) void tellEnd();
      stop(...seen);
    }

    own.add(id);
    running.set(id, task);
    const listing = list().finally(() => listings.delete(listing));
    listings.set(listing, kind);
    changed.tell();
    return Object.freeze({
      show,
      stop,
      /** It will never come, which the next page says too. */
      refuse() {
        task = task && { ...task, isTooLarge: true };
      },
      /** All is kept, which the next page says too where this one goes before anybody can have read it. */
      come() {
        task = task && { ...task, hasCome: true };
        stop();
        clock.after(READ_MS, end);
      },
      end,
      /** These files are still to come. The workspace may know by itself which have. */
      left(names: readonly string[], isKnown = false) {
        if (!task) return;
        task = { ...task, names };
        if (running.has(id)) running.set(id, task);
        if (told && !isKnown) void tellTask();
      },
    });
  }

  /** What went with its page, until the person takes note. */
  const brokenOff = () => all.filter(({ id }) => orphaned.has(id));
  const change = (task: ListedTask) => void succeeds(listed.begun(task));

  function dismiss({ id }: ListedTask) {
    orphaned.delete(id);
    changed.tell();
    void tellOver(id);
  }

  return Object.freeze({
    onChange: changed.add,
    begin,
    async during<T>(
      kind: Task['kind'],
      names: readonly string[],
      work: (task: ReturnType<typeof begin>) => Promise<T>,
    ): Promise<T> {
      const task = begin(kind, names);
      try {
        return await work(task);
      } finally {
        task.end();
      }
    },
    all: (): readonly Task[] => [...others.flatMap(more => more()), ...[...shown.values()].flat()],
    /** What the person sees besides, as of other windows. */
    also(more: () => readonly Task[], onChange?: (hear: () => void) => unknown) {
      others.push(more);
      onChange?.(changed.tell);
    },
    /** The files to which something still happens: one that was downloaded is also being kept. */
    names: (isMeant: KindRule = ofAnyKind): readonly string[] => {
      const meant = [...running.values()].filter(({ kind }) => isMeant(kind));
      return [...new Set(meant.flatMap(({ names }) => names))];
    },
    /** The files that are recorded just now, in whichever window. */
    recorded: (): readonly string[] => {
      const elsewhere = all.filter(
        ({ id, hasCome }) => !(own.has(id) || orphaned.has(id) || hasCome),
      );
      const recordings = [...running.values(), ...elsewhere].filter(
        ({ kind }) => kind === 'recording',
      );
      return recordings.flatMap(({ names }) => names);
    },
    isDone: () => running.size === 0,
    /** Ends when nothing is under way, and the next page will tell of nothing that it broke off. */
    async settled(isMeant: KindRule = ofAnyKind) {
      const meant = () => [...listings].filter(([, kind]) => isMeant(kind));
      for (let rest = meant(); rest.length > 0; rest = meant()) {
        await Promise.all(rest.map(([listing]) => listing));
        // What was made, such as a PDF, is kept by another task, which begins a moment later.
        await wait(clock, 0);
      }
    },
    brokenOff,
    told: (task: ListedTask) => change({ ...task, isTold: true }),
    dismiss,
    /** Of these nobody needs to hear that they broke off with another page. */
    madeGood(kind: Task['kind'], names: readonly string[]) {
      for (const task of all) {
        if (task.kind !== kind || own.has(task.id)) continue;
        const rest = task.names.filter(name => !names.includes(name));
        if (rest.length === 0) dismiss(task);
        else if (rest.length < task.names.length) change({ ...task, names: rest });
      }
    },
  });
}

const ofAnyKind = () => true;

const lockOf = (id: string) => `task ${id}`;
