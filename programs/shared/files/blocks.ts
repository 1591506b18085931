import type { FileHandle } from 'node:fs/promises';
import { BLOCK_BYTES } from '../../../src/shared/block-writer.ts';

/** Bytes that can be read at any place. */
export interface Source {
  readonly size: number;
  /** Fills the buffer from that place on; answers how much it found. */
  read(into: Buffer, at: number): number | Promise<number>;
}

export async function sourceOf(file: FileHandle): Promise<Source> {
  const { size } = await file.stat();
  return Object.freeze({
    size,
    read: async (into: Buffer, at: number) => (await file.read(into, 0, into.length, at)).bytesRead,
  });
}

/** Reads on from the start; a small file takes a small block. */
export interface BlockReader {
  /**
   * The next bytes, fewer than asked only where the file ends. They stand in the reader's own
   * memory, which the next call uses again.
   */
  take(length: number): Promise<Buffer>;
}

export function blockReader(source: Source, start = 0, end = source.size): BlockReader {
  let position = start;
  let block = Buffer.alloc(0);
  /** Where in the block stands what was read and not taken yet. */
  let [from, to] = [0, 0];
  return Object.freeze({
    async take(length: number) {
      while (to - from < length && position < end) {
        const held = block.subarray(from, to);
        const room = Math.min(length + BLOCK_BYTES, held.length + end - position);
        if (block.length < room) block = Buffer.allocUnsafe(room);
        block.set(held);
        [from, to] = [0, held.length];
        const read = await source.read(block.subarray(to, room), position);
        if (read === 0) break;
        position += read;
        to += read;
      }
      const taken = block.subarray(from, Math.min(from + length, to));
      from += taken.length;
      return taken;
    },
  });
}

/** All of a source; each piece stands in memory that the next one uses again. */
export async function* piecesOf(source: Source, length: number): AsyncGenerator<Buffer> {
  const blocks = blockReader(source);
  for (let piece = await blocks.take(length); piece.length > 0; piece = await blocks.take(length)) {
    yield piece;
  }
}
