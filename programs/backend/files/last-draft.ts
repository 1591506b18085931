import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import type { DiskReserve } from '../../../src/shared/disk-reserve.ts';
import { DRAFT_FILE } from '../../shared/draft.ts';
import type { FileStore } from '../../shared/files/file-store.ts';

export type PageFiles = Pick<FileStore, 'write' | 'open' | 'remove'>;

/**
 * The workspace's files, with the draft's last words also where the disk is full: their page tries
 * again, but a lock takes it away before there is room. What `room` cannot take waits here.
 */
export function filesWithLastDraft(files: PageFiles, room: DiskReserve): PageFiles {
  let refused: Buffer | null = null;

  return Object.freeze<PageFiles>({
    async write(id, content) {
      if (id !== DRAFT_FILE) return files.write(id, content);
      const words = await buffer(Readable.from(content));
      refused = words;
      const length = await room.use(() => files.write(id, Readable.from([words])));
      if (refused === words) refused = null;
      // The words that were replaced have left their own room.
      await room.fill();
      return length;
    },
    async open(id) {
      const words = refused;
      if (id !== DRAFT_FILE || words === null) return files.open(id);
      return Object.freeze({
        length: words.length,
        read: (start = 0, end = words.length) => Readable.from([words.subarray(start, end)]),
        close: async () => {},
      });
    },
    async remove(id) {
      if (id === DRAFT_FILE) refused = null;
      await files.remove(id);
    },
  });
}
