import type { Refusal } from '../coded-error.ts';
import {
  CONTROL_OR_DIRECTION,
  type Guard,
  hasExactly,
  isPlainRecord,
  listOf,
  nullable,
  type Read,
  readRecord,
  text,
  whole,
} from '../strict-read.ts';
import { LOCAL_ORIGIN } from './local-constants.ts';
import type { SaveToComputerFailure } from './save-to-computer.ts';

/**
 * A page copies many files of the workspace to this computer at once. It hands over no bytes: the
 * backend gives it a ticket for each file, and the main side fetches the file with it.
 */
export const COPY_TO_THIS_COMPUTER_LIMITS = Object.freeze({
  itemsMax: 500,
  ticketChars: 43,
  nameMaxChars: 255,
  folderPathMaxChars: 1024,
  folderDepthMax: 32,
  itemSizeMax: 16 * 1024 ** 3,
  locationMaxChars: 4096,
  /** The person may take this long in the dialog. */
  ticketsFirstFetchMs: 10 * 60_000,
  /** From the first fetch on: with none under way, and none just ended. */
  ticketIdleMs: 60_000,
  ticketsTotalMs: 4 * 60 * 60_000,
  /** Below what the backend allows, so that a copy alone never meets that limit. */
  ticketFetchesPerSecondMax: 15,
});

export const COPY_TICKET_PATH = '/api/local-files/copy-to-computer/';
export const COPY_TICKET_URL_PREFIX = `${LOCAL_ORIGIN}${COPY_TICKET_PATH}`;

export const COPY_TICKET_STATUS = Object.freeze({
  served: 200,
  blocked: 403,
  fileGone: 404,
  ticketsEnded: 410,
  /** With the wait in `Retry-After`. */
  limit: 429,
});

type CopyTicketReading = 'place' | 'skip' | 'skip_blocked' | 'ticket_refused' | 'write_failed';

/** `bodyComplete`: all of it came, and exactly as long as announced. */
export function copyTicketReading(status: number, bodyComplete: boolean): CopyTicketReading {
  switch (status) {
    case COPY_TICKET_STATUS.served:
      return bodyComplete ? 'place' : 'write_failed';
    case COPY_TICKET_STATUS.fileGone:
      return 'skip';
    case COPY_TICKET_STATUS.blocked:
      return 'skip_blocked';
    case COPY_TICKET_STATUS.ticketsEnded:
      return 'ticket_refused';
    default:
      return 'write_failed';
  }
}

export type CopyToThisComputerFailure =
  | SaveToComputerFailure
  | 'cancelled_partway'
  | 'locked'
  | 'ticket_refused'
  | 'invalid_input'
  | 'interrupted';

export type CopyToThisComputerResult =
  | {
      readonly ok: true;
      readonly saved: number;
      /** Gone from the workspace meanwhile. */
      readonly skipped: number;
      /** The workspace does not give them out. */
      readonly blocked: number;
      /** Changed on the disk before they had their names; absent when there are none. */
      readonly refused?: number;
      /** The one file, or the folder that the person chose. */
      readonly location: string;
    }
  | (Refusal<CopyToThisComputerFailure> & {
      /** Absent when it ended before the first file. */
      readonly saved?: number;
      readonly done?: number;
    });

const COPY_OPENABLE_EXTENSIONS = ['.pdf', '.docx', '.xlsx', '.pptx', '.png', '.jpg', '.jpeg'];

/** Whether the person may open a copied file from the workspace. */
export function isOpenableCopy(path: string): boolean {
  return COPY_OPENABLE_EXTENSIONS.some(ending => path.toLowerCase().endsWith(ending));
}

export interface CopyProgress {
  readonly done: number;
  readonly total: number;
  readonly bytesDone: number;
  readonly bytesTotal: number;
}

const { itemsMax, ticketChars, nameMaxChars, folderPathMaxChars, folderDepthMax, itemSizeMax } =
  COPY_TO_THIS_COMPUTER_LIMITS;

const UNSAFE_IN_NAME = new RegExp(`[/\\\\]|${CONTROL_OR_DIRECTION.source}`, 'u');

/** A name that leads nowhere else and reads as it is. */
const isCopyNamePart: Guard<string> = (value): value is string =>
  isName(value) && value === value.trim() && !UNSAFE_IN_NAME.test(value) && !/^\.\.?$/.test(value);
const isName = text(nameMaxChars);

/** The nearest name that may be asked for: the workspace takes any. */
export function asCopyNamePart(name: string): string {
  const part = name.replace(new RegExp(UNSAFE_IN_NAME, 'gu'), '_').trim();
  return isCopyNamePart(part) ? part : '_';
}

export const isCopyTicket = text(ticketChars, { least: ticketChars, pattern: /^[\w-]+$/ });

/** Where a file goes inside the chosen folder: names joined by "/". */
const isCopyFolderPath: Guard<string> = (value): value is string => {
  if (!isPath(value)) return false;
  const parts = value.split('/');
  return parts.length <= folderDepthMax && parts.every(isCopyNamePart);
};
const isPath = text(folderPathMaxChars);

const ITEM = {
  ticket: isCopyTicket,
  name: isCopyNamePart,
  /** Exactly so many bytes are to come. */
  size: whole(0, itemSizeMax),
  folderPath: nullable(isCopyFolderPath),
};
export type CopyItem = Read<typeof ITEM>;

export interface CopyToThisComputerInput {
  readonly items: readonly CopyItem[];
  /** The title of the folder dialog. */
  readonly suggestedName: string;
}

/** All of the request, or null. */
export function readCopyToThisComputerInput(raw: unknown): CopyToThisComputerInput | null {
  if (!isPlainRecord(raw) || !hasExactly(raw, ['items', 'suggestedName'])) return null;
  const { items: given, suggestedName } = raw;
  if (!isCopyNamePart(suggestedName) || !isItemList(given) || given.length === 0) return null;
  const items: CopyItem[] = [];
  const tickets = new Set<string>();
  for (const value of given) {
    const item = readRecord(value, ITEM);
    if (item === null || tickets.has(item.ticket)) return null;
    tickets.add(item.ticket);
    items.push(item);
  }
  return Object.freeze({ items: Object.freeze(items), suggestedName });
}
const isItemList = listOf(isPlainRecord, itemsMax);
