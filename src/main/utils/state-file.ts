import { lstat, readFile } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import {
  makeFolderDurably,
  removeStaleTemporaryFiles,
  unlessMissing,
  writeFileAtomic,
} from '../../shared/atomic-file.ts';
import { UTF8 } from '../../shared/strict-read.ts';

interface StateFile<State> {
  readonly path: string;
  readonly mostBytes: number;
  /** Null for any doubt about the text: then none of it is used. */
  readonly parse: (text: string) => State | null;
}

/** What the program remembered in a small file of its own; `found` without a state is one to set aside. */
export async function readStateFile<State>({
  path,
  mostBytes,
  parse,
}: StateFile<State>): Promise<{ readonly state: State | null; readonly found: boolean }> {
  try {
    const stats = await unlessMissing(lstat(path), null);
    if (stats === null) return { state: null, found: false };
    const usable = stats.isFile() && stats.size <= mostBytes;
    return { state: usable ? parse(UTF8.decode(await readFile(path))) : null, found: true };
  } catch {
    return { state: null, found: true };
  }
}

export async function writeStateFile(path: string, text: string): Promise<void> {
  await makeFolderDurably(dirname(path));
  await removeStaleTemporaryFiles(dirname(path), [basename(path)]);
  await writeFileAtomic(path, text);
}
