import { randomBytes } from 'node:crypto';
import { lstatSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { safely } from '../../../shared/guarded.ts';
import { sameSecret } from '../../../shared/secret-bytes.ts';
import { sha256Hex } from '../../../shared/sha256.ts';
import { hexOf, oneOf, readRecord, whole } from '../../../shared/strict-read.ts';

export const REMOVAL_TICKET_FILE = 'remove-ticket.json';
const REMOVAL_TICKET_MS = 120_000;
const REMOVAL_TICKET_FORMAT = 'vimra-local-removal-ticket/1';
const REMOVAL_UNDER_WAY_FORMAT = 'vimra-local-removal-under-way/1';

/** Proves to the second stage that the first one started it; only its digest stands on the disk. */
export function writeRemovalTicket(profile: string, pid: number, now: number): string {
  const ticket = randomBytes(32).toString('hex');
  const path = join(profile, REMOVAL_TICKET_FILE);
  // A link of that name would lead the writing out of the profile; a mark is replaced in place.
  if (standsAt(path)?.isFile() === false) dropRemovalTicket(profile);
  writeFlushed(path, 'w', {
    format: REMOVAL_TICKET_FORMAT,
    sha256: sha256Hex(ticket),
    pid,
    expiresAt: now + REMOVAL_TICKET_MS,
  });
  return ticket;
}

type Handover = NonNullable<ReturnType<typeof readRemovalHandover>>;

export function removalHandover(ticket: string, pid: number): string {
  return JSON.stringify({ ticket, pid });
}

export function readRemovalHandover(text: string) {
  return readRecord(
    safely(() => JSON.parse(text), null),
    { ticket: hexOf(32), pid: whole(1) },
  );
}

/** A removal began here and did not finish. */
export function removalTicketLeft(profile: string): boolean {
  return safely(() => standsAt(join(profile, REMOVAL_TICKET_FILE)) !== undefined, false);
}

export function dropRemovalTicket(profile: string): void {
  rmSync(join(profile, REMOVAL_TICKET_FILE), { recursive: true, force: true });
}

/** Tells the next start that what it finds is half a workspace; a mark that stands is kept. */
export function markRemovalUnderWay(profile: string, now: number): void {
  safely(
    () =>
      writeFlushed(join(profile, REMOVAL_TICKET_FILE), 'wx', {
        format: REMOVAL_UNDER_WAY_FORMAT,
        since: now,
      }),
    undefined,
  );
}

/** Takes the ticket away before it is judged, so that nobody can use it a second time. */
export function consumeRemovalTicket(profile: string, handover: Handover, now: number): boolean {
  const path = join(profile, REMOVAL_TICKET_FILE);
  const read: unknown = safely(
    () => (standsAt(path)?.isFile() ? JSON.parse(readFileSync(path, 'utf8')) : null),
    null,
  );
  safely(() => dropRemovalTicket(profile), undefined);
  markRemovalUnderWay(profile, now);
  const ticket = readRecord(read, {
    format: oneOf([REMOVAL_TICKET_FORMAT]),
    sha256: hexOf(32),
    pid: whole(1),
    expiresAt: whole(0),
  });
  return (
    ticket !== null &&
    ticket.pid === handover.pid &&
    now <= ticket.expiresAt &&
    sameSecret(ticket.sha256, sha256Hex(handover.ticket))
  );
}

/** What bears the name itself, be it a link. */
function standsAt(path: string) {
  return lstatSync(path, { throwIfNoEntry: false });
}

function writeFlushed(path: string, flag: 'w' | 'wx', value: object) {
  // As a text it would not be flushed.
  const bytes = Buffer.from(JSON.stringify(value));
  writeFileSync(path, bytes, { flag, mode: 0o600, flush: true });
}
