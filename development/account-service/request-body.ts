/*
 * Gathers a request's body within a size limit and reads it as a JSON object.
 */
import type { IncomingMessage } from 'node:http';
import { isRecord, parseJson } from '../../src/shared/strict-read.ts';
import { insist } from './refusal.ts';

const MOST_BODY_BYTES = 65_536;

export async function bodyOf(request: IncomingMessage): Promise<Uint8Array> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of request) {
    size += chunk.length;
    // Checked before the chunk is kept, so an endless body is cut off early.
    insist(size <= MOST_BODY_BYTES, 'body-too-large');
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

/** The JSON object that the request brings, or null when it brings nothing. */
export function jsonOf({ headers }: IncomingMessage, body: Uint8Array): object | null {
  if (body.length === 0) return null;
  // The whole header has to match; a charset after the type is refused too.
  insist(headers['content-type'] === 'application/json', 'unsupported-media-type');
  const value = parseJson(body);
  insist(isRecord(value), 'bad-request');
  return value;
}
