import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';

/** The pages that hear of every change, each through what `listen` makes for it. */
export interface Followers<Change> {
  /** From now on the page hears every change. */
  follow(request: IncomingMessage, socket: Duplex, head: Buffer): void;
  tell(change: Change): void;
  /** Cuts every page off. */
  drop(): void;
}

export function followers<Change>(
  listen: (page: WebSocket) => (change: Change) => void,
): Followers<Change> {
  // The pages only listen here: what they want changed they say by requests, which can be refused.
  const server = new WebSocketServer({ noServer: true, clientTracking: false, maxPayload: 1024 });
  const pages = new Map<WebSocket, (change: Change) => void>();
  return Object.freeze({
    follow(request: IncomingMessage, socket: Duplex, head: Buffer) {
      server.handleUpgrade(request, socket, head, page => {
        pages.set(page, listen(page));
        page.on('close', () => pages.delete(page));
        page.on('error', () => page.terminate());
      });
    },
    tell(change: Change) {
      for (const hear of pages.values()) hear(change);
    },
    drop() {
      for (const page of pages.keys()) page.terminate();
    },
  });
}

/**
 * For what is told whole each time, first to each page that comes, as `greet` knows it: one that is
 * slow to hear gets only the latest.
 */
export function latestFollowers(
  greet: (tell: (told: string) => void, page: WebSocket) => void,
): Followers<string> {
  return followers(page => {
    const tell = latestTo(page);
    greet(tell, page);
    return tell;
  });
}

function latestTo(page: WebSocket): (told: string) => void {
  let busy = false;
  let next: string | null = null;
  return function tell(told: string) {
    if (busy) {
      next = told;
      return;
    }
    busy = true;
    page.send(told, () => {
      busy = false;
      const waiting = next;
      next = null;
      if (waiting !== null) tell(waiting);
    });
  };
}
