import { type FileHandle, open } from 'node:fs/promises';
import { blockWriter } from '../../../src/shared/block-writer.ts';
import { blockReader, sourceOf } from '../../shared/files/blocks.ts';
import { frameCipher, TAG_BYTES } from '../../shared/files/frame-cipher.ts';
import { archiveInvalid } from '../engine-error.ts';
import { type OpenArchive, openArchive, requireKey } from './archive-head.ts';

/** What a frame of a backup's content holds: its first byte. */
export const FRAME = Object.freeze({ summary: 1, entry: 2, data: 3, end: 4 });
type FrameKind = (typeof FRAME)[keyof typeof FRAME];

/** How much of a file travels in one frame. The memory for larger ones takes longer than the sealing. */
export const DATA_BYTES = 64 * 1024;
const LENGTH_BYTES = 4;
const MAX_SEALED_BYTES = 1024 * 1024 + 1 + TAG_BYTES;
const PURPOSE = 'kelvora-local/backup';

export function frameWriter(file: FileHandle, key: Uint8Array, salt: Uint8Array) {
  const cipher = frameCipher(key, salt, PURPOSE);
  let index = 0;
  const blocks = blockWriter(file);
  const add = async (kind: FrameKind, body: Uint8Array) => {
    const sealed = cipher.seal(index, kind === FRAME.end, Buffer.of(kind), body);
    index += 1;
    const length = Buffer.alloc(LENGTH_BYTES);
    length.writeUInt32BE(1 + body.length + TAG_BYTES);
    await blocks.add(length, ...sealed);
  };
  return Object.freeze({
    write: add,
    /** Writes the last frame and all that is still held back. */
    async end(body: Uint8Array) {
      await add(FRAME.end, body);
      await blocks.flush();
    },
    close: () => cipher.close(),
  });
}

type Frame = Readonly<{
  kind: number;
  body: Buffer;
  /** How much of the file is read with it. */
  at: number;
}>;

/** Gives a backup's frames in order; any that is missing, moved or changed makes it invalid. */
export async function* readFrames(archive: OpenArchive, key: Uint8Array): AsyncGenerator<Frame> {
  requireKey(archive, key);
  const cipher = frameCipher(key, archive.salt, PURPOSE);
  try {
    const blocks = blockReader(archive.file, archive.headBytes);
    const take = async (length: number) => {
      const bytes = await blocks.take(length);
      if (bytes.length !== length) throw archiveInvalid();
      return bytes;
    };
    let at = archive.headBytes;
    for (let index = 0; ; index += 1) {
      const length = (await take(LENGTH_BYTES)).readUInt32BE();
      if (length <= TAG_BYTES || length > MAX_SEALED_BYTES) throw archiveInvalid();
      const sealed = await take(length);
      at += LENGTH_BYTES + length;
      const last = at === archive.archiveBytes;
      const plain = openFrame(() => cipher.open(index, last, sealed));
      const kind = plain.readUInt8();
      if ((kind === FRAME.end) !== last) throw archiveInvalid();
      yield { kind, body: plain.subarray(1), at };
      if (last) return;
    }
  } finally {
    cipher.close();
  }
}

/** Opens a backup for as long as the work takes. */
export async function withArchive<T>(
  path: string,
  work: (archive: OpenArchive) => Promise<T>,
): Promise<T> {
  const file = await open(path, 'r');
  try {
    return await work(await openArchive(await sourceOf(file)));
  } finally {
    await file.close();
  }
}

function openFrame(open: () => Buffer): Buffer {
  try {
    return open();
  } catch {
    throw archiveInvalid();
  }
}
