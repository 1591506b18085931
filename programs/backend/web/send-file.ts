import type { ServerResponse } from 'node:http';
import { finished } from 'node:stream/promises';
import { blocksInto } from '../../../src/shared/block-writer.ts';
import type { StoredFile } from '../../shared/files/file-store.ts';
import { PRIVATE } from '../../shared/replies.ts';

/** Ends once all of the file went out; one that breaks off is never told as whole. */
export async function sendFile(response: ServerResponse, file: StoredFile): Promise<void> {
  response.writeHead(200, { ...FILE, 'content-length': file.length });
  const ended = finished(response);
  // Nobody waits for it where the file itself cannot be read.
  ended.catch(() => {});
  // Of what is written once the receiver has gone, nobody tells how it went.
  const blocks = blocksInto(block => Promise.race([written(response, block), ended]));
  for await (const piece of file.read()) await blocks.add(piece);
  await blocks.flush();
  response.end();
  await ended;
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
