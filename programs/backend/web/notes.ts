import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { keyedQueue } from '../../../src/shared/queues.ts';
import type { Engine } from '../../shared/engine-calls.ts';
import type { Note, NoteChange, NotePlace, NotesPage } from '../../shared/notes.ts';

/** The workspace's notes, with every open page kept in step. */
export interface Notes {
  list(after: NotePlace | null): Promise<NotesPage>;
  /** Answers the change's revision. */
  write(id: string, text: string): Promise<number>;
  remove(id: string): Promise<number>;
  /** From now on the page hears every change; an empty list of them tells it so. */
  follow(request: IncomingMessage, socket: Duplex, head: Buffer): void;
  /** Cuts every page off. */
  dropFollowers(): void;
}

export function followedNotes(engine: Engine, now: () => number): Notes {
  // The pages only listen here: they change notes by requests, which can be refused.
  const pages = new WebSocketServer({ noServer: true, clientTracking: false, maxPayload: 1024 });
  const followers = new Map<WebSocket, (change: NoteChange) => void>();
  // Two pages may change one note at once: the last change told is the one that holds.
  const changes = keyedQueue<string>();
  let revision = 0;

  const change = (id: string, note: Note | null) =>
    changes.run(id, async () => {
      await (note ? engine.writeNote(note) : engine.removeNote(id));
      revision += 1;
      for (const tell of followers.values()) tell({ revision, id, note });
      return revision;
    });

  return Object.freeze({
    list: engine.listNotes,
    write: (id: string, text: string) =>
      change(id, { id, text, changedAt: new Date(now()).toISOString() }),
    remove: (id: string) => change(id, null),
    follow(request: IncomingMessage, socket: Duplex, head: Buffer) {
      pages.handleUpgrade(request, socket, head, page => {
        followers.set(page, follower(page));
        page.on('close', () => followers.delete(page));
        page.on('error', () => page.terminate());
      });
    },
    dropFollowers() {
      for (const page of followers.keys()) page.terminate();
    },
  });
}

/** While a page is slow to hear, its changes wait, and of each note only the latest one. */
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
