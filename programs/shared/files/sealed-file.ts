import { createHash, randomBytes } from 'node:crypto';
import type { FileHandle } from 'node:fs/promises';
import { BLOCK_BYTES, blockReader, blockWriter } from './blocks.ts';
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
  const write = (bytes: Uint8Array) => {
    digest.update(bytes);
    return blocks.add(bytes);
  };
  try {
    await write(Buffer.concat([MARK, salt]));
    let index = 0;
    let length = 0;
    let held = Buffer.alloc(0);
    for await (const chunk of content) {
      length += chunk.length;
      held = Buffer.concat([held, chunk]);
      // A full frame is held back until more comes, since only then it is known not to be the last.
      for (; held.length > FRAME_BYTES; held = held.subarray(FRAME_BYTES)) {
        await write(cipher.seal(index, false, held.subarray(0, FRAME_BYTES)));
        index += 1;
      }
    }
    await write(cipher.seal(index, true, held));
    await blocks.add(digest.digest());
    await blocks.flush();
    return length;
  } finally {
    cipher.close();
  }
}

export interface SealedFile {
  /** The content's length in the clear. */
  readonly length: number;
  /** The content from `start` up to, but without, `end`. */
  read(start?: number, end?: number): AsyncGenerator<Buffer>;
  close(): void;
}

export async function openSealed(file: FileHandle, key: Uint8Array): Promise<SealedFile> {
  const { size } = await file.stat();
  const sealedBytes = size - HEAD_BYTES - DIGEST_BYTES;
  const frames = Math.ceil(sealedBytes / SEALED_FRAME_BYTES);
  const length = sealedBytes - frames * TAG_BYTES;
  const head = await blockReader(file, 0, HEAD_BYTES).take(HEAD_BYTES);
  if (frames < 1 || length < 0 || !head.subarray(0, MARK.length).equals(MARK)) {
    throw new SealedFileError('damaged');
  }
  const cipher = frameCipher(key, head.subarray(MARK.length), PURPOSE);

  return Object.freeze({
    length,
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
export async function isIntact(file: FileHandle): Promise<boolean> {
  const { size } = await file.stat();
  const check = digestCheck();
  const blocks = blockReader(file, 0, size);
  for (;;) {
    const block = await blocks.take(BLOCK_BYTES);
    if (block.length === 0) return check.holds();
    check.update(block);
  }
}

/** The same for bytes that pass by on their way elsewhere. */
export function digestCheck() {
  const digest = createHash('sha256');
  let held = Buffer.alloc(0);
  return {
    update(chunk: Uint8Array) {
      const bytes = Buffer.concat([held, chunk]);
      const settled = Math.max(0, bytes.length - DIGEST_BYTES);
      digest.update(bytes.subarray(0, settled));
      held = bytes.subarray(settled);
    },
    holds: () => digest.digest().equals(held),
  };
}

async function openFrame(
  file: FileHandle,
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
