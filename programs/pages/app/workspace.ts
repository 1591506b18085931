import {
  isInstant,
  listOf,
  parseJson,
  readRecord,
  whole,
} from '../../../src/shared/strict-read.ts';
import type { Clock } from '../../../src/shared/timers.ts';
import { isNote, type Note } from '../../shared/engine-calls.ts';

/** The page's way to the workspace's backend. */
export interface Workspace {
  /** Since when the person has this workspace. */
  session(): Promise<{ readonly createdAt: string } | null>;
  keepNote(id: string, text: string | null): Promise<number>;
  /** Hears all notes at once and after every change, and of every loss of the connection. */
  followNotes(told: (revision: number, notes: readonly Note[]) => void, lost: () => void): void;
}

const RECONNECT_MS = 1_000;
/** Browsers let only small requests outlive their page. */
const MOST_KEPT_ALIVE = 20_000;

export function workspace(clock: Clock, signedOut: () => void): Workspace {
  const ask = async (method: string, path: string, body: string | null = null) => {
    const keepalive = (body?.length ?? 0) < MOST_KEPT_ALIVE;
    const response = await fetch(`/ws/${path}`, { method, body, keepalive });
    if (response.status === 401) signedOut();
    if (!response.ok) throw new Error(`The workspace refused: ${response.status}`);
    return parseJson(await response.text());
  };
  const session = async () => readRecord(await ask('GET', 'session'), SESSION);

  return Object.freeze({
    session,
    async keepNote(id: string, text: string | null) {
      const answer =
        text === null
          ? await ask('DELETE', `notes/${id}`)
          : await ask('PUT', `notes/${id}`, JSON.stringify({ text }));
      return readRecord(answer, { revision: whole(0) })?.revision ?? 0;
    },
    followNotes(told: (revision: number, notes: readonly Note[]) => void, lost: () => void) {
      const connect = () => {
        const socket = new WebSocket(`${location.origin.replace(/^http/, 'ws')}/ws/notes`);
        socket.onmessage = ({ data }) => {
          const list = readRecord(parseJson(String(data)), NOTES);
          if (list) told(list.revision, list.notes);
        };
        socket.onclose = () => {
          lost();
          // A refused upgrade tells no status, so the session itself is asked why.
          clock.after(RECONNECT_MS, () => session().then(connect, connect));
        };
      };
      connect();
    },
  });
}

const SESSION = { createdAt: isInstant };
const NOTES = { revision: whole(0), notes: listOf(isNote) };
