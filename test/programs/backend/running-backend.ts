/*
 * Runs the backend program within the test process, between an engine that keeps its data in
 * memory and a main side played by two listener lists. What the program posts goes to `toMain`,
 * except requests for statement keys, which are answered here; `tell` and `ask` send through
 * `toProgram` and pick out the answer by its id. `restart` replaces the program while the engine
 * and both folders stay, so a test sees what outlives a run.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { vi } from 'vitest';
import { backendProgram } from '../../../programs/backend/backend-program.ts';
import { serveLoopback } from '../../../programs/shared/loopback-server.ts';
import type { Note } from '../../../programs/shared/notes.ts';
import {
  type AccountAsk,
  type AccountOp,
  STATEMENT_KEYS_MESSAGE,
} from '../../../src/shared/contracts/account-messages.ts';
import { listenerList } from '../../../src/shared/listeners.ts';
import { type Fields, fieldsOf } from '../../../src/shared/strict-read.ts';
import { keysAnswer } from '../../support/transport-to.ts';

const HOP = new Uint8Array(32).fill(1);
const ENGINE_HOP = new Uint8Array(32).fill(2);
const KEY = new Uint8Array(32).fill(3);

/** An engine in memory, spoken to as the true one: over loopback, with its hop secret. */
async function memoryEngine(person: Fields | null) {
  const notes = new Map<string, Note>();
  // Tests set `failing` and `person` on this very object. `Object.assign` below adds the server's
  // members to it and makes no copy, so the closures here see the change.
  const engine = { person, failing: false };
  // The keys are the paths of the requests, without their leading slash.
  const calls: Record<string, (given: Fields) => Fields> = {
    readPerson: () => ({ person: engine.person }),
    writePerson({ person }) {
      engine.person = person as Fields | null;
      return {};
    },
    // A map keeps the order of insertion, so reversing it puts the note written last first.
    listNotes: () => ({ notes: [...notes.values()].reverse(), more: false }),
    findNotes: ({ words }) => ({
      notes: [...notes.values()].filter(({ text }) => text.includes(String(words))),
      more: false,
    }),
    writeNote({ note }) {
      const { id } = note as Note;
      // Setting a key that is there would leave it in its old place; deleting it first moves a
      // rewritten note to the end.
      notes.delete(id);
      notes.set(id, note as Note);
      return {};
    },
    removeNote({ id }) {
      notes.delete(id as string);
      return {};
    },
  };
  const server = await serveLoopback({
    hop: ENGINE_HOP,
    async answer(request, response) {
      let body = '';
      for await (const chunk of request) body += chunk;
      // A failing engine runs no call at all, so a refused write leaves nothing behind in `notes`.
      const answer = engine.failing
        ? { code: 'LOCAL_ENGINE_NO_SPACE' }
        : calls[request.url?.slice(1) ?? '']?.(JSON.parse(body));
      response.writeHead(engine.failing ? 500 : 200).end(JSON.stringify(answer));
    },
  });
  return Object.assign(engine, server);
}

/** The true backend program over a loopback engine; a restart keeps what the engine keeps. */
export async function runningBackend(person: Fields | null = null) {
  vi.spyOn(console, 'log').mockReturnValue();
  const engine = await memoryEngine(person);
  const root = await mkdtemp(join(tmpdir(), 'backend-'));
  const copies = await mkdtemp(join(tmpdir(), 'copies-'));
  let program = await start();
  let lastId = 0;

  // Makes new lists for each run, so listeners of a closed program hear nothing from the next.
  async function start() {
    const toProgram = listenerList<[unknown]>();
    const toMain = listenerList<[Fields]>();
    const running = await backendProgram.open(
      {
        hop: HOP,
        secrets: { fileStorage: KEY, sessionSigning: KEY },
        settings: { fileStorageRoot: root, workingCopyRoot: copies, language: 'en' },
        peers: { engine: { port: engine.port, hopSecret: ENGINE_HOP } },
      },
      {
        post(message) {
          const said = fieldsOf(message);
          if (said.type !== STATEMENT_KEYS_MESSAGE.ask) toMain.tell(said);
          else void keysAnswer(said).then(toProgram.tell);
        },
        onMessage: toProgram.add,
        onGone: () => () => {},
      },
    );
    return { ...running, toProgram, toMain };
  }

  return {
    engine,
    root,
    hop: Buffer.from(HOP).toString('base64url'),
    // A getter, because a restart puts another program, and perhaps another port, in place of the
    // first.
    get address() {
      return `127.0.0.1:${program.port}`;
    },
    /** Sends any message on the port and answers what comes back for its id. */
    tell(message: Fields): Promise<Fields> {
      return new Promise(resolve => {
        // Listening begins before the message is sent, so even an immediate answer is caught. If
        // none comes with this id, the promise stays pending.
        const forget = program.toMain.add(answer => {
          if (answer.id !== message.id) return;
          forget();
          resolve(answer);
        });
        program.toProgram.tell(message);
      });
    },
    async ask<Op extends AccountOp>(op: Op, members: AccountAsk[Op]): Promise<Fields> {
      // Counts on across restarts, so that no two requests of one backend share an id.
      lastId += 1;
      const request = { type: 'kelvora-local/account', id: lastId, op, ...members };
      const { type, id, ...answer } = await this.tell(request);
      return answer;
    },
    async restart() {
      await program.close();
      program = await start();
    },
    async close() {
      // The program goes before the engine it talks to, and the folders go last, when nothing
      // writes to them any more.
      await program.close();
      await engine.close();
      await rm(root, { recursive: true });
      await rm(copies, { recursive: true });
    },
  };
}
