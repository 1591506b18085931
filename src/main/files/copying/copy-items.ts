import type { FileHandle } from 'node:fs/promises';
import {
  type CopyItem,
  type CopyProgress,
  copyTicketReading,
} from '../../../shared/contracts/copy-to-this-computer.ts';
import { safely } from '../../../shared/guarded.ts';
import type { InternetMark } from '../../utils/internet-mark.ts';
import { createFailureCode, errnoOf } from '../placing/disk-failures.ts';
import {
  createTemporaryFile,
  removeTemporaryFile,
  type TemporaryFile,
} from '../placing/temporary-files.ts';
import type { TempsJournal } from '../placing/temps-journal.ts';
import type { CopyDisk } from './copy-disk.ts';
import { CopyEnded, diskStep } from './copy-ended.ts';
import { copyFolders } from './copy-folders.ts';
import { safeCopyName } from './copy-names.ts';
import { type PlacingPorts, placeCopy } from './place-copy.ts';
import { receiveBody } from './receive-body.ts';
import { type TicketFetchPorts, ticketFetches } from './ticket-fetches.ts';

export interface CopyItemsPorts extends PlacingPorts, TicketFetchPorts {
  readonly disk: CopyDisk;
  readonly journal: TempsJournal;
  readonly markFromInternet: InternetMark;
}

interface CopyOrder {
  readonly items: readonly CopyItem[];
  /** The chosen folder, without links on the way. */
  readonly root: string;
  /** As the person wrote it in the dialog; null: each item has its own. */
  readonly name: string | null;
  readonly stopped: AbortSignal;
  /** Throws when the copy was stopped, or the workspace locked since it began. */
  readonly goOn: () => void;
  readonly tell: (progress: CopyProgress) => void;
}

/** How far a copy has come; whoever began it reads this also when it breaks off. */
export interface CopyCounts {
  saved: number;
  skipped: number;
  blocked: number;
  refused: number;
  done: number;
  /** The file placed last. */
  last: string | null;
}

const COPY_PROGRESS_INTERVAL_MS = 250;

/** Copies one item after the other. Each is there whole under its name, or not at all. */
export async function copyItems(
  ports: CopyItemsPorts,
  order: CopyOrder,
  counts: CopyCounts,
): Promise<void> {
  const { disk, clock } = ports;
  const { items, goOn } = order;
  const folders = copyFolders(ports, order.root);
  const fetchTicket = ticketFetches(ports, order.stopped);
  const bytesTotal = items.reduce((sum, { size }) => sum + size, 0);
  let finished = 0;
  let toldAt = Number.NEGATIVE_INFINITY;

  function tell(current: number, { now = false } = {}) {
    if (!now && clock.elapsed() - toldAt < COPY_PROGRESS_INTERVAL_MS) return;
    toldAt = clock.elapsed();
    const bytesDone = Math.min(bytesTotal, finished + current);
    order.tell({ done: counts.done, total: items.length, bytesDone, bytesTotal });
  }

  async function copyItem(item: CopyItem): Promise<void> {
    const folder = await folders.prepare(item.folderPath);
    const words = 'the temporary file could not be made';
    const temporary = await diskStep(words, createFailureCode, () =>
      createTemporaryFile(folder, ports),
    );
    try {
      if (!(await receive(item, temporary.file))) return;
      await ports.markFromInternet(temporary.path);
      goOn();
      if (!(await isUntouched(disk, temporary.path, item.size))) {
        counts.refused += 1;
        return;
      }
      await folders.checkInside(folder);
      const name = order.name ?? safeCopyName(item.name);
      counts.last = await placeCopy(ports, temporary.path, folder, name);
      counts.saved += 1;
    } finally {
      await removeTemporary(ports, temporary);
    }
  }

  /** Whether the whole file lies on the disk now; if not, the workspace does not give it. */
  async function receive(item: CopyItem, file: FileHandle): Promise<boolean> {
    const fetched = await fetchTicket(item.ticket);
    const { status } = fetched.answer;
    const isServed = copyTicketReading(status, true) === 'place';
    if (!isServed) fetched.answer.cancel();
    const received = isServed ? await receiveBody(fetched, file, item.size, tell) : 'short';
    goOn();
    switch (copyTicketReading(status, received === 'whole')) {
      case 'place':
        return true;
      case 'skip':
        counts.skipped += 1;
        return false;
      case 'skip_blocked':
        counts.blocked += 1;
        return false;
      case 'ticket_refused':
        throw new CopyEnded('ticket_refused', 'the batch is over');
      case 'write_failed': {
        const isLong = received === 'too-long';
        const long = 'more bytes arrived than announced';
        throw new CopyEnded('interrupted', isLong ? long : 'the file did not arrive whole');
      }
    }
  }

  try {
    for (const item of items) {
      goOn();
      await copyItem(item);
      counts.done += 1;
      finished += item.size;
      tell(0);
    }
  } finally {
    tell(0, { now: true });
  }
}

/** Deletes a temporary file, or leaves it in the journal so that the next start deletes it. */
async function removeTemporary(
  { disk: { rm, flushFolder }, platform, clock, journal, log }: CopyItemsPorts,
  { path, file }: TemporaryFile,
): Promise<void> {
  await file.close().catch(() => {});
  try {
    await removeTemporaryFile(path, { platform, clock, rm, flushFolder });
    journal.remove(path);
  } catch (error) {
    const code = errnoOf(error);
    safely(
      () => log(`local-files copy: the temporary file stays for the next start (${code})`),
      undefined,
    );
  }
}

/** Between its last byte and its name, another program could have put something else there. */
async function isUntouched(disk: CopyDisk, path: string, size: number): Promise<boolean> {
  const found = await disk.lstat(path).catch(() => null);
  return found?.isFile() === true && found.size === size;
}
