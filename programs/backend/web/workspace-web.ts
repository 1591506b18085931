/*
 * Answers the requests and socket upgrades of an open session. A request's address is split into a
 * room, an id and a query; the method, the room and the presence of an id then pick one handler
 * from a table. Handlers check what they are sent, call the keeper concerned and reply, and what
 * they throw is turned into a status or a broken connection in one place. Upgrades go by address
 * to the keeper whose changes the page wants to hear.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Duplex } from 'node:stream';
import { isDiskFull } from '../../../src/shared/atomic-file.ts';
import { codeOf, errorName } from '../../../src/shared/coded-error.ts';
import { COPY_TICKET_PATH } from '../../../src/shared/contracts/copy-to-this-computer.ts';
import { guardedAsync } from '../../../src/shared/guarded.ts';
import {
  type Guard,
  isInstant,
  isUuid,
  listOf,
  oneOf,
  record,
  text,
} from '../../../src/shared/strict-read.ts';
import { CONNECTION_ACTS, isConnectionProvider } from '../../shared/connections.ts';
import { cookieIn } from '../../shared/cookies.ts';
import { areCopiedFiles } from '../../shared/copy-tickets.ts';
import { MAX_CALL_BYTES } from '../../shared/engine-calls.ts';
import { type FileStore, withFile } from '../../shared/files/file-store.ts';
import { isKeptFile, NO_ROOM, TO_BE_LISTED } from '../../shared/kept-files.ts';
import { isNotePlace, isWanted, MAX_NOTE_LENGTH } from '../../shared/notes.ts';
import { OUTSIDE_ACTS } from '../../shared/outside-documents.ts';
import { PRIVATE, RequestError, readJson, replyEmpty, replyJson } from '../../shared/replies.ts';
import { isTask } from '../../shared/tasks.ts';
import type { PersonKeeper } from '../account/person.ts';
import type { Sessions } from '../account/sessions.ts';
import type { FollowedConnections } from '../connections/followed-connections.ts';
import type { KeptFiles } from '../files/kept-files.ts';
import type { UnfinishedTasks } from '../files/unfinished-tasks.ts';
import type { OutsideDocuments } from '../outside/outside-documents.ts';
import type { CopyTickets } from './copy-tickets.ts';
import type { Notes } from './notes.ts';
import { rememberedFiles } from './remembered-files.ts';
import { sendFile, showFile } from './send-file.ts';

interface WorkspaceWebOptions {
  readonly person: PersonKeeper;
  readonly sessions: Sessions;
  readonly notes: Notes;
  readonly files: FileStore;
  readonly keptFiles: KeptFiles;
  readonly tasks: UnfinishedTasks;
  readonly outside: OutsideDocuments;
  readonly copyTickets: CopyTickets;
  readonly mailboxes: FollowedConnections;
  readonly drives: FollowedConnections;
}

/**
 * What the workspace's pages reach below "/ws/", and the copied files that the main side fetches for
 * them: each request with the cookie of an open session.
 */
export function workspaceWeb(options: WorkspaceWebOptions) {
  const { sessions, notes, keptFiles, tasks, outside, mailboxes, drives, copyTickets } = options;
  const routes = routesOf(options);
  // Looked up by the whole address, so one with a query or a trailing slash finds nothing here and
  // ends in a 404.
  const followed = new Map([
    ['/ws/notes', notes.follow],
    ['/ws/kept', keptFiles.follow],
    ['/ws/tasks', tasks.follow],
    ['/ws/outside', outside.follow],
    ['/ws/mailboxes', mailboxes.follow],
    ['/ws/drives', drives.follow],
  ]);
  const sessionOf = ({ headers }: IncomingMessage) =>
    sessions.find(cookieIn(headers.cookie, 'auth_token') ?? '');

  return Object.freeze({
    async answer(request: IncomingMessage, response: ServerResponse) {
      try {
        if (!sessionOf(request)) throw new RequestError(401);
        // Comes before the split below, as what follows this path is a ticket and not a UUID. All
        // the rest of the address counts as the ticket.
        if (request.method === 'GET' && request.url?.startsWith(COPY_TICKET_PATH)) {
          await copyTickets.serve(request.url.slice(COPY_TICKET_PATH.length), response);
          return;
        }
        // "/ws/files/<id>/plan.pdf?x" gives the room "files", the id and the query "x"; the name
        // is dropped. An address that does not match leaves the room empty, for which the table
        // has no key.
        const [, room = '', id = '', query = ''] = PATH.exec(request.url ?? '') ?? [];
        // With an id the key reads "GET files/id", without one "GET notes". The space in each key
        // also keeps inherited names such as "constructor" from being found.
        const route = routes[`${request.method} ${room}${id && '/id'}`];
        if (!route || (id && !isUuid(id))) throw new RequestError(404);
        // Awaited, not just returned: otherwise a handler's rejection would get past the catch and
        // the page would have no answer.
        await route(request, response, id, query);
      } catch (error) {
        refuse(response, error);
      }
    },
    // No response object exists for an upgrade, so refusals are written to the socket as raw HTTP.
    // The session comes first: without one, known and unknown addresses both get a 401.
    upgrade(request: IncomingMessage, socket: Duplex, head: Buffer) {
      const follow = followed.get(request.url ?? '');
      if (!sessionOf(request)) socket.end('HTTP/1.1 401 Unauthorized\r\nconnection: close\r\n\r\n');
      else if (follow) follow(request, socket, head);
      else socket.end('HTTP/1.1 404 Not Found\r\nconnection: close\r\n\r\n');
    },
  });
}

/** After an id may stand a name, for whoever reads the address. */
const PATH = /^\/ws\/([a-z]+)(?:\/([^/?]+)(?:\/[^/?]+)?)?(?:\?(.+))?$/;

/**
 * An id that gets here is a UUID already; where the address has no id or no query, the handler
 * gets an empty string.
 */
type Route = (
  request: IncomingMessage,
  response: ServerResponse,
  id: string,
  query: string,
) => Promise<void>;

function routesOf({
  person,
  notes,
  files,
  keptFiles,
  tasks,
  outside,
  copyTickets,
  mailboxes,
  drives,
}: WorkspaceWebOptions) {
  // One for all requests, since it holds in memory what the disk refused: made anew for each
  // request, it would forget that before the next page asks.
  const remembered = rememberedFiles(files);
  const routes: Readonly<Record<string, Route>> = {
    async 'GET session'(_, response) {
      replyJson(response, { createdAt: person.current()?.createdAt });
    },
    async 'GET notes'(_request, response, _id, query) {
      // No query asks for the start of the list, which may also hand over the notes not yet on
      // disk. Of a parameter given twice, the last one counts.
      const after = query ? Object.fromEntries(new URLSearchParams(query)) : null;
      if (after && !isNotePlace(after)) throw new RequestError(400);
      replyJson(response, await notes.list(after));
    },
    // In no address: those are written down here and there.
    async 'POST notes'(request, response) {
      const { words } = await bodyOf(request, MAX_FIND_BYTES, isFind);
      replyJson(response, await notes.find(words));
    },
    async 'PUT notes/id'(request, response, id) {
      // Without changedAt, undefined is passed on, and the default in notes.write puts in the
      // present moment.
      const { text, changedAt } = await bodyOf(request, MAX_CALL_BYTES, isWrittenNote);
      replyJson(response, { revision: await notes.write(id, text, changedAt) });
    },
    async 'DELETE notes/id'(_, response, id) {
      replyJson(response, { revision: await notes.remove(id) });
    },
    async 'PUT files/id'(request, response, id, query) {
      if (query === TO_BE_LISTED) await keptFiles.expect(id);
      // A page that still sends when the disk is full hears of it at the end.
      const content = request.iterator({ destroyOnReturn: false });
      // The object is chosen first and write is called on it, so either one keeps its own "this".
      // Remembered files are gathered whole in memory, others go to the store as they arrive.
      const length = await (remembered.has(id) ? remembered : files).write(id, content);
      await guardedAsync(console.error, 'files: a size', () => keptFiles.resized(id, length));
      replyJson(response, { length });
    },
    async 'GET files/id'(_, response, id) {
      if (remembered.has(id)) {
        const last = await remembered.read(id);
        // Absent and damaged look the same here, so the page can start afresh and write the file
        // anew. An empty file is not null and goes out as a 200.
        if (last === null) throw new RequestError(404);
        response.writeHead(200, { ...PRIVATE, 'content-type': 'application/json' }).end(last);
        return;
      }
      // sendFile resolves to undefined and a file that is not there gives null, so only a strict
      // comparison tells them apart. With "!sent" each whole answer would be followed by an error.
      const sent = await withFile(files, id, file => sendFile(response, file));
      if (sent === null) throw new RequestError(404);
    },
    async 'DELETE files/id'(_, response, id) {
      await files.remove(id);
      replyEmpty(response);
    },
    /** As itself, for the page that shows it. */
    async 'GET kept/id'(request, response, id) {
      // The name comes from the list and not from the address, because it decides the type under
      // which the file is shown. A stored file that is not listed gets a 404.
      const name = (await keptFiles.all()).find(file => file.id === id)?.name;
      if (name === undefined) throw new RequestError(404);
      const sent = await withFile(files, id, file => showFile(request, response, file, name));
      if (sent === null) throw new RequestError(404);
    },
    async 'PUT kept/id'(request, response, id) {
      const file = await bodyOf(request, MAX_KEPT_FILE_BYTES, isKeptFile);
      // The body names the file again; without this check a request for one id could change the
      // entry of another.
      if (file.id !== id) throw new RequestError(400);
      await keptFiles.keep(file);
      replyEmpty(response);
    },
    async 'DELETE kept'(request, response) {
      await outside.remove(await bodyOf(request, MAX_REMOVED_BYTES, areIds));
      replyEmpty(response);
    },
    async 'PUT tasks/id'(request, response, id) {
      const task = await bodyOf(request, MAX_TASK_BYTES, isTask);
      if (task.id !== id) throw new RequestError(400);
      await tasks.begun(task);
      replyEmpty(response);
    },
    async 'DELETE tasks/id'(_, response, id) {
      await tasks.over(id);
      replyEmpty(response);
    },
    // An editor takes its time to start, so the page is told how it went as it is told of changes.
    async 'POST outside/id'(request, response, id) {
      // The act becomes a method name on the next line, so the guard's list of acts is what keeps
      // the other methods out of reach.
      const { act } = await bodyOf(request, MAX_OUTSIDE_BYTES, isOutsideCall);
      void outside[act](id);
      replyEmpty(response);
    },
    async 'POST copies'(request, response) {
      // These are the ids that the page asks for; within this handler they hide the file store of
      // the same name.
      const { files } = await bodyOf(request, MAX_COPIES_BYTES, isCopiesCall);
      replyJson(response, await copyTickets.issue(files));
    },
    'POST mailboxes': actOn(mailboxes),
    'POST drives': actOn(drives),
  };
  return routes;
}

/** These take as long as the person does: how they end, the page hears as it hears every change. */
function actOn(connections: FollowedConnections): Route {
  return async (request, response) => {
    const { provider, act } = await bodyOf(request, MAX_CONNECTION_CALL_BYTES, isConnectionCall);
    // Taken off their object and called bare, so these three must work without "this".
    const { connect, cancelConnect, disconnect } = connections.of(provider);
    // The last branch takes every other act, so a new one added to CONNECTION_ACTS would
    // disconnect until it has a branch of its own.
    if (act === 'connect') void connect();
    else if (act === 'cancel') void cancelConnect();
    else void disconnect(act === 'revoke');
    replyEmpty(response);
  };
}

/**
 * The limits and guards from here on stand below the functions that use them, which works because
 * they are read only when a request comes, long after the module has loaded.
 */
const MAX_FIND_BYTES = 1_000;
const MAX_KEPT_FILE_BYTES = 2_000;
/** Of as many names as it may have, each letter of which may take three bytes. */
const MAX_TASK_BYTES = 400_000;
/** Of a hundred thousand files. */
const MAX_REMOVED_BYTES = 4_000_000;
const MAX_OUTSIDE_BYTES = 100;
const MAX_COPIES_BYTES = 25_000;
const MAX_CONNECTION_CALL_BYTES = 200;
/**
 * The text may be empty: clearing a note is a write, and only a DELETE removes it.
 */
const isWrittenNote = record(
  { text: text(MAX_NOTE_LENGTH, { least: 0 }) },
  { changedAt: isInstant },
);
const isFind = record({ words: isWanted });
const areIds = listOf(isUuid);
const isOutsideCall = record({ act: oneOf(OUTSIDE_ACTS) });
const isCopiesCall = record({ files: areCopiedFiles });
const isConnectionCall = record({ provider: isConnectionProvider, act: oneOf(CONNECTION_ACTS) });

async function bodyOf<T>(
  request: IncomingMessage,
  mostBytes: number,
  isWhole: Guard<T>,
): Promise<T> {
  // The size is bounded while reading and the shape is checked after, so handlers get a typed
  // value or do not go on at all.
  const body = await readJson(request, mostBytes);
  if (!isWhole(body)) throw new RequestError(400);
  return body;
}

function refuse(response: ServerResponse, error: unknown) {
  // A RequestError is an intended answer and stays out of the log.
  if (!(error instanceof RequestError)) {
    console.error(`web: a request failed: ${codeOf(error, errorName(error))}`);
  }
  // A half-sent answer must end as a broken one, never as a complete one.
  if (response.headersSent) response.destroy();
  else replyEmpty(response, statusOf(error));
}

function statusOf(error: unknown): number {
  if (error instanceof RequestError) return error.status;
  // A full disk has a status of its own, so the page can tell it from other failures, which become
  // a 500.
  return isDiskFull(error) ? NO_ROOM : 500;
}
