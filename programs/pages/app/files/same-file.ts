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
  for (let from = 0; from < content.size; sent?.(from)) {
    signal?.throwIfAborted();
    const kept = await readPart(id, from, PART_BYTES);
    const given = new Uint8Array(await content.slice(from, from + kept.length).arrayBuffer());
    if (kept.length === 0 || !areEqual(kept, given)) return false;
    from += kept.length;
  }
  return true;
}

function areEqual(one: Uint8Array, other: Uint8Array): boolean {
  // Ten times as fast as by a function for each byte.
  for (let at = 0; at < one.length; at += 1) if (one[at] !== other[at]) return false;
  return one.length === other.length;
}
