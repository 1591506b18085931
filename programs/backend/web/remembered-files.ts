import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { DELETED_NOTES_FILE, DESK_FILE, TYPING_FILE } from '../../shared/desk.ts';
import { type FileStore, withFile } from '../../shared/files/file-store.ts';
import { SealedFileError } from '../../shared/files/sealed-file.ts';

/** What a page leaves for the next one, also where a full disk refused it: a lock takes away the page. */
export function rememberedFiles(files: Pick<FileStore, 'open' | 'write'>) {
  const refused = new Map<string, Buffer>();
  return Object.freeze({
    has: (id: string) => [DESK_FILE, DELETED_NOTES_FILE, TYPING_FILE].includes(id),
    /** Null also for a damaged one, or no page would ever get past it to write it anew. */
    async read(id: string): Promise<Buffer | null> {
      const last = refused.get(id);
      if (last) return last;
      try {
        return await withFile(files, id, file => buffer(file.read()));
      } catch (error) {
        if (error instanceof SealedFileError) return null;
        throw error;
      }
    },
    async write(id: string, content: AsyncIterable<Uint8Array>) {
      const whole = await buffer(content);
      refused.set(id, whole);
      const length = await files.write(id, Readable.from([whole]));
      if (refused.get(id) === whole) refused.delete(id);
      return length;
    },
  });
}
