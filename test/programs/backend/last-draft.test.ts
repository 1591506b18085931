/*
 * Follows one draft through writes that fail on a full disk, and checks that its newest words can
 * be read all the same. The wrapped `write` works out the free space from the size of the reserve
 * file, so giving that file up makes room. At first even that is not enough, and at the end it is.
 */
import { randomUUID } from 'node:crypto';
import { statSync } from 'node:fs';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { filesWithLastDraft } from '../../../programs/backend/files/last-draft.ts';
import { DRAFT_FILE } from '../../../programs/shared/draft.ts';
import { fileStore, withFile } from '../../../programs/shared/files/file-store.ts';
import { diskReserve } from '../../../src/shared/disk-reserve.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

const ROOM_BYTES = 200_000;

test('the last words of a draft outlive their page while the disk is full', async () => {
  const folder = await temporaryFolder();
  const store = fileStore(folder, new Uint8Array(32));
  const room = join(folder, 'room');
  let isFull = false;
  // One byte more than the reserve can free, so on a full disk the write fails even without the
  // room file.
  let needed = ROOM_BYTES + 1;
  const files = filesWithLastDraft(
    {
      ...store,
      write: async (id, content) => {
        const free = ROOM_BYTES - (statSync(room, { throwIfNoEntry: false })?.size ?? 0);
        if (isFull && free < needed) throw Object.assign(new Error(), { code: 'ENOSPC' });
        return store.write(id, content);
      },
    },
    diskReserve(room, ROOM_BYTES),
  );
  const write = (id: string, words: string) => files.write(id, Readable.from([Buffer.from(words)]));
  const read = async (id = DRAFT_FILE) => {
    const file = await files.open(id);
    return file && text(file.read());
  };

  await write(DRAFT_FILE, 'half');
  isFull = true;
  const other = randomUUID();
  for (const id of [DRAFT_FILE, other]) await expect(write(id, 'half a thought')).rejects.toThrow();
  // The draft reads as the words whose write was refused, while another id gets no such help and
  // reads as null.
  expect([await read(), await read(other)]).toEqual(['half a thought', null]);
  isFull = false;
  // A write that succeeds must take the place of the words held back, not be hidden by them.
  await write(DRAFT_FILE, 'a thought');
  expect(await read()).toBe('a thought');
  isFull = true;
  await expect(write(DRAFT_FILE, 'a thought!')).rejects.toThrow();
  await files.remove(DRAFT_FILE);
  expect(await read()).toBeNull();

  // With the room file in place 0 bytes are free, without it 200_000, and 100_000 are enough.
  // Reading from `store` shows that the draft is truly written, and the room must be back at full
  // size.
  needed = ROOM_BYTES / 2;
  await write(DRAFT_FILE, 'kept for good');
  expect(await withFile(store, DRAFT_FILE, file => text(file.read()))).toBe('kept for good');
  expect(statSync(room).size).toBe(ROOM_BYTES);
});
