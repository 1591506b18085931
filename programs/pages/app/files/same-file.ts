import type { Passing } from '../upload.ts';
import type { KeptFile, KeptFiles } from './kept-files.ts';

/** Each takes a moment, however small it is. */
const PART_BYTES = 16_000_000;

/** Whether it is kept already. Cameras give pictures the same name and size, so all of both is read. */
export async function isSameFile(
  { readPart }: Pick<KeptFiles, 'readPart'>,
  { id }: KeptFile,
  content: Blob,
  { sent, signal }: Passing,
): Promise<boolean> {
  for (let from = 0; from < content.size; from += PART_BYTES) {
    sent?.(from);
    signal?.throwIfAborted();
    const [kept, given] = await Promise.all([
      readPart(id, from, PART_BYTES),
      content.slice(from, from + PART_BYTES).arrayBuffer(),
    ]);
    if (!areEqual(kept, new Uint8Array(given))) return false;
  }
  return true;
}

function areEqual(one: Uint8Array, other: Uint8Array): boolean {
  // Ten times as fast as by a function for each byte.
  for (let at = 0; at < one.length; at += 1) if (one[at] !== other[at]) return false;
  return one.length === other.length;
}
