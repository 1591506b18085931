import { succeeds } from '../../../../src/shared/guarded.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import { serialQueue } from '../../../../src/shared/queues.ts';
import {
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
import { readRemembered } from '../read-remembered.ts';
import { windowMemory } from '../window-memory.ts';
import type { Workspace } from '../workspace.ts';

export type DeletedNotes = ReturnType<typeof deletedNotes>;

const isMemory = record({
  /** The last one last. */
  deleted: listOf(
    record(
      {
        note: record({
          id: text(40),
          text: text(MAX_NOTE_LENGTH, { least: 0 }),
          changedAt: text(40, { least: 0 }),
        }),
        /** The id of the one that stood behind it. */
        next: nullable(text(40)),
        deletedAt: isInstant,
      },
      { isPart: isBoolean },
    ),
  ),
  /** Nothing was written since, and the person may not know how the last one comes back. */
  isOffered: isBoolean,
});
type Memory = Guarded<typeof isMemory>;

/** Whoever is called away after a slip may come back after a weekend; then they are gone for good. */
const MOST_AFTER_LOCK_MS = 3 * 24 * 60 * 60_000;
/** A window remembers little, and what the workspace has not kept yet needs it more. */
const MOST_LETTERS = 1_000_000;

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
  let now: Memory = remembered ?? { deleted: [], isOffered: false };
  /** Another window has told of them, which may know more than the file. */
  let isTold = false;
  const inFile = serialQueue();
  const changed = listenerList();

  const moment = () => new Date(clock.now()).toISOString();
  function become(next: Memory) {
    now = next;
    memory.write(fitting(now));
    changed.tell();
  }
  function change(next: Memory) {
    become(next);
    others.postMessage(now);
    const write = () => files.write(DELETED_NOTES_FILE, new Blob([JSON.stringify(fitting(now))]));
    void inFile.run(() => succeeds(write()));
  }
  async function readFile() {
    const last = await readRemembered(files, DELETED_NOTES_FILE, clock);
    if (isTold || !isMemory(last)) return;
    const oldest = clock.now() - MOST_AFTER_LOCK_MS;
    const earlier = last.deleted.filter(({ deletedAt }) => Date.parse(deletedAt) > oldest);
    const isOffered = now.isOffered || (last.isOffered && earlier.length > 0);
    change({ deleted: [...earlier, ...now.deleted], isOffered });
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
    isOffered: () => now.isOffered,
    isEmpty: () => now.deleted.length === 0,
    onChange: changed.add,
    add(note: Note, next: string | null) {
      change({ deleted: [...now.deleted, { note, next, deletedAt: moment() }], isOffered: true });
    },
    /** Much of a note that stays: it comes back as one of its own. */
    addPart(note: Note, text: string) {
      const part = { ...note, id: crypto.randomUUID(), text };
      const taken = { note: part, next: note.id, deletedAt: moment(), isPart: true };
      change({ ...now, deleted: [...now.deleted, taken] });
    },
    /** What was taken from this note may have been taken back there. */
    written(id: string, text: string) {
      const gone = now.deleted.filter(
        ({ next, note, isPart }) => !isPart || next !== id || !text.includes(note.text),
      );
      if (gone.length < now.deleted.length) change({ ...now, deleted: gone });
    },
    /** The one before it is offered next. */
    takeLast() {
      const last = now.deleted.at(-1);
      if (last) change({ deleted: now.deleted.slice(0, -1), isOffered: now.deleted.length > 1 });
      return last;
    },
    /** The person goes on with something else. */
    passOver() {
      if (now.isOffered) change({ ...now, isOffered: false });
    },
  });
}

function fitting({ deleted, isOffered }: Memory): Memory {
  let room = MOST_LETTERS;
  const last = [...deleted].reverse().filter(({ note }) => {
    room -= note.text.length;
    return room >= 0;
  });
  return { deleted: last.reverse(), isOffered };
}
