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
export function blockReader(source: Source, start = 0, end = source.size) {
  const nextBlock = blocksAhead(source, start, end);
  let left = Math.max(0, end - start);
  /** What was read and not taken yet. */
  let rest = NOTHING;
  let seam = NOTHING;

  function cut(length: number): Buffer {
    const piece = rest.subarray(0, length);
    rest = rest.subarray(piece.length);
    return piece;
  }

  /** It begins in one block and ends in the next. */
  async function joined(length: number): Promise<Buffer> {
    if (seam.length < length) seam = Buffer.allocUnsafe(length);
    let filled = 0;
    while (filled < length) {
      if (rest.length === 0) rest = await nextBlock();
      if (rest.length === 0) break;
      filled += cut(length - filled).copy(seam, filled);
    }
    return seam.subarray(0, filled);
  }

  return Object.freeze({
    /**
     * The next bytes, fewer than asked only where the file ends. They stand in the reader's own
     * memory, which the next call uses again.
     */
    async take(length: number) {
      const wanted = Math.min(length, left);
      left -= wanted;
      if (rest.length === 0) rest = await nextBlock();
      return rest.length < wanted ? joined(wanted) : cut(wanted);
    },
  });
}

/** Gives one block after the other, and reads the next one while the last one given is used. */
function blocksAhead(source: Source, start: number, end: number): () => Promise<Buffer> {
  let position = start;
  let [block, other] = [NOTHING, NOTHING];
  let ahead: Promise<Buffer> | null = null;

  async function read(): Promise<Buffer> {
    const left = end - position;
    if (left <= 0) return NOTHING;
    if (block.length === 0) block = Buffer.allocUnsafe(Math.min(left, BLOCK_BYTES));
    const into = block.subarray(0, left);
    [block, other] = [other, block];
    const length = await source.read(into, position);
    position += length;
    return into.subarray(0, length);
  }

  return async () => {
    const given = await (ahead ?? read());
    ahead = read();
    // Whoever asks for it hears of a failure.
    ahead.catch(() => {});
    return given;
  };
}

const NOTHING: Buffer = Buffer.alloc(0);

/** All of a source; each piece stands in memory that the next one uses again. */
export async function* piecesOf(source: Source, length: number): AsyncGenerator<Buffer> {
  const blocks = blockReader(source);
  for (let piece = await blocks.take(length); piece.length > 0; piece = await blocks.take(length)) {
    yield piece;
  }
}
