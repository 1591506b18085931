import type { FileHandle } from 'node:fs/promises';
import { releaseBuffer } from '../../../shared/release-buffer.ts';

/**
 * Writes the whole slice at its place, straight from the buffer, whose memory goes once the disk has
 * done with it. A file that is closed meanwhile takes no more.
 */
export async function writeSlice(
  file: Pick<FileHandle, 'write'>,
  slice: ArrayBuffer,
  position: number,
): Promise<void> {
  const bytes = new Uint8Array(slice);
  try {
    for (let done = 0; done < bytes.length; ) {
      const left = bytes.length - done;
      const { bytesWritten } = await file.write(bytes, done, left, position + done);
      if (bytesWritten === 0) throw Object.assign(new Error('No progress.'), { code: 'EIO' });
      done += bytesWritten;
    }
  } finally {
    releaseBuffer(slice);
  }
}
