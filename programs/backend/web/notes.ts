import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { guardedAsync } from '../../../src/shared/guarded.ts';
import { serialQueue } from '../../../src/shared/queues.ts';
import type { Engine, Note } from '../../shared/engine-calls.ts';

/** The workspace's notes, with every open page kept in step. */
export interface Notes {
  write(id: string, text: string): Promise<Note>;
  remove(id: string): Promise<void>;
  /** From now on the page hears all notes, at once and after every change. */
  follow(request: IncomingMessage, socket: Duplex, head: Buffer): void;
  /** Cuts every page off. */
  dropFollowers(): void;
}

export function followedNotes(engine: Engine, now: () => number): Notes {
  // The pages only listen here: they change notes by requests, which can be refused.
  const pages = new WebSocketServer({ noServer: true, maxPayload: 1024 });
  // One telling after the other, so that the last list told is the newest.
  const telling = serialQueue();
  const tell = (followers: () => Iterable<WebSocket>) =>
    telling.run(() =>
      guardedAsync(console.error, 'telling the notes', async () => {
        const told = JSON.stringify({ notes: await engine.listNotes() });
        for (const page of followers()) page.send(told);
      }),
    );
  const tellAll = () => void tell(() => pages.clients);

  return Object.freeze({
    async write(id: string, text: string) {
      const note = { id, text, changedAt: new Date(now()).toISOString() };
      await engine.writeNote(note);
      tellAll();
      return note;
    },
    async remove(id: string) {
      await engine.removeNote(id);
      tellAll();
    },
    follow(request: IncomingMessage, socket: Duplex, head: Buffer) {
      pages.handleUpgrade(request, socket, head, page => {
        page.on('error', () => page.terminate());
        void tell(() => [page]);
      });
    },
    dropFollowers() {
      for (const page of pages.clients) page.terminate();
    },
  });
}
