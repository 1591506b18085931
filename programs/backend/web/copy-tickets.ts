import type { ServerResponse } from 'node:http';
import {
  COPY_TICKET_STATUS,
  COPY_TO_THIS_COMPUTER_LIMITS,
} from '../../../src/shared/contracts/copy-to-this-computer.ts';
import { randomText } from '../../../src/shared/secret-bytes.ts';
import type { Clock } from '../../../src/shared/timers.ts';
import type { CopyTicket } from '../../shared/copy-tickets.ts';
import { type FileStore, type StoredFile, withFile } from '../../shared/files/file-store.ts';
import { SealedFileError } from '../../shared/files/sealed-file.ts';
import { PRIVATE, RequestError } from '../../shared/replies.ts';
import { sendFile } from './send-file.ts';

export type CopyTickets = ReturnType<typeof copyTickets>;

/** The tickets of one copy end together. */
interface Batch {
  readonly issuedAt: number;
  firstFetchAt: number | null;
  underWay: number;
  lastEndAt: number;
}

interface Issued {
  readonly batch: Batch;
  readonly id: string;
  readonly size: number;
}

const FETCHES_PER_SECOND = 20;
const { ticketsFirstFetchMs, ticketIdleMs, ticketsTotalMs } = COPY_TO_THIS_COMPUTER_LIMITS;

/** Words by which the main side fetches files that a page wants copied to this computer. */
export function copyTickets(files: FileStore, clock: Clock) {
  const tickets = new Map<string, Issued>();
  /** When the last ones began, the oldest first. */
  let fetches: readonly number[] = [];
  /** Files that broke off while they were sent: they are read through before they are sent again. */
  const suspects = new Set<string>();

  function isOver({ issuedAt, firstFetchAt, underWay, lastEndAt }: Batch): boolean {
    const now = clock.elapsed();
    if (firstFetchAt === null) return now - issuedAt >= ticketsFirstFetchMs;
    const isIdle = underWay === 0 && now - lastEndAt >= ticketIdleMs;
    return isIdle || now - firstFetchAt >= ticketsTotalMs;
  }

  function isTooOften(): boolean {
    const now = clock.elapsed();
    fetches = fetches.filter(begun => now - begun < 1000);
    if (fetches.length >= FETCHES_PER_SECOND) return true;
    fetches = [...fetches, now];
    return false;
  }

  async function send({ id, size }: Issued, response: ServerResponse): Promise<void> {
    const isSent = await withFile(files, id, async file => {
      // Another by now than the one that the ticket stands for.
      if (file.length !== size) return false;
      if (suspects.has(id)) await readThrough(file);
      suspects.delete(id);
      await sendFile(response, file);
      return true;
    });
    if (!isSent) throw new RequestError(COPY_TICKET_STATUS.fileGone);
  }

  return Object.freeze({
    /** One for each file, in their order, all of one batch. */
    async issue(ids: readonly string[]) {
      for (const [ticket, { batch }] of tickets) if (isOver(batch)) tickets.delete(ticket);
      const now = clock.elapsed();
      const batch: Batch = { issuedAt: now, firstFetchAt: null, underWay: 0, lastEndAt: now };
      const issued: CopyTicket[] = [];
      for (const id of ids) {
        const size = await lengthOf(files, id);
        const ticket = randomText();
        tickets.set(ticket, { batch, id, size });
        issued.push({ ticket, size });
      }
      return issued;
    },

    /** Answers a fetch; a ticket is used up only once its whole file went out. */
    async serve(ticket: string, response: ServerResponse) {
      if (isTooOften()) {
        response.writeHead(COPY_TICKET_STATUS.limit, { ...PRIVATE, 'retry-after': '1' }).end();
        return;
      }
      const issued = tickets.get(ticket);
      if (!issued || isOver(issued.batch)) throw new RequestError(COPY_TICKET_STATUS.ticketsEnded);
      const { batch } = issued;
      batch.firstFetchAt ??= clock.elapsed();
      batch.underWay += 1;
      try {
        await send(issued, response);
        tickets.delete(ticket);
      } catch (error) {
        if (!(error instanceof SealedFileError)) throw error;
        suspects.add(issued.id);
        // What the workspace cannot vouch for it does not give out.
        throw response.headersSent ? error : new RequestError(COPY_TICKET_STATUS.blocked);
      } finally {
        batch.underWay -= 1;
        batch.lastEndAt = clock.elapsed();
      }
    },
    /** The workspace locks. */
    drop: () => tickets.clear(),
  });
}

/** A file that is gone or damaged has a ticket too: its fetch tells what became of it. */
async function lengthOf(files: FileStore, id: string): Promise<number> {
  try {
    return (await withFile(files, id, async ({ length }) => length)) ?? 0;
  } catch (error) {
    if (error instanceof SealedFileError) return 0;
    throw error;
  }
}

async function readThrough(file: StoredFile): Promise<void> {
  for await (const _ of file.read());
}
