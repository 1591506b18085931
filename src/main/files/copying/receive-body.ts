import type { FileHandle } from 'node:fs/promises';
import { writeAll } from '../../../shared/block-writer.ts';
import { errnoOf, writeFailureCode } from '../placing/disk-failures.ts';
import { CopyEnded } from './copy-ended.ts';
import type { FetchedItem } from './ticket-fetches.ts';

/** So much may wait for the disk: a slow one then never keeps a whole file to its end. */
const MOST_UNFLUSHED_BYTES = 64 * 1024 * 1024;

type Received = 'whole' | 'short' | 'too-long';

/**
 * Writes the answer's body to the file, piece by piece. A failure to read leaves it short; one to
 * write ends the copy.
 */
export async function receiveBody(
  { answer, silence }: FetchedItem,
  file: FileHandle,
  size: number,
  onReceived: (bytes: number) => void,
): Promise<Received> {
  let received = 0;
  let flushedFrom = 0;
  let flushed = Promise.resolve();
  const flush = () => {
    flushedFrom = received;
    flushed = file.datasync();
    // Whoever waits for it next hears of a failure.
    flushed.catch(() => {});
  };

  silence.begin();
  try {
    for await (const bytes of answer.body) {
      silence.end();
      if (received + bytes.length > size) return 'too-long';
      await writing(async () => {
        await writeAll(file, bytes);
        received += bytes.length;
        if (received - flushedFrom < MOST_UNFLUSHED_BYTES) return;
        await flushed;
        flush();
      });
      onReceived(received);
      silence.begin();
    }
  } catch (error) {
    if (error instanceof CopyEnded) throw error;
    return 'short';
  } finally {
    silence.end();
    answer.cancel();
  }
  if (received < size) return 'short';
  await writing(async () => {
    await flushed;
    await file.sync();
    await file.close();
  });
  return 'whole';
}

async function writing(step: () => Promise<void>): Promise<void> {
  try {
    await step();
  } catch (error) {
    const code = errnoOf(error);
    if (code === 'EFBIG') {
      throw new CopyEnded('too_large', `the file is too large for this volume (${code})`);
    }
    const failure = writeFailureCode(error);
    const words = failure === 'disk_full' ? 'the disk is full' : 'a write failed';
    throw new CopyEnded(failure, `${words} (${code})`);
  }
}
