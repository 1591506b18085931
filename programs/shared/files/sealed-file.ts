import { createHash, randomBytes } from 'node:crypto';
import type { FileHandle } from 'node:fs/promises';
import { BLOCK_BYTES, blockWriter } from '../../../src/shared/block-writer.ts';
import { blockReader, piecesOf, type Source } from './blocks.ts';
import { type FrameCipher, frameCipher, SALT_BYTES, TAG_BYTES } from './frame-cipher.ts';

/**
 * A file of the workspace as it lies on the disk: a mark, a salt, the content in frames of equal
 * length, and a digest of it all, by which a copy can be checked by someone without the key.
 */
const MARK = Buffer.from('KLFILE\0\x01', 'latin1');
const HEAD_BYTES = MARK.length + SALT_BYTES;
const FRAME_BYTES = 64 * 1024;
const SEALED_FRAME_BYTES = FRAME_BYTES + TAG_BYTES;
const DIGEST_BYTES = 32;
const PURPOSE = 'kelvora-local/file';

export class SealedFileError extends Error {
  override readonly name = 'SealedFileError';
  readonly reason: 'damaged' | 'other-key';

  constructor(reason: 'damaged' | 'other-key') {
    super(`The file cannot be opened: ${reason}.`);
    this.reason = reason;
  }
}

/** Writes the content sealed to an empty file; answers its length in the clear. */
export async function sealTo(
  file: FileHandle,
  key: Uint8Array,
  content: AsyncIterable<Uint8Array>,
): Promise<number> {
  const salt = randomBytes(SALT_BYTES);
  const cipher = frameCipher(key, salt, PURPOSE);
  const digest = createHash('sha256');
  const blocks = blockWriter(file);
  const write = async (...pieces: readonly Uint8Array[]) => {
    for (const piece of pieces) digest.update(piece);
    await blocks.add(...pieces);
  };
  try {
    await write(MARK, salt);
    const frame = Buffer.allocUnsafe(FRAME_BYTES);
    let index = 0;
    let filled = 0;
    for await (const chunk of content) {
      for (let at = 0; at < chunk.length; ) {
        // A full frame is held back until more comes, since only then it is known not to be the last.
        if (filled === FRAME_BYTES) {
          await write(...cipher.seal(index, false, frame));
          index += 1;
          filled = 0;
        }
        const part = chunk.subarray(at, at + FRAME_BYTES - filled);
        frame.set(part, filled);
        filled += part.length;
        at += part.length;
      }
    }
    await write(...cipher.seal(index, true, frame.subarray(0, filled)));
    await blocks.add(digest.digest());
    await blocks.flush();
    return index * FRAME_BYTES + filled;
  } finally {
    cipher.close();
  }
}

export async function openSealed(file: Source, key: Uint8Array) {
  const sealedBytes = file.size - HEAD_BYTES - DIGEST_BYTES;
  const frames = Math.ceil(sealedBytes / SEALED_FRAME_BYTES);
  const length = sealedBytes - frames * TAG_BYTES;
  const head = await blockReader(file, 0, HEAD_BYTES).take(HEAD_BYTES);
  if (frames < 1 || length < 0 || !head.subarray(0, MARK.length).equals(MARK)) {
    throw new SealedFileError('damaged');
  }
  const cipher = frameCipher(key, head.subarray(MARK.length), PURPOSE);

  return Object.freeze({
    /** The content's length in the clear. */
    length,
    /** The content from `start` up to, but without, `end`. */
    async *read(start = 0, end = length) {
      const first = Math.floor(start / FRAME_BYTES);
      const blocks = blockReader(
        file,
        HEAD_BYTES + first * SEALED_FRAME_BYTES,
        HEAD_BYTES + sealedBytes,
      );
      for (let index = first; index < frames; index += 1) {
        const last = index === frames - 1;
        const sealedLength = last ? sealedBytes - index * SEALED_FRAME_BYTES : SEALED_FRAME_BYTES;
        const sealed = await blocks.take(sealedLength);
        const plain = await openFrame(file, cipher, index, last, sealed);
        const offset = index * FRAME_BYTES;
        const part = plain.subarray(Math.max(0, start - offset), Math.max(0, end - offset));
        if (part.length > 0) yield part;
        if (offset + FRAME_BYTES >= end) return;
      }
    },
    close: () => cipher.close(),
  });
}

/** Whether the bytes on the disk are still those that were written; needs no key. */
export async function isIntact(file: Source): Promise<boolean> {
  const digest = createHash('sha256');
  const written: Uint8Array[] = [];
  let left = file.size - DIGEST_BYTES;
  for await (const piece of piecesOf(file, BLOCK_BYTES)) {
    const covered = Math.min(piece.length, Math.max(0, left));
    digest.update(piece.subarray(0, covered));
    left -= covered;
    written.push(Uint8Array.from(piece.subarray(covered)));
  }
  return digest.digest().equals(Buffer.concat(written));
}

async function openFrame(
  file: Source,
  cipher: FrameCipher,
  index: number,
  last: boolean,
  sealed: Uint8Array,
): Promise<Buffer> {
  try {
    return cipher.open(index, last, sealed);
  } catch {
    throw new SealedFileError((await isIntact(file)) ? 'other-key' : 'damaged');
  }
}
