import { listOf, nullable, record, text } from '../../../../src/shared/strict-read.ts';
import { MAX_NOTE_LENGTH, type Note } from '../../../shared/notes.ts';
import { windowMemory } from '../window-memory.ts';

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
  }),
);

/** A window remembers little, and what the workspace has not kept yet needs it more. */
const MOST_LETTERS = 1_000_000;

/** What was deleted in this window, which knows it until the workspace locks. */
export function deletedNotes(storage: Pick<Storage, 'getItem' | 'setItem'>) {
  const memory = windowMemory(storage, 'deleted-notes', areDeleted);
  let deleted = memory.read() ?? [];

  function become(next: typeof deleted) {
    deleted = next;
    let room = MOST_LETTERS;
    const fitting = [...deleted].reverse().filter(({ note }) => {
      room -= note.text.length;
      return room >= 0;
    });
    memory.write(fitting.reverse());
  }

  return Object.freeze({
    last: () => deleted.at(-1) ?? null,
    add: (note: Note, next: string | null) => become([...deleted, { note, next }]),
    takeLast() {
      const last = deleted.at(-1);
      become(deleted.slice(0, -1));
      return last;
    },
  });
}
