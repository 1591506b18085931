import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { guardedAsync } from '../../../src/shared/guarded.ts';
import { serialQueue } from '../../../src/shared/queues.ts';
import type { Engine } from '../../shared/engine-calls.ts';

/** The workspace's notes, with every open page kept in step. */
export interface Notes {
  /** Answers the revision from which on every list told holds the change. */
  write(id: string, text: string): Promise<number>;
  remove(id: string): Promise<number>;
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
  let revision = 0;
  const tell = (followers: () => Iterable<WebSocket>) =>
    telling.run(() =>
      guardedAsync(console.error, 'telling the notes', async () => {
        const told = JSON.stringify({ revision, notes: await engine.listNotes() });
        for (const page of followers()) page.send(told);
      }),
    );
  const changed = () => {
    revision += 1;
    void tell(() => pages.clients);
    return revision;
  };

  return Object.freeze({
    async write(id: string, text: string) {
      await engine.writeNote({ id, text, changedAt: new Date(now()).toISOString() });
      return changed();
    },
    async remove(id: string) {
      await engine.removeNote(id);
      return changed();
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
