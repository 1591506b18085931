import { createHash, type Hash } from 'node:crypto';
import { lstat, open } from 'node:fs/promises';
import { isDiskFull, renameWhenFree } from '../../../../shared/atomic-file.ts';
import { type LocalUpdateCode, LocalUpdateError } from '../update-error.ts';
import { type ExpectedFile, hashOf, partialPathOf, removeDownload } from './downloads-folder.ts';
import {
  downloadFailed,
  type Transfer,
  type TransferOptions,
  transfer,
  type UpdateFetch,
} from './transfer.ts';

export interface DownloadOptions extends TransferOptions {
  readonly fetchImpl: UpdateFetch;
  readonly url: string;
  readonly expected: ExpectedFile;
  readonly destination: string;
}

/**
 * One attempt at a file, which takes its name only once it is whole and the one that was signed. What
 * an interrupted attempt received stays beside it, and the next one goes on from there.
 */
export async function downloadUpdateFile({
  fetchImpl,
  url,
  expected,
  destination,
  ...options
}: DownloadOptions): Promise<void> {
  const partial = partialPathOf(destination);
  // Before anything is asked: no feed waits until a large part was read from the disk.
  const earlier = await earlierPart(partial, expected.size);
  const headers = earlier ? { range: `bytes=${earlier.length}-` } : {};
  await transfer(fetchImpl, url, { ...options, kind: 'file', headers }, async answer => {
    const resumed = earlier && isRest(answer, earlier.length, expected.size) ? earlier : null;
    if (!resumed) {
      if (ENDS_EARLIER_PART.includes(answer.status)) await removeDownload(partial);
      if (answer.status !== 200) throw downloadFailed(`file-status-${answer.status}`);
    }
    const part = resumed ?? { length: 0, hash: createHash('sha512') };
    if (answer.declaredLength > expected.size - part.length) {
      throw refused('LOCAL_UPDATE_FILE_TOO_LARGE');
    }
    const length = await append(answer.body, partial, part, expected.size).catch(async error => {
      // The person's own work needs that room.
      if (isDiskFull(error)) await removeDownload(partial);
      throw error;
    });
    if (length < expected.size) throw refused('LOCAL_UPDATE_FILE_SIZE_MISMATCH');
    if (length > expected.size) {
      await removeDownload(partial);
      throw refused('LOCAL_UPDATE_FILE_TOO_LARGE');
    }
    if (part.hash.digest('base64') !== expected.sha512) {
      await removeDownload(partial);
      throw refused('LOCAL_UPDATE_FILE_DIGEST_MISMATCH');
    }
  });
  await renameWhenFree(partial, destination);
}

/**
 * The whole file comes, another part than the one asked for, or none from there on: asked the same
 * again, the feed would answer the same again.
 */
const ENDS_EARLIER_PART: readonly number[] = [200, 206, 416];

/** The first bytes of the file, and their digest, still open for more. */
interface Part {
  readonly length: number;
  readonly hash: Hash;
}

/** What an earlier attempt left to go on from, hashed as it lies there now; else it is removed. */
async function earlierPart(partial: string, size: number): Promise<Part | null> {
  const stats = await lstat(partial).catch(() => null);
  if (stats?.isFile() && stats.size > 0 && stats.size < size) {
    const hash = await hashOf(partial).catch(() => null);
    if (hash) return { length: stats.size, hash };
  }
  await removeDownload(partial);
  return null;
}

/** Any other part than the one asked for would end up in the wrong place. */
function isRest({ status, header }: Transfer, start: number, size: number): boolean {
  return status === 206 && header('content-range') === `bytes ${start}-${size - 1}/${size}`;
}

/** Answers the length that this makes: one above `most` was not written any more. */
async function append(
  pieces: AsyncIterable<Uint8Array>,
  partial: string,
  { length: start, hash }: Part,
  most: number,
): Promise<number> {
  const file = await open(partial, start > 0 ? 'a' : 'w', 0o600);
  try {
    let length = start;
    for await (const piece of pieces) {
      length += piece.length;
      if (length > most) break;
      await file.writeFile(piece);
      hash.update(piece);
    }
    await file.sync();
    return length;
  } finally {
    await file.close();
  }
}

function refused(code: LocalUpdateCode): LocalUpdateError {
  return new LocalUpdateError(code);
}
