import type { ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { StoredFile } from '../../shared/files/file-store.ts';
import { PRIVATE } from '../../shared/replies.ts';

/** Ends once all of the file went out; one that breaks off is never told as whole. */
export async function sendFile(response: ServerResponse, file: StoredFile): Promise<void> {
  response.writeHead(200, { ...FILE, 'content-length': file.length });
  await pipeline(Readable.from(file.read()), response);
}

/** A file's content never runs as a page of the workspace's own origin. */
const FILE = Object.freeze({
  'content-type': 'application/octet-stream',
  'content-disposition': 'attachment',
  ...PRIVATE,
});
