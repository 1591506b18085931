import type { Page } from '../../../platform/pages.ts';
import { onDocumentReplaced } from '../../utils/document-end.ts';
import type { RenderSession } from './render-session.ts';

export interface RenderSlot {
  readonly session: () => RenderSession;
  /** Aborts, with the reason, once nobody waits for the document any more. */
  readonly unwanted: AbortSignal;
  release(): void;
}

export type RenderSlots = ReturnType<typeof renderSlots>;

/** So many documents are laid out at once, and no more than one for each page that asks. */
const SLOTS = 2;

export function renderSlots(openSession: (index: number) => RenderSession) {
  const sessions: (RenderSession | undefined)[] = Array.from({ length: SLOTS });
  const held = new Map<Page, { readonly index: number; readonly end: (reason: string) => void }>();

  function sessionOf(index: number): RenderSession {
    const session = sessions[index] ?? openSession(index);
    sessions[index] = session;
    return session;
  }

  return Object.freeze({
    /** Null: the page has one already, or all are taken. */
    admit(page: Page): RenderSlot | null {
      const taken = [...held.values()].map(({ index }) => index);
      const index = Array.from(sessions.keys()).find(index => !taken.includes(index));
      if (held.has(page) || index === undefined) return null;
      const unwanted = new AbortController();
      const end = (reason: string) => unwanted.abort(new Error(reason));
      const stopWatching = onDocumentReplaced(page, end);
      const slot = { index, end };
      held.set(page, slot);
      return Object.freeze({
        session: () => sessionOf(index),
        unwanted: unwanted.signal,
        release() {
          if (held.get(page) !== slot) return;
          held.delete(page);
          stopWatching();
        },
      });
    },
    endAll(reason: string) {
      for (const { end } of [...held.values()]) end(reason);
    },
  });
}
