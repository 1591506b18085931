/*
 * Serves copy tickets over a real HTTP server while a manual clock decides when they expire. Each
 * test keeps files in an encrypted store, issues tickets for their ids and fetches them by path,
 * reading the outcome from the status code. The route remembers the promise of its latest request,
 * because a ticket's state changes slightly after the client has its answer. Tests that fetch
 * again therefore await served() first.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { serve } from '../../../development/http.ts';
import { copyTickets } from '../../../programs/backend/web/copy-tickets.ts';
import { fileStore } from '../../../programs/shared/files/file-store.ts';
import { RequestError } from '../../../programs/shared/replies.ts';
import { manualClock } from '../../support/manual-clock.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

const SECOND = 1000;
const MINUTE = 60 * SECOND;

async function ticketRoute() {
  const clock = manualClock();
  const root = await temporaryFolder();
  const files = fileStore(root, randomBytes(32));
  const tickets = copyTickets(files, clock);
  let served = Promise.resolve();
  const { origin: address, close } = await serve((request, response) => {
    served = tickets.serve(request.url?.slice(1) ?? '', response).catch(error => {
      // Once the headers are out the status can't change any more, so breaking the connection is
      // the way left to tell the client of a failure.
      if (response.headersSent) response.destroy();
      else response.writeHead(error instanceof RequestError ? error.status : 500).end();
    });
  });
  onTestFinished(close);

  // Passing an id that is already in use replaces that file's content.
  async function keep(content: Buffer, id = randomUUID()) {
    await files.write(
      id,
      (async function* () {
        yield content;
      })(),
    );
    return id;
  }
  return {
    clock,
    files,
    keep,
    /** The last fetch has ended for its ticket too, which is a little after its answer. */
    served: () => served,
    fetch: (ticket = '', options: RequestInit = {}) => fetch(`${address}/${ticket}`, options),
    async issue(...ids: string[]) {
      return (await tickets.issue(ids)).map(({ ticket }) => ticket);
    },
    /** Turns one byte of what lies on the disk, so far from its end. */
    async damage(id: string, fromEnd: number) {
      const path = join(root, id.slice(0, 2), id);
      const sealed = await readFile(path);
      // Flipping the lowest bit changes the byte whatever its value was.
      sealed.writeUInt8(sealed.readUInt8(sealed.length - fromEnd) ^ 1, sealed.length - fromEnd);
      await writeFile(path, sealed);
    },
  };
}

test('a ticket serves until its whole file went out, and then never again', async () => {
  const { keep, issue, fetch, served } = await ticketRoute();
  // Large enough that the body is still on its way when the fetch, which resolves with the
  // headers, is aborted.
  const content = randomBytes(20_000_000);
  const [ticket] = await issue(await keep(content));
  const left = new AbortController();
  const { status } = await fetch(ticket, { signal: left.signal });
  expect(status).toBe(200);
  left.abort();
  // Waits until the server has dealt with the broken fetch. The ticket must have survived it, as
  // the file didn't go out whole.
  await served();
  const whole = await fetch(ticket);
  expect(Buffer.from(await whole.arrayBuffer()).equals(content)).toBe(true);
  await served();
  expect((await fetch(ticket)).status).toBe(410);
});

test('a file that is gone or was replaced is not served for the one that was asked for', async () => {
  const { keep, issue, fetch, files } = await ticketRoute();
  const [gone, replaced] = [await keep(Buffer.from('a')), await keep(Buffer.from('old'))];
  const tickets = await issue(gone, replaced);
  await files.remove(gone);
  await keep(Buffer.from('newer'), replaced);
  for (const ticket of tickets) expect((await fetch(ticket)).status).toBe(404);
});

test('a damaged file breaks off once and is refused from then on', async () => {
  const { keep, issue, fetch, damage } = await ticketRoute();
  const id = await keep(randomBytes(3_000_000));
  // The damage lies 100 bytes before the end of about 3 MB, so the answer starts with 200 and
  // fails only while the body is read.
  await damage(id, 100);
  const broken = await fetch(...(await issue(id)));
  expect(broken.status).toBe(200);
  await expect(broken.arrayBuffer()).rejects.toThrow();
  // This is a new ticket for the same id, so the refusal belongs to the file and not to the ticket
  // that met the damage.
  expect((await fetch(...(await issue(id)))).status).toBe(403);
});

test('more than 20 fetches a second wait for the next one', async () => {
  const { clock, issue, fetch, keep } = await ticketRoute();
  // The manual clock stands still between these fetches, so all 21 fall into the same second. The
  // refused ticket isn't used up: it works once the second has passed.
  const tickets = await issue(...Array(21).fill(await keep(Buffer.from('a'))));
  const answers = [];
  for (const ticket of tickets) answers.push(await fetch(ticket));
  expect(answers.map(({ status }) => status)).toEqual([...Array(20).fill(200), 429]);
  expect(answers.at(-1)?.headers.get('retry-after')).toBe('1');
  await clock.advance(SECOND);
  expect((await fetch(tickets.at(-1))).status).toBe(200);
});

test('tickets outlast the dialog, and end together a minute after their last fetch', async () => {
  const { clock, issue, fetch, served, keep } = await ticketRoute();
  const id = await keep(Buffer.from('a'));
  const statusAfter = async (ms: number, ticket: string | undefined) => {
    await clock.advance(ms);
    const { status } = await fetch(ticket);
    await served();
    return status;
  };
  const [never] = await issue(id);
  // Issued in a call of its own, so a fetch of one of these three doesn't prolong the ticket
  // above.
  const [first, second, third] = await issue(id, id, id);
  // The first fetch comes 1 ms before the ten minutes are over. At ten minutes the unfetched
  // ticket has ended, while the second still works MINUTE - 1 after the first. The third comes a
  // full MINUTE after the second and is too late.
  expect(await statusAfter(10 * MINUTE - 1, first)).toBe(200);
  expect(await statusAfter(1, never)).toBe(410);
  expect(await statusAfter(MINUTE - 2, second)).toBe(200);
  expect(await statusAfter(MINUTE, third)).toBe(410);
});

test('no copy keeps its tickets for longer than four hours', async () => {
  const { clock, issue, fetch } = await ticketRoute();
  // No file has this id, so each fetch answers 404 and leaves the ticket unspent. Fetching every
  // half minute keeps it from running out early, until the 480 rounds add up to four hours.
  const [ticket] = await issue(randomUUID());
  const statuses = new Set<number>();
  for (let minutes = 0; minutes < 4 * 60; minutes += 0.5) {
    statuses.add((await fetch(ticket)).status);
    await clock.advance(MINUTE / 2);
  }
  expect([...statuses]).toEqual([404]);
  expect((await fetch(ticket)).status).toBe(410);
});
