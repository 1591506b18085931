import { succeeds } from '../../../../src/shared/guarded.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import { serialQueue } from '../../../../src/shared/queues.ts';
import {
  type Guarded,
  isInstant,
  isUuid,
  listOf,
  parseJson,
  record,
  text,
  whole,
} from '../../../../src/shared/strict-read.ts';
import { type Clock, wait } from '../../../../src/shared/timers.ts';
import type { WorkspaceFiles } from '../workspace.ts';

const isKeptFile = record({ id: isUuid, name: text(255), size: whole(0), keptAt: isInstant });
export type KeptFile = Guarded<typeof isKeptFile>;
const areKeptFiles = listOf(isKeptFile);

export type KeptFiles = ReturnType<typeof keptFiles>;

/** The workspace knows its files by their ids alone; this one says what the others are called. */
const LIST = 'a5e46e8b-90c0-4fe1-9daa-5ae9406e83cd';
const RETRY_MS = 2_000;

/** What the person's downloads and recordings became: files of the workspace, the newest first. */
export function keptFiles(files: WorkspaceFiles, clock: Clock) {
  const changed = listenerList();
  const changes = serialQueue();
  const waiting = new Set<Promise<void>>();
  let all: readonly KeptFile[] | null = null;
  let failing = false;

  async function read(): Promise<readonly KeptFile[]> {
    const list = await files.read(LIST);
    const found = list === null ? [] : parseJson(await list.text());
    if (!areKeptFiles(found)) throw new Error('The list of files is out of form.');
    return found;
  }

  async function change(next: (all: readonly KeptFile[]) => readonly KeptFile[]) {
    const changedList = next(all ?? (await read()));
    await files.write(LIST, new Blob([JSON.stringify(changedList)]));
    all = changedList;
    changed.tell();
  }

  async function write(file: KeptFile, content: Blob) {
    await files.write(file.id, content);
    await changes.run(() => change(all => [file, ...all.filter(({ id }) => id !== file.id)]));
  }

  /** Tries until the workspace has it: nobody else holds the content. */
  async function keep(file: KeptFile, content: Blob) {
    while (!(await succeeds(write(file, content)))) {
      failing = true;
      changed.tell();
      await wait(clock, RETRY_MS);
    }
    failing = false;
  }

  /** For what still grows: whatever is given takes the place of what was given before. */
  function begin(name: string) {
    const id = crypto.randomUUID();
    const keptAt = new Date(clock.now()).toISOString();
    return async (content: Blob): Promise<void> => {
      const kept = keep({ id, name, size: content.size, keptAt }, content);
      waiting.add(kept);
      changed.tell();
      await kept;
      waiting.delete(kept);
      changed.tell();
    };
  }

  return Object.freeze({
    /** Null until they are read. */
    all: () => all,
    state: () => (waiting.size === 0 ? 'kept' : failing ? 'notKept' : 'keeping'),
    onChange: changed.add,
    read: () =>
      changes.run(async () => {
        all = await read();
        changed.tell();
      }),
    begin,
    add: (name: string, content: Blob) => begin(name)(content),
    /** Ends when the workspace has all that it was given. */
    async settled() {
      while (waiting.size > 0) await Promise.all(waiting);
    },
    /** First from the list: a file that nobody knows does less harm than a name without one. */
    async remove(id: string): Promise<void> {
      await changes.run(() => change(others => others.filter(file => file.id !== id)));
      await files.remove(id);
    },
    open: (id: string) => files.read(id),
  });
}
