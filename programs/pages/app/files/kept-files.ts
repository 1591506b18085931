import { withoutDirectionMarks } from '../../../../src/shared/direction-marks.ts';
import { succeeds } from '../../../../src/shared/guarded.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import { type Clock, wait } from '../../../../src/shared/timers.ts';
import type { KeptFile } from '../../../shared/kept-files.ts';
import type { OutsideDocument } from '../../../shared/outside-documents.ts';
import type { BegunTask, Tasks } from '../tasks/tasks.ts';
import type { Passing } from '../upload.ts';
import { type Trouble, troubleOf, type Workspace } from '../workspace.ts';

export type { KeptFile };
export type KeptFiles = ReturnType<typeof keptFiles>;

interface KeptFilesPorts {
  readonly files: Omit<Workspace['files'], 'write'>;
  readonly listed: Workspace['kept'];
  readonly tasks: Tasks;
  readonly clock: Clock;
}

const RETRY_MS = 2_000;
/** Nobody makes room in a moment, and a whole film is on its way again each time. */
const ROOM_RETRY_MS = 15_000;

/** The person's own files, as the workspace last told of them; the newest first. */
export function keptFiles({ files, listed, tasks, clock }: KeptFilesPorts) {
  const changed = listenerList();
  const waiting = new Set<Promise<void>>();
  /** Their names, until the workspace tells of them. */
  const coming = new Map<string, string>();
  let all: readonly KeptFile[] | null = null;
  let outside: ReadonlyMap<string, OutsideDocument['state']> = new Map();
  let trouble: Trouble | null = null;

  listed.follow(told => {
    all = told;
    for (const { id } of told) coming.delete(id);
    changed.tell();
  });

  listed.followOutside(told => {
    outside = new Map(told.map(({ id, state }) => [id, state]));
    changed.tell();
  });

  /** Null: the workspace has it. */
  async function write(file: KeptFile, content: Blob, passing?: Passing): Promise<Trouble | null> {
    try {
      await files.bring(file.id, content, passing);
      passing?.signal?.throwIfAborted();
      await listed.add(file);
      return null;
    } catch (error) {
      return troubleOf(error);
    }
  }

  /** Tries until the workspace has it, unless its content is gone: nobody else holds that. */
  async function keep(file: KeptFile, content: Blob, passing?: Passing) {
    const signal = passing?.signal;
    const attempt = () => write(file, content, passing);
    for (let why = await attempt(); why; why = await attempt()) {
      if (!signal?.aborted) {
        await readFirst(content);
        trouble = why;
        passing?.sent?.(0);
        changed.tell();
        await wait(clock, why === 'noRoom' ? ROOM_RETRY_MS : RETRY_MS, signal);
      }
      if (signal?.aborted) {
        // All of it may have been there already.
        await succeeds(files.remove(file.id));
        throw signal.reason;
      }
    }
  }

  async function waitingFor(work: Promise<void>): Promise<void> {
    waiting.add(work);
    changed.tell();
    try {
      await work;
    } finally {
      trouble = null;
      waiting.delete(work);
      changed.tell();
    }
  }

  /** For what still grows: whatever is given takes the place of what was given before. */
  function begin(given: string) {
    const name = withoutDirectionMarks(given) || given;
    const id = crypto.randomUUID();
    const keptAt = new Date(clock.now()).toISOString();
    coming.set(id, name);
    return async (content: Blob, passing?: Passing): Promise<void> => {
      try {
        await waitingFor(keep({ id, name, size: content.size, keptAt }, content, passing));
      } catch (error) {
        coming.delete(id);
        throw error;
      }
    };
  }

  /** Till it ends not all is kept: where files come one by one, nothing waits between two of them. */
  const bring = (
    names: readonly string[],
    work: (task: BegunTask) => Promise<void>,
  ): Promise<void> => tasks.during('adding', names, task => waitingFor(work(task)));

  return Object.freeze({
    /** Null until they are told. */
    all: () => all,
    isTaken: (name: string) =>
      [...coming.values()].includes(name) || all?.some(file => file.name === name) === true,
    state: () => (waiting.size === 0 ? 'kept' : (trouble ?? 'keeping')),
    onChange: changed.add,
    begin,
    bring,
    add: (name: string, content: Blob) => bring([name], () => begin(name)(content)),
    /** What still happens to files, these and others. */
    tasks,
    remove: listed.remove,
    open: (id: string) => files.read(id),
    /** For the engine, which shows it by itself. */
    addressOf: listed.addressOf,
    readPart: listed.readPart,
    /** How it stands in a program of the person's own; null when none has it. */
    outside: (id: string) => outside.get(id) ?? null,
    askOutside: listed.askOutside,
  });
}

/** Fails for a file of the computer that was moved, changed or taken out since it was chosen. */
async function readFirst(content: Blob) {
  const reader = content.stream().getReader();
  await reader.read();
  await reader.cancel();
}
