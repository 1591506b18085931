import { randomUUID } from 'node:crypto';
import { listenerList } from '../../../src/shared/listeners.ts';
import type { Clock } from '../../../src/shared/timers.ts';
import type { PersonKeeper } from './person.ts';
import { sessionTokens } from './session-token.ts';

export type Sessions = ReturnType<typeof openSessions>;

/** The main side is told a time, but only a lock ends a session: the person may set the clock. */
const SESSION_MS = 30 * 24 * 3_600_000;

/** What an unlock opened for the pages, until a lock ends it. */
export function openSessions(person: PersonKeeper, key: Uint8Array, clock: Clock) {
  const tokens = sessionTokens(key);
  const opened = listenerList();
  const ended = listenerList();
  /** The sessions of a run that was killed say nothing until a page comes with one. */
  let isInUse = false;
  const find = (id: string | null) =>
    person.current()?.sessions.find(session => session.id === id) ?? null;

  return Object.freeze({
    /** Null when a lock ended it before it could be handed out. */
    async open() {
      const expiresAt = new Date(clock.now() + SESSION_MS).toISOString();
      const session = { id: randomUUID(), expiresAt };
      await person.change(
        now => now && { ...now, sessions: [...now.sessions, session] },
        now => now && { ...now, sessions: now.sessions.filter(({ id }) => id !== session.id) },
      );
      if (find(session.id)) {
        isInUse = true;
        opened.tell();
      }
      return find(session.id) && { token: tokens.tokenOf(session), expiresAt };
    },
    /** Holds from the call on; answers how many there were once that is kept too. */
    async endAll() {
      const revoked = person.current()?.sessions.length ?? 0;
      const kept = person.change(now => now && { ...now, sessions: [] });
      isInUse = false;
      ended.tell();
      await kept;
      return revoked;
    },
    /** Whether the workspace is unlocked, as far as the pages go. */
    isOpen: () => isInUse && (person.current()?.sessions.length ?? 0) > 0,
    onOpened: opened.add,
    /** The open session that a page's cookie carries, or null. */
    find(token: string) {
      const found = find(tokens.sessionIdOf(token));
      isInUse ||= found !== null;
      return found;
    },
    /** Hears of every lock, to cut what the pages still hold. */
    onEnded: ended.add,
  });
}
