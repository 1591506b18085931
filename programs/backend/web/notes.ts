import type { WebSocket } from 'ws';
import { keyedQueue, singleFlight } from '../../../src/shared/queues.ts';
import { type Clock, wait } from '../../../src/shared/timers.ts';
import type { Engine } from '../../shared/engine-calls.ts';
import type { Note, NoteChange, NotePlace } from '../../shared/notes.ts';
import { followers } from './followers.ts';

export type Notes = ReturnType<typeof followedNotes>;

const RETRY_MS = 2_000;

/** The workspace's notes, with every open page kept in step. */
export function followedNotes(
  engine: Engine,
  clock: Clock,
  /** Without a page nobody else knows of what the disk has not taken. */
  tellUnkept: (hasSome: boolean) => void = () => {},
) {
  const pages = followers(follower);
  // Two pages may change one note at once: the last change told is the one that holds.
  const changes = keyedQueue<string>();
  let revision = 0;
  /** Each page tries again, but a lock takes them away before a full or slow disk takes it. */
  const unkept = new Map<string, Note | null>();
  let pagesAreGone = false;
  let isTold = false;

  function change(id: string, note: Note | null) {
    const text = note?.text ?? null;
    unkept.set(id, note);
    return changes.run(id, async () => {
      await (note ? engine.writeNote(note) : engine.removeNote(id));
      if ((unkept.get(id)?.text ?? null) === text) unkept.delete(id);
      tellRest();
      revision += 1;
      pages.tell({ revision, id, note });
      return revision;
    });
  }

  function tellRest() {
    const hasRest = pagesAreGone && unkept.size > 0;
    if (hasRest !== isTold) tellUnkept(hasRest);
    isTold = hasRest;
  }

  const keepRest = singleFlight(async () => {
    while (pagesAreGone && unkept.size > 0) {
      await wait(clock, RETRY_MS);
      // Each as it stands by then: the person may have come back and written on.
      for (const [id, note] of unkept) {
        if (pagesAreGone) await change(id, note).catch(() => {});
      }
    }
  });

  /** For one page alone: two would write over each other's words. */
  function takeUnkept() {
    if (!pagesAreGone) return [];
    pagesAreGone = false;
    tellRest();
    return Array.from(unkept, ([id, note]) => ({ id, text: note?.text ?? null }));
  }

  return Object.freeze({
    async list(after: NotePlace | null) {
      const page = await engine.listNotes(after);
      const left = after ? [] : takeUnkept();
      return left.length > 0 ? { ...page, unkept: left } : page;
    },
    find: engine.findNotes,
    /** Answers the change's revision. Without a moment it counts as changed now. */
    write: (id: string, text: string, changedAt: string = new Date(clock.now()).toISOString()) =>
      change(id, { id, text, changedAt }),
    remove: (id: string) => change(id, null),
    /** The disk has refused none of what was asked, or taken it since. */
    areKept: () => unkept.size === 0,
    follow: pages.follow,
    drop() {
      pagesAreGone = true;
      pages.drop();
      tellRest();
      void keepRest();
    },
  });
}

/**
 * An empty list tells the page that it hears every change from now on. While it is slow to hear, its
 * changes wait, and of each note only the latest one.
 */
function follower(page: WebSocket): (change: NoteChange) => void {
  const waiting = new Map<string, NoteChange>();
  let busy = false;
  function tell() {
    busy = true;
    page.send(JSON.stringify([...waiting.values()]), () => {
      busy = false;
      if (waiting.size > 0) tell();
    });
    waiting.clear();
  }
  tell();
  return change => {
    waiting.set(change.id, change);
    if (!busy) tell();
  };
}
