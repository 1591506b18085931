import type { FileHandle } from 'node:fs/promises';

/** Small pieces are read and written together: each call to the disk costs more than its bytes. */
export const BLOCK_BYTES = 1024 * 1024;

export interface BlockWriter {
  /** Copies the bytes; the caller may use its memory again. */
  add(...pieces: readonly Uint8Array[]): Promise<void>;
  flush(): Promise<void>;
}

export function blockWriter(file: FileHandle): BlockWriter {
  // New memory for each block would cost more than all the sealing. There are two, so that one is
  // filled while the other is written.
  let [block, other] = [Buffer.allocUnsafe(BLOCK_BYTES), Buffer.allocUnsafe(BLOCK_BYTES)];
  let length = 0;
  let written = Promise.resolve();
  const write = async () => {
    await written;
    written = writeAll(file, block.subarray(0, length));
    // Whoever waits for it next hears of a failure.
    written.catch(() => {});
    [block, other] = [other, block];
    length = 0;
  };
  return Object.freeze({
    async add(...pieces: readonly Uint8Array[]) {
      for (const piece of pieces) {
        for (let at = 0; at < piece.length; ) {
          const part = piece.subarray(at, at + BLOCK_BYTES - length);
          block.set(part, length);
          length += part.length;
          at += part.length;
          if (length === BLOCK_BYTES) await write();
        }
      }
    },
    async flush() {
      await write();
      await written;
    },
  });
}

async function writeAll(file: FileHandle, bytes: Buffer): Promise<void> {
  for (let at = 0; at < bytes.length; ) {
    const { bytesWritten } = await file.write(bytes, at);
    if (bytesWritten === 0) throw Object.assign(new Error('Nothing was written.'), { code: 'EIO' });
    at += bytesWritten;
  }
}
