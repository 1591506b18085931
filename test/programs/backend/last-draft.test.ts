import { randomUUID } from 'node:crypto';
import { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { filesWithLastDraft } from '../../../programs/backend/files/last-draft.ts';
import { DRAFT_FILE } from '../../../programs/shared/draft.ts';
import { fileStore } from '../../../programs/shared/files/file-store.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

test('the last words of a draft outlive their page while the disk is full', async () => {
  const store = fileStore(await temporaryFolder(), new Uint8Array(32));
  let isFull = false;
  const files = filesWithLastDraft({
    ...store,
    write: async (id, content) => {
      if (isFull) throw new Error('ENOSPC');
      return store.write(id, content);
    },
  });
  const write = (id: string, words: string) => files.write(id, Readable.from([Buffer.from(words)]));
  const read = async (id = DRAFT_FILE) => {
    const file = await files.open(id);
    return file && text(file.read());
  };

  await write(DRAFT_FILE, 'half');
  isFull = true;
  const other = randomUUID();
  for (const id of [DRAFT_FILE, other]) await expect(write(id, 'half a thought')).rejects.toThrow();
  expect([await read(), await read(other)]).toEqual(['half a thought', null]);
  isFull = false;
  await write(DRAFT_FILE, 'a thought');
  expect(await read()).toBe('a thought');
  isFull = true;
  await expect(write(DRAFT_FILE, 'a thought!')).rejects.toThrow();
  await files.remove(DRAFT_FILE);
  expect(await read()).toBeNull();
});
