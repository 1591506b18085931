import type { ServerResponse } from 'node:http';
import { finished } from 'node:stream/promises';
import { blocksInto } from '../../../src/shared/block-writer.ts';
import type { StoredFile } from '../../shared/files/file-store.ts';
import { PRIVATE } from '../../shared/replies.ts';

/** Ends once all of the file went out; one that breaks off is never told as whole. */
export async function sendFile(response: ServerResponse, file: StoredFile): Promise<void> {
  response.writeHead(200, { ...FILE, 'content-length': file.length });
  const blocks = blocksInto(block => written(response, block));
  for await (const piece of file.read()) await blocks.add(piece);
  await blocks.flush();
  await finished(response.end());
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
