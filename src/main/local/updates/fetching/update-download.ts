import { createHash, type Hash } from 'node:crypto';
import { lstat, open, rm } from 'node:fs/promises';
import { renameWhenFree } from '../../../../shared/atomic-file.ts';
import { type LocalUpdateCode, LocalUpdateError } from '../update-error.ts';
import {
  downloadFailed,
  type Transfer,
  type TransferOptions,
  transfer,
  type UpdateFetch,
} from './transfer.ts';
import { type ExpectedFile, hashOf } from './update-file.ts';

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
  const resumeAt = await resumePointOf(partial, expected.size);
  const headers = resumeAt > 0 ? { range: `bytes=${resumeAt}-` } : {};
  await transfer(fetchImpl, url, { ...options, kind: 'file', headers }, async answer => {
    if (!answer.pieces) throw downloadFailed('file-body');
    const start = isRest(answer, resumeAt, expected.size) ? resumeAt : 0;
    if (start === 0) {
      if (answer.status !== 200) throw downloadFailed(`file-status-${answer.status}`);
      await remove(partial);
    }
    if (answer.declaredLength > expected.size - start) throw refused('LOCAL_UPDATE_FILE_TOO_LARGE');
    // What lies there is hashed anew: it may have changed since it was written.
    const hash = start > 0 ? await hashOf(partial) : createHash('sha512');
    const length = await append(answer.pieces, { partial, start, most: expected.size, hash });
    if (length < expected.size) throw refused('LOCAL_UPDATE_FILE_SIZE_MISMATCH');
    if (length > expected.size) {
      await remove(partial);
      throw refused('LOCAL_UPDATE_FILE_TOO_LARGE');
    }
    if (hash.digest('base64') !== expected.sha512) {
      await remove(partial);
      throw refused('LOCAL_UPDATE_FILE_DIGEST_MISMATCH');
    }
  });
  await renameWhenFree(partial, destination);
}

export function partialPathOf(destination: string): string {
  return `${destination}.partial`;
}

/** From where an earlier attempt can go on; what it left is removed where it can't. */
async function resumePointOf(partial: string, size: number): Promise<number> {
  const stats = await lstat(partial).catch(() => null);
  if (stats?.isFile() && stats.size > 0 && stats.size < size) return stats.size;
  await remove(partial);
  return 0;
}

/** Any other part than the one asked for would end up in the wrong place. */
function isRest({ status, header }: Transfer, start: number, size: number): boolean {
  return (
    start > 0 && status === 206 && header('content-range') === `bytes ${start}-${size - 1}/${size}`
  );
}

/** Answers the length that this makes: one above `most` was not written any more. */
async function append(
  pieces: AsyncIterable<Uint8Array>,
  {
    partial,
    start,
    most,
    hash,
  }: {
    readonly partial: string;
    readonly start: number;
    readonly most: number;
    readonly hash: Hash;
  },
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

async function remove(path: string): Promise<void> {
  await rm(path, { force: true, recursive: true }).catch(() => {});
}

function refused(code: LocalUpdateCode): LocalUpdateError {
  return new LocalUpdateError(code);
}
