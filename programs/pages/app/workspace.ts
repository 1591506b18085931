import {
  type Guard,
  isInstant,
  parseJson,
  readRecord,
  whole,
} from '../../../src/shared/strict-read.ts';
import type { Clock } from '../../../src/shared/timers.ts';
import {
  areConnections,
  type Connection,
  type ConnectionAct,
  type ConnectionRoom,
} from '../../shared/connections.ts';
import { areCopyTickets } from '../../shared/copy-tickets.ts';
import {
  areKeptFiles,
  isKeptFile,
  type KeptFile,
  NO_ROOM,
  TO_BE_LISTED,
} from '../../shared/kept-files.ts';
import { changed, isListChange } from '../../shared/list-changes.ts';
import {
  areNoteChanges,
  isNotesPage,
  type NoteChange,
  type NotePlace,
} from '../../shared/notes.ts';
import {
  areOutsideDocuments,
  type OutsideAct,
  type OutsideDocument,
} from '../../shared/outside-documents.ts';
import { areTasks, type ListedTask } from '../../shared/tasks.ts';
import { type Passing, upload } from './upload.ts';

export type Workspace = ReturnType<typeof workspace>;

interface NotesListener {
  connected(): void;
  told(changes: readonly NoteChange[]): void;
  lost(): void;
}

const isKeptChange = isListChange(isKeptFile);

const RECONNECT_MS = 1_000;
/** As much as a person reads of a text. */
const BEGINNING_BYTES = 2_000_000;
/** Browsers let only small requests outlive their page. */
const MOST_KEPT_ALIVE = 20_000;

/** The page's way to the workspace's backend. */
export function workspace(clock: Clock, signedOut: () => void) {
  const send = async (method: string, path: string, options: RequestInit = {}) => {
    const response = await fetch(`/ws/${path}`, { method, ...options });
    if (response.status === 401) signedOut();
    return response;
  };
  const ask = async (method: string, path: string, body: string | null = null) => {
    const keepalive = (body?.length ?? 0) < MOST_KEPT_ALIVE;
    const response = done(await send(method, path, { body, keepalive }));
    return parseJson(await response.text());
  };
  /** Since when the person has this workspace. */
  const session = async () => readRecord(await ask('GET', 'session'), SESSION);
  const follow = (room: string, hear: (told: unknown) => void, lost = () => {}) => {
    const connect = () => {
      const socket = new WebSocket(`${location.origin.replace(/^http/, 'ws')}/ws/${room}`);
      socket.onmessage = ({ data }) => hear(parseJson(String(data)));
      socket.onclose = () => {
        lost();
        // A refused upgrade tells no status, so the session itself is asked why.
        clock.after(RECONNECT_MS, () => session().then(connect, connect));
      };
    };
    connect();
  };
  const connections = (room: ConnectionRoom) =>
    Object.freeze({
      /** Hears how they stand, now and at every change. */
      follow: (hear: (all: readonly Connection[]) => void) =>
        follow(room, told => areConnections(told) && hear(told)),
      async ask(provider: Connection['provider'], act: ConnectionAct) {
        await ask('POST', room, JSON.stringify({ provider, act }));
      },
    });

  return Object.freeze({
    session,
    async keepNote(id: string, text: string | null, changedAt?: string) {
      const answer =
        text === null
          ? await ask('DELETE', `notes/${id}`)
          : await ask('PUT', `notes/${id}`, JSON.stringify({ text, changedAt }));
      return readRecord(answer, { revision: whole(0) })?.revision ?? 0;
    },
    async readNotes(after: NotePlace | null) {
      const place = after && new URLSearchParams({ changedAt: after.changedAt, id: after.id });
      return inForm(await ask('GET', place ? `notes?${place}` : 'notes'), isNotesPage);
    },
    /** Those that have all the words, the best first. */
    async findNotes(words: string) {
      return inForm(await ask('POST', 'notes', JSON.stringify({ words })), isNotesPage);
    },
    /** Hears every change from the connection on, which it tells too, as it tells each loss. */
    followNotes({ connected, told, lost }: NotesListener) {
      const hear = (changes: unknown) => {
        if (!areNoteChanges(changes)) return;
        if (changes.length === 0) connected();
        else told(changes);
      };
      follow('notes', hear, lost);
    },
    mailboxes: connections('mailboxes'),
    drives: connections('drives'),
    /** Each file under an id of the page's choosing; the workspace keeps nothing else of it. */
    files: Object.freeze({
      async write(id: string, body: Blob) {
        done(await send('PUT', `files/${id}`, { body }));
      },
      /** The same for one that is listed next. */
      async bring(id: string, body: Blob, passing: Passing = {}) {
        const status = await upload(`/ws/files/${id}?${TO_BE_LISTED}`, body, passing);
        if (status === 401) signedOut();
        done(new Response(null, { status }));
      },
      /** Null when there is none. */
      async read(id: string) {
        const response = await send('GET', `files/${id}`);
        return response.status === 404 ? null : done(response).blob();
      },
      async remove(id: string) {
        done(await send('DELETE', `files/${id}`));
      },
    }),
    /** What the person's own files are called. */
    kept: Object.freeze({
      /** Hears all of them, the newest first, now and at every change. */
      follow(hear: (all: readonly KeptFile[]) => void) {
        let all: readonly KeptFile[] = [];
        // A page that comes anew hears of all of them, and then of the changes.
        follow('kept', told => {
          if (areKeptFiles(told)) all = told;
          else if (isKeptChange(told)) all = changed(all, told);
          else return;
          hear(all);
        });
      },
      /** Lists a file that was written, in place of the one of the same id. */
      async add(file: KeptFile) {
        await ask('PUT', `kept/${file.id}`, JSON.stringify(file));
      },
      /** With their content; once this is asked, the page may go. */
      async remove(ids: readonly string[]) {
        await ask('DELETE', 'kept', JSON.stringify(ids));
      },
      /**
       * Where the engine finds it, to show it by itself, with the name above a PDF file. It asks no second
       * time for what it knows, and a recording may have grown since.
       */
      addressOf: ({ id, name, size }: KeptFile) =>
        `/ws/kept/${id}/${encodeURIComponent(name)}?${size}`,
      async readPart(id: string, from = 0, length = BEGINNING_BYTES) {
        const headers = { range: `bytes=${from}-${from + length - 1}` };
        const response = await send('GET', `kept/${id}`, { headers });
        // An empty file has none.
        return response.status === 416
          ? new Uint8Array()
          : new Uint8Array(await done(response).arrayBuffer());
      },
      /** Hears which of them other programs have open, now and at every change. */
      followOutside: (hear: (all: readonly OutsideDocument[]) => void) =>
        follow('outside', told => areOutsideDocuments(told) && hear(told)),
      /** How it went is told to whoever follows. */
      async askOutside(id: string, act: OutsideAct) {
        await ask('POST', `outside/${id}`, JSON.stringify({ act }));
      },
    }),
    /** What all pages have under way, or had when they went. */
    tasks: Object.freeze({
      /** Hears of all of them, now and at every change. */
      follow: (hear: (all: readonly ListedTask[]) => void) =>
        follow('tasks', told => areTasks(told) && hear(told)),
      async begun(task: ListedTask) {
        await ask('PUT', `tasks/${task.id}`, JSON.stringify(task));
      },
      async over(id: string) {
        await ask('DELETE', `tasks/${id}`);
      },
    }),
    /** For a copy to the computer, one for each file, in their order. */
    async askCopyTickets(ids: readonly string[]) {
      return inForm(await ask('POST', 'copies', JSON.stringify({ files: ids })), areCopyTickets);
    },
  });
}

export class RefusedError extends Error {
  readonly status: number;

  constructor(status: number) {
    super(`The workspace refused: ${status}`);
    this.status = status;
  }
}

/** Why something is not kept yet. */
export type Trouble = 'notKept' | 'noRoom';

export function troubleOf(error: unknown): Trouble {
  return error instanceof RefusedError && error.status === NO_ROOM ? 'noRoom' : 'notKept';
}

function done(response: Response): Response {
  if (!response.ok) throw new RefusedError(response.status);
  return response;
}

function inForm<Answer>(answer: unknown, isInForm: Guard<Answer>): Answer {
  if (!isInForm(answer)) throw new Error('The workspace answered out of form.');
  return answer;
}

const SESSION = { createdAt: isInstant };
