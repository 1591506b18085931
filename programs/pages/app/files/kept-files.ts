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
  let all: readonly KeptFile[] | null = null;
  /** Those that the workspace has not taken yet. */
  let waiting = 0;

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

  return Object.freeze({
    /** Null until they are read. */
    all: () => all,
    isKeeping: () => waiting > 0,
    onChange: changed.add,
    read: () =>
      changes.run(async () => {
        all = await read();
        changed.tell();
      }),
    /** Tries until the workspace has it: nobody else holds the content. */
    async add(name: string, content: Blob): Promise<void> {
      const id = crypto.randomUUID();
      const keptAt = new Date(clock.now()).toISOString();
      const file = { id, name, size: content.size, keptAt };
      waiting += 1;
      changed.tell();
      for (let isKept = false; !isKept; ) {
        try {
          await files.write(id, content);
          await changes.run(() => change(others => [file, ...others]));
          isKept = true;
        } catch {
          await wait(clock, RETRY_MS);
        }
      }
      waiting -= 1;
      changed.tell();
    },
    /** First from the list: a file that nobody knows does less harm than a name without one. */
    async remove(id: string): Promise<void> {
      await changes.run(() => change(others => others.filter(file => file.id !== id)));
      await files.remove(id);
    },
    open: (id: string) => files.read(id),
  });
}
