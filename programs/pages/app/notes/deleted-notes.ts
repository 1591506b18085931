import { succeeds } from '../../../../src/shared/guarded.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import { serialQueue } from '../../../../src/shared/queues.ts';
import {
  fieldsOf,
  type Guarded,
  isBoolean,
  isInstant,
  listOf,
  nullable,
  record,
  text,
} from '../../../../src/shared/strict-read.ts';
import type { Clock } from '../../../../src/shared/timers.ts';
import { DELETED_NOTES_FILE } from '../../../shared/desk.ts';
import { MAX_NOTE_LENGTH, type Note } from '../../../shared/notes.ts';
import { isRecent, lastFitting, readRemembered } from '../remembered.ts';
import { windowMemory } from '../window-memory.ts';
import type { Workspace } from '../workspace.ts';

export type DeletedNotes = ReturnType<typeof deletedNotes>;

/** The last one last. */
const isMemory = listOf(
  record({
    note: record({
      id: text(40),
      text: text(MAX_NOTE_LENGTH, { least: 0 }),
      changedAt: text(40, { least: 0 }),
    }),
    /** The id of the one that stood behind it. */
    next: nullable(text(40)),
    deletedAt: isInstant,
    /** Nothing was written since, and the person may not know how it comes back. */
    isOffered: isBoolean,
  }),
);
type Memory = Guarded<typeof isMemory>;

interface DeletedNotesPorts {
  readonly storage: Pick<Storage, 'getItem' | 'setItem'>;
  readonly others: Pick<BroadcastChannel, 'postMessage' | 'onmessage'>;
  readonly files: Pick<Workspace['files'], 'read' | 'write'>;
  readonly clock: Clock;
}

/** What was deleted in any of the person's windows, and may still come back. */
export function deletedNotes({ storage, others, files, clock }: DeletedNotesPorts) {
  const memory = windowMemory(storage, 'deleted-notes', isMemory);
  const remembered = memory.read();
  let now: Memory = remembered ?? [];
  /** Another window has told of them, which may know more than the file. */
  let isTold = false;
  const inFile = serialQueue();
  const changed = listenerList();

  const isOffered = () => now.at(-1)?.isOffered === true;
  function become(next: Memory) {
    now = next;
    memory.write(lastFitting(now));
    changed.tell();
  }
  function change(next: Memory) {
    become(next);
    others.postMessage(now);
    const write = () =>
      files.write(DELETED_NOTES_FILE, new Blob([JSON.stringify(lastFitting(now))]));
    void inFile.run(() => succeeds(write()));
  }
  async function readFile() {
    const last = asList(await readRemembered(files, DELETED_NOTES_FILE, clock));
    if (isTold || !isMemory(last)) return;
    change([...last.filter(({ deletedAt }) => isRecent(deletedAt, clock)), ...now]);
  }
  others.onmessage = ({ data }) => {
    if (data === 'tell') others.postMessage(now);
    else if (isMemory(data)) {
      isTold = true;
      become(data);
    }
  };
  if (remembered === null) {
    others.postMessage('tell');
    void inFile.run(readFile);
  }

  return Object.freeze({
    isOffered,
    /** The last one first. */
    all: () => now.map(({ note }) => note).reverse(),
    onChange: changed.add,
    add(note: Note, next: string | null) {
      const deletedAt = new Date(clock.now()).toISOString();
      change([...now, { note, next, deletedAt, isOffered: true }]);
    },
    /** The last one unless another is named; the one before it is offered next. */
    take(id = now.at(-1)?.note.id) {
      const taken = now.find(({ note }) => note.id === id);
      if (!taken) return undefined;
      let { next } = taken;
      // Those behind it may have been deleted after it.
      for (const one of now) if (one.note.id === next) next = one.next;
      change(now.filter(one => one !== taken));
      return { note: taken.note, next };
    },
    /** The person goes on with something else. */
    passOver() {
      if (isOffered()) change(now.map(one => ({ ...one, isOffered: false })));
    },
  });
}

/** Earlier versions said of all together whether they were offered. */
function asList(remembered: unknown): unknown {
  const { deleted, isOffered } = fieldsOf(remembered);
  if (!Array.isArray(deleted)) return remembered;
  return deleted.map(one => {
    const { isPart, ...rest } = fieldsOf(one);
    return { ...rest, isOffered: isOffered && !isPart };
  });
}
