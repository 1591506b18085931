import { listenerList } from '../../../../src/shared/listeners.ts';
import { singleFlight } from '../../../../src/shared/queues.ts';
import { type Clock, wait } from '../../../../src/shared/timers.ts';
import type { Note, NoteChange, NotePlace, NotesPage, UnkeptNote } from '../../../shared/notes.ts';
import type { KeptTyping } from '../typing/kept-typing.ts';
import { type Trouble, troubleOf } from '../workspace.ts';
import type { DeletedNotes } from './deleted-notes.ts';
import type { UnkeptNotes } from './unkept-notes.ts';

export interface DeskView {
  /** As far as they were read. */
  readonly notes: readonly Note[];
  readonly state: 'connecting' | 'keeping' | 'kept' | Trouble;
  /** A note was deleted a moment ago, and the person may not know how it comes back. */
  readonly offersUndo: boolean;
  /** They can still come back; the last one first. */
  readonly deleted: readonly Note[];
}

interface DeskPorts {
  /**
   * Keeps the text under that id, or removes the note for null; answers the change's revision. The
   * moment gives the note its place among the others, which is else the first.
   */
  keep(id: string, text: string | null, changedAt?: string): Promise<number>;
  read(after: NotePlace | null): Promise<NotesPage>;
  readonly unkept: UnkeptNotes;
  readonly deleted: DeletedNotes;
  readonly typing: Pick<KeptTyping, 'has' | 'keep'>;
  readonly clock: Clock;
}

export type NotesDesk = ReturnType<typeof notesDesk>;

/** No more than this is lost when the computer fails, however long the person writes without a pause. */
const MOST_UNKEPT_MS = 500;
const RETRY_MS = 2_000;

/** The notes as the person sees them: what was typed here holds until the workspace has kept it. */
export function notesDesk({ keep, read, unkept, deleted, typing, clock }: DeskPorts) {
  const changed = listenerList();
  const waiting = unkept.texts;
  /** How each note stands that was changed since the connection: what is older comes too late. */
  const newest = new Map<string, NoteChange>();
  let notes: readonly Note[] = Array.from(waiting)
    .flatMap(([id, text]) => (text === null ? [] : { id, text, changedAt: '' }))
    .reverse();
  /** Behind this place lie notes that were not read yet; null: none, or not connected. */
  let end: NotePlace | null = null;
  let isConnected = false;
  let wasRead = false;
  let connections = 0;
  let readingFor: number | null = null;
  let trouble: Trouble | null = null;
  /** Since when a note has its place among the others, however often it is written on. */
  const moments = new Map<string, string>();
  let cancelKeeping: (() => void) | null = null;
  let tryAgain = () => {};

  /** All at once: a page that goes sends no second request, and no note holds up another. */
  const keepAll = singleFlight(async () => {
    while (waiting.size > 0) {
      const ends = await Promise.all(Array.from(waiting, keepOne));
      trouble = ends.find(end => end !== null) ?? null;
      changed.tell();
      if (trouble) await retryPause();
    }
  });
  /** What the workspace has not answered yet. */
  const sent = new Map<string, string | null>();
  async function keepOne([id, text]: readonly [string, string | null]): Promise<Trouble | null> {
    const connection = connections;
    sent.set(id, text);
    try {
      const revision = await keep(id, text, moments.get(id));
      // After a loss nobody can tell what came later, so it is kept once more.
      if (connection !== connections) return null;
      unkept.kept(id, text);
      const changedAt = moments.get(id) ?? '';
      hear({ revision, id, note: text === null ? null : { id, text, changedAt } });
      return null;
    } catch (error) {
      return troubleOf(error);
    } finally {
      if (sent.get(id) === text) sent.delete(id);
    }
  }
  /** A page that goes cannot wait until a slow disk has taken what was typed before. */
  function sendRest() {
    if (sent.size === 0) return;
    for (const one of [...waiting]) if (sent.get(one[0]) !== one[1]) void keepOne(one);
  }
  const retryPause = () =>
    new Promise<void>(resolve => {
      const cancel = clock.after(RETRY_MS, resolve);
      tryAgain = () => {
        cancel();
        resolve();
      };
    });
  function keepNow() {
    cancelKeeping?.();
    cancelKeeping = null;
    tryAgain();
    void keepAll();
  }
  const change = (id: string, text: string | null) => {
    unkept.changed(id, text);
    cancelKeeping ??= clock.after(MOST_UNKEPT_MS, keepNow);
    changed.tell();
  };
  const isKnownBetter = (id: string) => waiting.has(id) || newest.has(id);
  const hear = (told: NoteChange) => {
    const { id, revision } = told;
    if (revision >= (newest.get(id)?.revision ?? 0)) newest.set(id, told);
    if (!waiting.has(id)) notes = withChange(notes, id, newest.get(id)?.note ?? null);
  };

  /** Of pages that a lock took away before all was kept. */
  function adopt(unkept: readonly UnkeptNote[]) {
    for (const { id, text } of unkept) {
      if (waiting.has(id)) continue;
      notes = withChange(notes, id, text === null ? null : { id, text, changedAt: '' });
      change(id, text);
    }
  }

  /** Reads one page on, or after a new connection anew as far as it had been read. */
  async function readNotes() {
    if (readingFor === connections) return;
    const connection = connections;
    readingFor = connection;
    try {
      const isAnew = wasRead && !isConnected;
      const least = isAnew ? notes.length : 1;
      const found: Note[] = [];
      let place = end;
      do {
        const page = await read(place);
        adopt(page.unkept ?? []);
        found.push(...page.notes);
        place = page.more ? (page.notes.at(-1) ?? null) : null;
      } while (place && found.length < least);
      if (connection !== connections) return;
      notes = (isAnew ? renewed : withMore)(notes, found, isKnownBetter);
      end = place;
      isConnected = true;
      wasRead = true;
      readingFor = null;
      changed.tell();
    } catch {
      await wait(clock, RETRY_MS);
      if (connection !== connections) return;
      readingFor = null;
      void readNotes();
    }
  }

  /** The last that was deleted comes back, then the one before it, or the one of this id; answers its id. */
  function restore(chosen?: string): string | null {
    const taken = deleted.take(chosen);
    if (!taken) return null;
    const { note, next } = taken;
    const { id, text, changedAt } = note;
    // The computer failed before it was gone, and they may have written on in it since.
    if (notes.some(other => other.id === id)) return chosen ?? restore();
    const place = notes.findIndex(({ id }) => id === next);
    const before = place < 0 ? notes.length : place;
    notes = [...notes.slice(0, before), note, ...notes.slice(before)];
    if (changedAt !== '') moments.set(id, changedAt);
    change(id, text);
    return id;
  }

  const wasNeverWritten = ({ id, text }: Note) => text === '' && !typing.has(id);

  deleted.onChange(changed.tell);

  return Object.freeze({
    view: () => ({
      notes,
      state: stateOf(),
      offersUndo: deleted.isOffered(),
      deleted: deleted.all(),
    }),
    onChange: changed.add,
    /** A new note before all others, or the one that was begun there and is still empty; answers its id. */
    add() {
      deleted.passOver();
      const [first] = notes;
      if (first && wasNeverWritten(first)) return first.id;
      const id = crypto.randomUUID();
      // By a clock that was set back it would stand below them at the next start.
      const above = Date.parse(first?.changedAt ?? '') + 1 || 0;
      const changedAt = new Date(Math.max(clock.now(), above)).toISOString();
      notes = [{ id, text: '', changedAt }, ...notes];
      moments.set(id, changedAt);
      change(id, '');
      return id;
    },
    write(id: string, text: string) {
      const former = notes.find(note => note.id === id);
      // Until then a slow one finds the way back.
      deleted.passOver();
      notes = notes.map(note => (note.id === id ? { ...note, text } : note));
      // The person finds it again where it stood.
      const { changedAt = '' } = former ?? {};
      if (changedAt !== '') moments.set(id, changedAt);
      change(id, text);
    },
    remove(id: string) {
      const place = notes.findIndex(note => note.id === id);
      const note = notes[place];
      if (note === undefined) return;
      if (!wasNeverWritten(note)) deleted.add(note, notes[place + 1]?.id ?? null);
      notes = notes.filter(note => note.id !== id);
      change(id, null);
    },
    restore,
    /** Keeps at once what still waits; ends when the workspace has it all. */
    async flush() {
      sendRest();
      keepNow();
      await Promise.all([keepAll(), typing.keep()]);
    },
    /** The workspace has all that was typed here. */
    isKept: () => waiting.size === 0,
    /** One that was found elsewhere is on the desk too, though its turn to be read has not come. */
    bring(found: Note) {
      if (notes.some(({ id }) => id === found.id) || isKnownBetter(found.id)) return;
      notes = [...notes, found];
      changed.tell();
    },
    /** The end of what was read is near: reads on, if there is more. */
    readOn() {
      if (end) void readNotes();
    },
    /** From now on every change is told. */
    connected() {
      keepNow();
      void readNotes();
    },
    told(changes: readonly NoteChange[]) {
      for (const change of changes) hear(change);
      changed.tell();
    },
    /** The workspace cannot be reached; revisions count anew when it is back. */
    lost() {
      isConnected = false;
      connections += 1;
      end = null;
      newest.clear();
      changed.tell();
    },
  });

  function stateOf(): DeskView['state'] {
    if (!isConnected) return 'connecting';
    if (waiting.size === 0) return 'kept';
    return trouble ?? 'keeping';
  }
}

/** Notes stay in their places while the person writes; those new to this page come first. */
function withChange(notes: readonly Note[], id: string, note: Note | null): readonly Note[] {
  if (!note) return notes.filter(other => other.id !== id);
  const isKnown = notes.some(other => other.id === id);
  return isKnown ? notes.map(other => (other.id === id ? note : other)) : [note, ...notes];
}

function renewed(
  shown: readonly Note[],
  found: readonly Note[],
  isKnownBetter: (id: string) => boolean,
): readonly Note[] {
  const read = new Map(found.map(note => [note.id, note]));
  const stayed = shown.flatMap(note => (isKnownBetter(note.id) ? note : (read.get(note.id) ?? [])));
  return [...unknown(shown, found, isKnownBetter), ...stayed];
}

function withMore(
  shown: readonly Note[],
  found: readonly Note[],
  isKnownBetter: (id: string) => boolean,
): readonly Note[] {
  return [...shown, ...unknown(shown, found, isKnownBetter)];
}

function unknown(
  shown: readonly Note[],
  found: readonly Note[],
  isKnownBetter: (id: string) => boolean,
): readonly Note[] {
  const known = new Set(shown.map(note => note.id));
  return found.filter(({ id }) => !known.has(id) && !isKnownBetter(id));
}
