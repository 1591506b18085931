import { opendir } from 'node:fs/promises';

interface FolderScan {
  readonly names: readonly string[];
  /** The folder holds more than were read. */
  readonly overfull: boolean;
}

/** Reads no more than so many names, so that a folder filled with files makes nothing slow. */
export type ScanFolder = (folder: string, most: number) => Promise<FolderScan>;

export const everyName: ScanFolder = (folder, most) => scan(folder, most, () => true);

/** The others, links above all, count towards the limit too. */
export const regularFiles: ScanFolder = (folder, most) =>
  scan(folder, most, entry => entry.isFile());

async function scan(
  folder: string,
  most: number,
  isWanted: (entry: { isFile(): boolean }) => boolean,
): Promise<FolderScan> {
  const names: string[] = [];
  let count = 0;
  // Leaving the loop closes the folder.
  for await (const entry of await opendir(folder)) {
    count += 1;
    if (count > most) return { names, overfull: true };
    if (isWanted(entry)) names.push(entry.name);
  }
  return { names, overfull: false };
}
