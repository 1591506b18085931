import type { BigIntStats } from 'node:fs';
import { lstat } from 'node:fs/promises';

/** Tells one state of a copy from the next without reading it. */
export interface CopySignature {
  readonly size: bigint;
  readonly mtimeNs: bigint;
  readonly ino: bigint;
}

export type ExactStatus = (path: string) => Promise<CopySignature & Pick<BigIntStats, 'isFile'>>;

/** Of the path itself, where a link is no file. */
export const exactStatus: ExactStatus = path => lstat(path, { bigint: true });

/** Null where there is no regular file. */
export async function signatureOf(
  file: string,
  status: ExactStatus = exactStatus,
): Promise<CopySignature | null> {
  const stats = await status(file).catch(() => null);
  if (!stats?.isFile()) return null;
  const { size, mtimeNs, ino } = stats;
  return Object.freeze({ size, mtimeNs, ino });
}

export function sameSignature(a: CopySignature | null, b: CopySignature | null): boolean {
  return a?.size === b?.size && a?.mtimeNs === b?.mtimeNs && a?.ino === b?.ino;
}
