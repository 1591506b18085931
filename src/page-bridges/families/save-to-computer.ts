/*
 * Saves a Blob or an ArrayBuffer from the page by sending it slice by slice, and answers with the
 * path or a coded refusal. Both kinds of content become slices of one shape whose offsets follow
 * on without gaps, and callInSlices draws the next only when the last was taken.
 */
import { refused } from '../../shared/coded-error.ts';
import { files } from '../../shared/contracts/page-bridge/file-families.ts';
import type { Shaped } from '../../shared/contracts/page-bridge/page-call.ts';
import {
  SAVE_TO_COMPUTER_CHUNK_BYTES,
  SAVE_TO_COMPUTER_FAILURE_CODES,
  SAVE_TO_COMPUTER_MAX_BYTES,
  type SaveToComputerResult,
} from '../../shared/contracts/save-to-computer.ts';
import { releaseBuffer } from '../../shared/release-buffer.ts';
import type { MainSide } from '../main-side.ts';
import { closedFailure, isSuccess } from './closed-answers.ts';
import { callInSlices } from './sliced-call.ts';

interface FileSlice {
  readonly offset: number;
  readonly bytes: ArrayBuffer;
}

const WRITE_FAILED = refused('write_failed');

export function saveToComputer({ request }: MainSide): Shaped<typeof files>['saveToComputer'] {
  return async (filename, bytes, options) => {
    const given: unknown = bytes;
    const isBlob = given instanceof Blob;
    if (!isBlob && !(given instanceof ArrayBuffer)) return WRITE_FAILED;
    const size = isBlob ? given.size : given.byteLength;
    // This size is also announced in the begin step, and the slices have to add up to it.
    if (size > SAVE_TO_COMPUTER_MAX_BYTES) return refused('too_large');
    return callInSlices({
      ask: step => request(files.saveToComputer, step),
      begin: { filename, size, ...(options === undefined ? {} : { options }) },
      slices: isBlob ? blobSlices(given, size) : bufferSlices(given),
      // Each slice has a buffer of its own, so letting it go leaves the page's content untouched.
      release: ({ bytes }) => releaseBuffer(bytes),
      read: {
        beginRefused: closedFailureOf,
        sliceRefused: answer =>
          closedFailure(answer, ['disk_full', 'write_failed'], 'write_failed'),
        end: closedResult,
      },
      failed: WRITE_FAILED,
    });
  };
}

function* bufferSlices(bytes: ArrayBuffer): Iterable<FileSlice> {
  // With chunks of 4, 10 bytes give offsets 0, 4 and 8, the last with 2 bytes; an empty buffer
  // gives no slice.
  for (let offset = 0; offset < bytes.byteLength; offset += SAVE_TO_COMPUTER_CHUNK_BYTES) {
    yield { offset, bytes: bytes.slice(offset, offset + SAVE_TO_COMPUTER_CHUNK_BYTES) };
  }
}

/** Full slices whatever the sizes of the pieces in which the blob is read. */
async function* blobSlices(blob: Blob, size: number): AsyncIterable<FileSlice> {
  const reader: ReadableStreamDefaultReader<unknown> = blob.stream().getReader();
  let isRead = false;
  try {
    let slice = sliceFor(size);
    let sent = 0;
    let filled = 0;
    for (let next = await reader.read(); !next.done; next = await reader.read()) {
      if (!(next.value instanceof Uint8Array)) {
        throw new BlobReadError('a piece of the Blob is not bytes');
      }
      for (let rest = next.value; rest.length > 0; ) {
        // At this point the next slice would have length 0 and take nothing from `rest`, so
        // without the throw this loop would not end.
        if (sent + filled === size) throw new BlobReadError('the Blob is longer than its size');
        const part = rest.subarray(0, slice.length - filled);
        slice.set(part, filled);
        filled += part.length;
        rest = rest.subarray(part.length);
        // With chunks of 4, a size of 6 and two pieces of 3, the second piece gives 1 byte to fill
        // the slice at offset 0 and 2 to the slice at offset 4.
        if (filled < slice.length) continue;
        yield { offset: sent, bytes: slice.buffer };
        sent += filled;
        filled = 0;
        slice = sliceFor(size - sent);
      }
    }
    // The throw keeps callInSlices from its commit and leads it to abort.
    if (sent !== size) throw new BlobReadError('the Blob is shorter than its size');
    isRead = true;
  } finally {
    // Also reached when callInSlices stops early on a refused slice, since leaving its loop ends
    // this generator at the yield.
    if (!isRead) reader.cancel().catch(() => {});
    reader.releaseLock();
  }
}

const sliceFor = (rest: number) => new Uint8Array(Math.min(SAVE_TO_COMPUTER_CHUNK_BYTES, rest));

class BlobReadError extends Error {}

function closedFailureOf(answer: unknown) {
  return closedFailure(answer, SAVE_TO_COMPUTER_FAILURE_CODES, 'write_failed');
}

function closedResult(answer: unknown): SaveToComputerResult {
  if (!isSuccess(answer)) return closedFailureOf(answer);
  const { path } = answer;
  return typeof path === 'string' && path !== '' ? { ok: true, path } : WRITE_FAILED;
}
