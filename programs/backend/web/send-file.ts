import type { IncomingMessage, ServerResponse } from 'node:http';
import { finished } from 'node:stream/promises';
import { blocksInto } from '../../../src/shared/block-writer.ts';
import type { StoredFile } from '../../shared/files/file-store.ts';
import { PRIVATE } from '../../shared/replies.ts';
import { type ShownFile, shownAs } from '../../shared/shown-files.ts';

/** Ends once all of the file went out; one that breaks off is never told as whole. */
export function sendFile(response: ServerResponse, file: StoredFile): Promise<void> {
  response.writeHead(200, { ...FILE, 'content-length': file.length });
  return sendPart(response, file, { start: 0, end: file.length });
}

/** For a page that shows it: also a part alone, as a film needs when the person goes about in it. */
export async function showFile(
  { headers: { range } }: IncomingMessage,
  response: ServerResponse,
  file: StoredFile,
  name: string,
): Promise<void> {
  const { length } = file;
  const part = range === undefined ? { start: 0, end: length } : partOf(range, length);
  const shown = { ...protection(shownAs(name)), 'accept-ranges': 'bytes' };
  if (part === null) {
    response.writeHead(416, { ...shown, 'content-range': `bytes */${length}` }).end();
    return;
  }
  const { start, end } = part;
  response.writeHead(range === undefined ? 200 : 206, {
    ...shown,
    'content-length': end - start,
    ...(range !== undefined && { 'content-range': `bytes ${start}-${end - 1}/${length}` }),
  });
  await sendPart(response, file, part);
}

interface Part {
  readonly start: number;
  /** The first byte that does not belong to it. */
  readonly end: number;
}

async function sendPart(response: ServerResponse, file: StoredFile, { start, end }: Part) {
  const ended = finished(response);
  // Nobody waits for it where the file itself cannot be read.
  ended.catch(() => {});
  // Of what is written once the receiver has gone, nobody tells how it went.
  const blocks = blocksInto(block => Promise.race([written(response, block), ended]));
  for await (const piece of file.read(start, end)) await blocks.add(piece);
  await blocks.flush();
  response.end();
  await ended;
}

/** Null for what lies outside the file. Of several parts the engine never asks for. */
function partOf(range: string, length: number): Part | null {
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(range) ?? [];
  if (from === '' && to === '') return null;
  const start = from === '' ? Math.max(0, length - Number(to)) : Number(from);
  const end = from === '' || to === '' ? length : Math.min(Number(to) + 1, length);
  return start < end ? { start, end } : null;
}

function written(response: ServerResponse, block: Buffer): Promise<void> {
  return new Promise((resolve, reject) => {
    response.write(block, error => (error ? reject(error) : resolve()));
  });
}

/** A file's content never runs as a page of the workspace's own origin. */
const FILE = Object.freeze({
  'content-type': 'application/octet-stream',
  'content-disposition': 'attachment',
  ...PRIVATE,
});

/** Nor does one that is shown: whatever it is taken for, it stands alone and runs nothing. */
function protection({ as, type }: ShownFile) {
  const alone = "default-src 'none'; style-src 'unsafe-inline'; frame-ancestors 'self'";
  return {
    ...PRIVATE,
    'content-type': type,
    // The engine shows no PDF in a box of sand.
    'content-security-policy': as === 'pdf' ? alone : `${alone}; sandbox`,
    'cross-origin-resource-policy': 'same-origin',
  };
}
