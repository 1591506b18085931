import { succeeds } from '../../../../src/shared/guarded.ts';
import { serialQueue } from '../../../../src/shared/queues.ts';
import { isInstant, listOf, nullable, record, text } from '../../../../src/shared/strict-read.ts';
import type { Clock } from '../../../../src/shared/timers.ts';
import { MAX_NOTE_LENGTH, type Note } from '../../../shared/notes.ts';
import { readRemembered } from '../read-remembered.ts';
import { windowMemory } from '../window-memory.ts';
import type { Workspace } from '../workspace.ts';

export type DeletedNotes = ReturnType<typeof deletedNotes>;

const areDeleted = listOf(
  record({
    note: record({
      id: text(40),
      text: text(MAX_NOTE_LENGTH, { least: 0 }),
      changedAt: text(40, { least: 0 }),
    }),
    /** The id of the one that stood behind it. */
    next: nullable(text(40)),
    deletedAt: isInstant,
  }),
);

/** The workspace's file that remembers them over a lock. No list names it. */
const DELETED_NOTES_FILE = '6f0a4d57-93c1-4b7e-8f52-2d1c7be0a946';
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
  const memory = windowMemory(storage, 'deleted-notes', areDeleted);
  const remembered = memory.read();
  let deleted = remembered ?? [];
  /** Another window has told of them, which may know more than the file. */
  let isTold = false;
  const inFile = serialQueue();

  function become(next: typeof deleted) {
    deleted = next;
    memory.write(fitting(deleted));
  }
  function change(next: typeof deleted) {
    become(next);
    others.postMessage(deleted);
    const write = () =>
      files.write(DELETED_NOTES_FILE, new Blob([JSON.stringify(fitting(deleted))]));
    void inFile.run(() => succeeds(write()));
  }
  async function readFile() {
    const last = await readRemembered(files, DELETED_NOTES_FILE, clock);
    if (isTold || !areDeleted(last)) return;
    const oldest = clock.now() - MOST_AFTER_LOCK_MS;
    become([...last.filter(({ deletedAt }) => Date.parse(deletedAt) > oldest), ...deleted]);
  }
  others.onmessage = ({ data }) => {
    if (data === 'tell') others.postMessage(deleted);
    else if (areDeleted(data)) {
      isTold = true;
      become(data);
    }
  };
  if (remembered === null) {
    others.postMessage('tell');
    void inFile.run(readFile);
  }

  return Object.freeze({
    last: () => deleted.at(-1) ?? null,
    add: (note: Note, next: string | null) =>
      change([...deleted, { note, next, deletedAt: new Date(clock.now()).toISOString() }]),
    takeLast() {
      const last = deleted.at(-1);
      if (last) change(deleted.slice(0, -1));
      return last;
    },
  });
}

/** The last ones. */
function fitting<One extends { readonly note: Note }>(deleted: readonly One[]): readonly One[] {
  let room = MOST_LETTERS;
  const last = [...deleted].reverse().filter(({ note }) => {
    room -= note.text.length;
    return room >= 0;
  });
  return last.reverse();
}
