/*
 * Times how fast files leave the file store through the local front, and sets that against a plain
 * copy within the same temporary folder. Started without an argument it compares; it forks itself
 * with the store's folder, and that child fills the store, serves it on loopback and issues
 * tickets when asked. The child's first message is its port and each later one a list of tickets,
 * so the parent awaits them in that order.
 */
import { type ChildProcess, execFile, fork } from 'node:child_process';
import { randomBytes, randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { copyTickets } from '../../programs/backend/web/copy-tickets.ts';
import type { CopyTicket } from '../../programs/shared/copy-tickets.ts';
import { fileStore } from '../../programs/shared/files/file-store.ts';
import { serveLoopback } from '../../programs/shared/loopback-server.ts';
import { copyDisk } from '../../src/main/files/copying/copy-disk.ts';
import { copyItems } from '../../src/main/files/copying/copy-items.ts';
import { createFileSaveToComputerJournal } from '../../src/main/files/placing/temps-journal.ts';
import { createLocalFront } from '../../src/main/local/front/local-front.ts';
import { LOCAL_DEFAULT_ROUTES } from '../../src/main/local/front/prepare-local-shell.ts';
import { COPY_TICKET_PATH } from '../../src/shared/contracts/copy-to-this-computer.ts';
import { keyedQueue } from '../../src/shared/queues.ts';
import { entriesOf } from '../../src/shared/record-of.ts';
import { systemClock } from '../../src/shared/timers.ts';
import { inTurns, median, msOf } from '../measure.ts';

/** Copies a few large files out of the workspace, beside what `cp` with `sync` takes for the same. */
const FILES = 3;
const FILE_BYTES = 512 * 1024 * 1024;
const ROUNDS = 5;
/**
 * Both processes load this module, so the server and the front hold the same value without sending
 * it.
 */
const HOP = Buffer.alloc(32, 2);
const run = promisify(execFile);

const [, , storeRoot] = process.argv;
if (storeRoot === undefined) await compare();
else await serveStore(storeRoot);

/** In a process of its own, as the backend program is. */
async function serveStore(root: string) {
  const files = fileStore(root, Buffer.alloc(32, 3));
  const tickets = copyTickets(files, systemClock);
  const ids = Array.from({ length: FILES }, () => randomUUID());
  // The port is sent only after the last file is written, so whoever has the port finds the store
  // full.
  for (const id of ids) await files.write(id, content());
  const { port } = await serveLoopback({
    hop: HOP,
    answer: ({ url = '' }, response) =>
      void tickets.serve(url.slice(COPY_TICKET_PATH.length), response),
  });
  process.on('message', async () => process.send?.(await tickets.issue(ids)));
  process.on('disconnect', () => process.exit());
  process.send?.(port);
}

/**
 * One random piece of 1 MiB is given 512 times for a file of 512 MiB, so making the bytes costs
 * next to nothing.
 */
async function* content() {
  const piece = randomBytes(1024 * 1024);
  for (let at = 0; at < FILE_BYTES; at += piece.length) yield piece;
}

async function compare() {
  const [plain, store, target] = ['plain', 'store', 'target'].map(name => join(tmpdir(), name));
  if (!plain || !store || !target) return;
  await Promise.all([plain, store].map(made => mkdir(made)));
  const backend = fork(fileURLToPath(import.meta.url), [store]);
  const front = createLocalFront({ routes: LOCAL_DEFAULT_ROUTES });
  const [port] = await once(backend, 'message');
  front.setUpstream('backend', { port, hopSecret: HOP });
  front.setLocked(false);
  for (let at = 0; at < FILES; at += 1) await writeFile(join(plain, `${at}`), content());

  // The first `sync` writes out what earlier work left in memory, which would otherwise weigh on
  // this copy. Making and removing the folder stay outside the measured time; a folder left
  // standing would make the next `mkdir` fail.
  const timeOf = (copy: () => Promise<unknown>) => async () => {
    await mkdir(target);
    await run('sync');
    const ms = await msOf(copy);
    await rm(target, { recursive: true });
    return ms;
  };
  const times = await inTurns(ROUNDS, {
    'out of the workspace': timeOf(async () => copyOut(front, target, await ticketsOf(backend))),
    'cp and sync': timeOf(() => run('sh', ['-c', 'cp "$0"/* "$1" && sync "$1"/*', plain, target])),
  });
  for (const [name, taken] of entriesOf(times)) {
    // Bytes by a thousand by milliseconds are megabytes a second: 1,610,612,736 bytes in 2000 ms
    // give 805 MB/s.
    const speed = (FILES * FILE_BYTES) / 1e3 / median(taken);
    console.log(`copying large files, ${name}: ${speed.toFixed(0)} MB/s`);
  }
  // The store ends with it.
  process.exit();
}

async function ticketsOf(backend: ChildProcess): Promise<readonly CopyTicket[]> {
  // The listener is added in the same turn as the request, so the answer cannot arrive unheard.
  backend.send('issue');
  const [tickets] = await once(backend, 'message');
  return tickets;
}

async function copyOut(
  front: ReturnType<typeof createLocalFront>,
  root: string,
  tickets: readonly CopyTicket[],
) {
  const counts = { saved: 0, skipped: 0, blocked: 0, refused: 0, done: 0, last: null };
  await copyItems(
    {
      platform: process.platform,
      disk: copyDisk,
      async fetchTicket(url, signal) {
        const answer = await front.fetch({ target: new URL(url).pathname, headers: [], signal });
        return { ...answer, retryAfterMs: null };
      },
      names: keyedQueue(),
      journal: createFileSaveToComputerJournal('', console.error),
      // Answers at once and marks nothing, so the figure holds no time for marking.
      markFromInternet: async () => true,
      clock: systemClock,
      log: console.error,
    },
    {
      items: tickets.map((ticket, at) => ({ ...ticket, name: `${at}`, folderPath: null })),
      root,
      name: null,
      stopped: new AbortController().signal,
      goOn() {},
      tell() {},
    },
    counts,
  );
  // A copy that left files out would pass for a fast one, so it ends the run instead.
  if (counts.saved !== tickets.length) throw new Error('Not all files were copied.');
}
