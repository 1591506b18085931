import type { FileHandle } from 'node:fs/promises';

/** Small pieces are read and written together: a call to the system costs more than its bytes. */
export const BLOCK_BYTES = 1024 * 1024;

/** Writes to the file from where it stands. */
export function blockWriter(file: FileHandle) {
  return blocksInto(block => writeAll(file, block));
}

/** `write` is done with a block's memory when it ends. */
export function blocksInto(write: (block: Buffer) => Promise<void>) {
  // New memory for each block would cost more than all the sealing. There are two, so that one is
  // filled while the other is written.
  let [block, other] = [Buffer.allocUnsafe(BLOCK_BYTES), Buffer.allocUnsafe(BLOCK_BYTES)];
  let length = 0;
  let written = Promise.resolve();
  const writeBlock = async () => {
    await written;
    written = write(block.subarray(0, length));
    // Whoever waits for it next hears of a failure.
    written.catch(() => {});
    [block, other] = [other, block];
    length = 0;
  };
  return Object.freeze({
    /** Copies the bytes; the caller may use its memory again. */
    async add(...pieces: readonly Uint8Array[]) {
      for (const piece of pieces) {
        for (let at = 0; at < piece.length; ) {
          const part = piece.subarray(at, at + BLOCK_BYTES - length);
          block.set(part, length);
          length += part.length;
          at += part.length;
          if (length === BLOCK_BYTES) await writeBlock();
        }
      }
    },
    async flush() {
      await writeBlock();
      await written;
    },
  });
}

/** All of the bytes, at this position in the file or, without one, behind what was written last. */
export async function writeAll(
  file: Pick<FileHandle, 'write'>,
  bytes: Uint8Array,
  position: number | null = null,
): Promise<void> {
  for (let at = 0; at < bytes.length; ) {
    const to = position === null ? null : position + at;
    const { bytesWritten } = await file.write(bytes, at, bytes.length - at, to);
    if (bytesWritten === 0) throw Object.assign(new Error('Nothing was written.'), { code: 'EIO' });
    at += bytesWritten;
  }
}
