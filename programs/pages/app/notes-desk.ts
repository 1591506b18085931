import { listenerList } from '../../../src/shared/listeners.ts';
import { singleFlight } from '../../../src/shared/queues.ts';
import { type Clock, wait } from '../../../src/shared/timers.ts';
import type { Note } from '../../shared/engine-calls.ts';

export interface DeskView {
  readonly notes: readonly Note[];
  readonly state: 'connecting' | 'keeping' | 'kept' | 'notKept';
  /** What was deleted a moment ago and can still come back. */
  readonly deleted: Note | null;
}

export interface DeskPorts {
  /** Keeps the text under that id, or removes the note for null; answers the change's revision. */
  keep(id: string, text: string | null): Promise<number>;
  readonly clock: Clock;
}

export interface NotesDesk {
  view(): DeskView;
  onChange(listener: () => void): () => void;
  add(): string;
  write(id: string, text: string): void;
  remove(id: string): void;
  restore(): void;
  /** Keeps at once what still waits for the person to pause. */
  flush(): void;
  /** All notes as the workspace held them at that revision. */
  told(revision: number, notes: readonly Note[]): void;
  /** The workspace cannot be reached; revisions count anew when it is back. */
  lost(): void;
}

const PAUSE_MS = 400;
const RETRY_MS = 2_000;
const UNDO_MS = 8_000;

/** The notes as the person sees them: what was typed here holds until the workspace has kept it. */
export function notesDesk({ keep, clock }: DeskPorts): NotesDesk {
  const changed = listenerList();
  const waiting = new Map<string, string | null>();
  let notes: readonly Note[] = [];
  let connected = false;
  let connections = 0;
  let latest = 0;
  let failing = false;
  let deleted: Note | null = null;
  let cancelPause = () => {};
  let cancelUndo = () => {};

  const keepAll = singleFlight(async () => {
    for (let next = first(waiting); next; next = first(waiting)) {
      const [id, text] = next;
      const connection = connections;
      try {
        const revision = await keep(id, text);
        if (connection === connections) latest = Math.max(latest, revision);
        failing = false;
        if (waiting.get(id) === text) waiting.delete(id);
      } catch {
        failing = true;
        changed.tell();
        await wait(clock, RETRY_MS);
      }
    }
    changed.tell();
  });
  const change = (id: string, text: string | null) => {
    waiting.set(id, text);
    cancelPause();
    cancelPause = clock.after(PAUSE_MS, keepAll);
    changed.tell();
  };

  return Object.freeze({
    view: () => ({ notes, state: stateOf(), deleted }),
    onChange: changed.add,
    add() {
      const id = crypto.randomUUID();
      notes = [{ id, text: '', changedAt: '' }, ...notes];
      change(id, '');
      return id;
    },
    write(id: string, text: string) {
      notes = notes.map(note => (note.id === id ? { ...note, text } : note));
      change(id, text);
    },
    remove(id: string) {
      deleted = notes.find(note => note.id === id) ?? null;
      notes = notes.filter(note => note.id !== id);
      cancelUndo();
      cancelUndo = clock.after(UNDO_MS, () => {
        deleted = null;
        changed.tell();
      });
      change(id, null);
    },
    restore() {
      if (!deleted) return;
      const { id, text } = deleted;
      notes = [deleted, ...notes];
      deleted = null;
      change(id, text);
    },
    flush() {
      cancelPause();
      void keepAll();
    },
    told(revision: number, told: readonly Note[]) {
      connected = true;
      // A list from before our last change would bring the old text back for a moment.
      if (revision >= latest) notes = merged(notes, told, waiting);
      changed.tell();
    },
    lost() {
      connected = false;
      connections += 1;
      latest = 0;
      changed.tell();
    },
  });

  function stateOf(): DeskView['state'] {
    if (!connected) return 'connecting';
    if (waiting.size === 0) return 'kept';
    return failing ? 'notKept' : 'keeping';
  }
}

/** Notes stay in their places while the person writes; those new to this page come first. */
function merged(
  shown: readonly Note[],
  told: readonly Note[],
  waiting: ReadonlyMap<string, string | null>,
): readonly Note[] {
  const newest = new Map(told.map(note => [note.id, note]));
  const known = new Set(shown.map(note => note.id));
  const added = told.filter(({ id }) => !known.has(id) && !waiting.has(id));
  const kept = shown.flatMap(note => (waiting.has(note.id) ? note : (newest.get(note.id) ?? [])));
  return [...added, ...kept];
}

function first<K, V>(map: ReadonlyMap<K, V>): readonly [K, V] | undefined {
  return map.entries().next().value;
}
