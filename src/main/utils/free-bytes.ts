import { statfs } from 'node:fs/promises';

/** What the disk of that folder has left for the person; null when nobody can tell. */
export async function freeBytes(folder: string): Promise<number | null> {
  try {
    const { bavail, bsize } = await statfs(folder);
    return bavail * bsize;
  } catch {
    return null;
  }
}
