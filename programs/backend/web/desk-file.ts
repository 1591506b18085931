import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { DESK_FILE } from '../../shared/desk.ts';
import type { FileStore } from '../../shared/files/file-store.ts';

/** The desk also where a full disk refused it: a lock takes away the page that tries again. */
export function deskFile(files: Pick<FileStore, 'write'>) {
  let refused: Buffer | null = null;
  return Object.freeze({
    refused: () => refused,
    async write(content: AsyncIterable<Uint8Array>) {
      const desk = await buffer(content);
      refused = desk;
      const length = await files.write(DESK_FILE, Readable.from([desk]));
      if (refused === desk) refused = null;
      return length;
    },
  });
}
