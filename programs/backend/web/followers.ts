import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';

/** The pages that hear of every change, each through what `listen` makes for it. */
export function followers<Change>(listen: (page: WebSocket) => (change: Change) => void) {
  // The pages only listen here: what they want changed they say by requests, which can be refused.
  const server = new WebSocketServer({ noServer: true, clientTracking: false, maxPayload: 1024 });
  const pages = new Map<WebSocket, (change: Change) => void>();
  return Object.freeze({
    /** From now on the page hears every change. */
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
    /** Cuts every page off. */
    drop() {
      for (const page of pages.keys()) page.terminate();
    },
  });
}

/**
 * For a list, which is told first to each page that comes, as `greet` knows it: one that is slow to
 * hear gets only the latest.
 */
export function latestFollowers<Item>(
  greet: (tell: (all: readonly Item[]) => void, page: WebSocket) => void,
  /** What a page is sent that has heard `before`. */
  words: (all: readonly Item[], before: readonly Item[] | null) => unknown = all => all,
) {
  return followers(page => {
    let heard: readonly Item[] | null = null;
    let next: readonly Item[] | null = null;
    let busy = false;
    function tell(all: readonly Item[]) {
      next = all;
      if (busy) return;
      busy = true;
      const told = JSON.stringify(words(all, heard));
      heard = all;
      next = null;
      page.send(told, () => {
        busy = false;
        if (next) tell(next);
      });
    }
    greet(tell, page);
    return tell;
  });
}
