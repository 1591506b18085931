import type { BigIntStats } from 'node:fs';
import { lstat, opendir } from 'node:fs/promises';
import { watchFolder } from '../../../shared/watch-folder.ts';

/** A copy's folder at one moment; of the copy itself nothing is read. */
export interface Look {
  readonly folder: 'present' | 'missing';
  readonly copy: CopySignature | null;
  /** In order. */
  readonly names: readonly string[];
  readonly overfull: boolean;
}

export interface CopyFiles {
  lstat(path: string): Promise<{ isDirectory(): boolean }>;
  readonly lstatBig: ExactStatus;
  readonly listNames: ScanFolder;
  readonly watch: typeof watchFolder;
}

const FOLDER_NAMES_MAX = 256;

const MISSING_LOOK: Look = Object.freeze({
  folder: 'missing',
  copy: null,
  names: Object.freeze([]),
  overfull: false,
});

export async function takeLook(folder: string, file: string, files: CopyFiles): Promise<Look> {
  try {
    if (!(await files.lstat(folder)).isDirectory()) return MISSING_LOOK;
    const { names, overfull } = await files.listNames(folder, FOLDER_NAMES_MAX);
    const copy = await signatureOf(file, files.lstatBig);
    return { folder: 'present', copy, names: [...names].sort(), overfull };
  } catch {
    return MISSING_LOOK;
  }
}

export function sameLook(a: Look, b: Look): boolean {
  return (
    a.folder === b.folder &&
    a.overfull === b.overfull &&
    sameSignature(a.copy, b.copy) &&
    a.names.length === b.names.length &&
    a.names.every((name, index) => name === b.names[index])
  );
}

interface FolderScan {
  readonly names: readonly string[];
  /** The folder holds more than were read. */
  readonly overfull: boolean;
}

/** Reads no more than so many names, so that a folder filled with files makes nothing slow. */
export type ScanFolder = (folder: string, most: number) => Promise<FolderScan>;

const everyName: ScanFolder = (folder, most) => scan(folder, most, () => true);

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

/** Tells one state of a copy from the next without reading it. */
export interface CopySignature {
  readonly size: bigint;
  readonly mtimeNs: bigint;
  readonly ino: bigint;
}

type ExactStatus = (path: string) => Promise<CopySignature & Pick<BigIntStats, 'isFile'>>;

/** Of the path itself, where a link is no file. */
const exactStatus: ExactStatus = path => lstat(path, { bigint: true });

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

export const copyFiles: CopyFiles = Object.freeze({
  lstat: (path: string) => lstat(path),
  lstatBig: exactStatus,
  listNames: everyName,
  watch: watchFolder,
});
