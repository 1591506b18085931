import { createHash, randomUUID } from 'node:crypto';
import { freeName } from '../../../src/shared/file-name-room.ts';
import { type FileStore, withFile } from '../../shared/files/file-store.ts';
import type { KeptFiles } from '../files/kept-files.ts';
import type { CopyRecord } from './copy-record.ts';
import type { FileSight, WorkingFolders } from './working-folders.ts';

interface BringBackPorts {
  readonly files: FileStore;
  readonly keptFiles: Pick<KeptFiles, 'all' | 'keep'>;
  readonly folders: Pick<WorkingFolders, 'read' | 'isTorn'>;
  /** Ends when the copy's record says so. */
  readonly note: (copy: CopyRecord, known: Partial<CopyRecord>) => Promise<void>;
  /** Surely no program has it open. */
  readonly isLeft: () => Promise<boolean>;
  readonly now: () => number;
}

/**
 * Sees to it that the workspace has what the copy holds. Whatever breaks it off, even a kill, the
 * next time ends it, also where an editor has saved again by then.
 */
export async function bringBack(
  copy: CopyRecord,
  sight: FileSight,
  { files, keptFiles, folders, note, isLeft, now }: BringBackPorts,
): Promise<void> {
  const coming = await digestOf(folders.read(copy, sight));
  if (coming === copy.base) return;
  const isTorn = await folders.isTorn(copy);
  // Its editor may still be writing.
  if (isTorn && !(await isLeft())) throw new Error('The document is not whole.');
  if (isTorn && sight.size === 0) return;
  const held = await digestOfFile(files, copy.fileId);
  // What is left of a document takes the place of no whole one.
  const isOwn = (isTorn ? [coming] : [copy.base, copy.coming, coming]).includes(held);
  const fileId = isOwn ? copy.fileId : randomUUID();
  // Both versions stay, unless the workspace's own was removed.
  const known = isOwn ? { base: held } : { fileId, base: null, isParted: held !== null };
  // Else what is written now could be taken for a change that was made in the workspace.
  await note(copy, { ...known, coming });
  if (held !== coming) {
    const before = isOwn ? held : null;
    const isAsBefore = async () => (await digestOfFile(files, fileId)) === before;
    await files.write(fileId, folders.read(copy, sight), isAsBefore);
  }

  const all = await keptFiles.all();
  const isTaken = (name: string) => all.some(file => file.name === name);
  const name = all.find(({ id }) => id === fileId)?.name ?? freeName(copy.name, isTaken);
  const keptAt = new Date(now()).toISOString();
  await keptFiles.keep({ id: fileId, name, size: sight.size, keptAt });
  await note(copy, { base: coming, coming: null });
}

export function digestOfFile(files: FileStore, id: string): Promise<string | null> {
  return withFile(files, id, file => digestOf(file.read()));
}

export async function digestOf(content: AsyncIterable<Uint8Array>): Promise<string> {
  const digest = createHash('sha256');
  for await (const piece of content) digest.update(piece);
  return digest.digest('hex');
}
