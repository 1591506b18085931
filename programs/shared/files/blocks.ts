import type { FileHandle } from 'node:fs/promises';

/** Small pieces are read and written together: each call to the disk costs more than its bytes. */
export const BLOCK_BYTES = 1024 * 1024;

export interface BlockWriter {
  /** The bytes must stay as they are until they are written. */
  add(bytes: Uint8Array): Promise<void>;
  flush(): Promise<void>;
}

export function blockWriter(file: FileHandle): BlockWriter {
  let held: Uint8Array[] = [];
  let length = 0;
  const flush = async () => {
    const block = Buffer.concat(held);
    held = [];
    length = 0;
    await file.appendFile(block);
  };
  return Object.freeze({
    async add(bytes: Uint8Array) {
      held.push(bytes);
      length += bytes.length;
      if (length >= BLOCK_BYTES) await flush();
    },
    flush,
  });
}

/** Reads on from the start; a small file takes a small block. */
export interface BlockReader {
  /** The next bytes, fewer than asked only where the file ends. */
  take(length: number): Promise<Buffer>;
}

export function blockReader(file: FileHandle, start: number, end: number): BlockReader {
  let position = start;
  let held = Buffer.alloc(0);
  return Object.freeze({
    async take(length: number) {
      while (held.length < length && position < end) {
        const wanted = Math.max(BLOCK_BYTES, length - held.length);
        const block = Buffer.allocUnsafe(Math.min(wanted, end - position));
        const { bytesRead } = await file.read(block, 0, block.length, position);
        if (bytesRead === 0) break;
        position += bytesRead;
        held = Buffer.concat([held, block.subarray(0, bytesRead)]);
      }
      const taken = held.subarray(0, length);
      held = held.subarray(length);
      return taken;
    },
  });
}
