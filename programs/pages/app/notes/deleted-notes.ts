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

/** What was deleted in any of the person's windows, which know it until the workspace locks. */
export function deletedNotes(
  storage: Pick<Storage, 'getItem' | 'setItem'>,
  others: Pick<BroadcastChannel, 'postMessage' | 'onmessage'>,
) {
  const memory = windowMemory(storage, 'deleted-notes', areDeleted);
  const remembered = memory.read();
  let deleted = remembered ?? [];

  function become(next: typeof deleted) {
    deleted = next;
    let room = MOST_LETTERS;
    const fitting = [...deleted].reverse().filter(({ note }) => {
      room -= note.text.length;
      return room >= 0;
    });
    memory.write(fitting.reverse());
  }
  function change(next: typeof deleted) {
    become(next);
    others.postMessage(deleted);
  }
  others.onmessage = ({ data }) => {
    if (data === 'tell') others.postMessage(deleted);
    else if (areDeleted(data)) become(data);
  };
  if (remembered === null) others.postMessage('tell');

  return Object.freeze({
    last: () => deleted.at(-1) ?? null,
    add: (note: Note, next: string | null) => change([...deleted, { note, next }]),
    takeLast() {
      const last = deleted.at(-1);
      if (last) change(deleted.slice(0, -1));
      return last;
    },
  });
}
