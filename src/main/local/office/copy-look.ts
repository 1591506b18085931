import { lstat } from 'node:fs/promises';
import { watchFolder } from '../../../shared/watch-folder.ts';
import {
  type CopySignature,
  type ExactStatus,
  exactStatus,
  sameSignature,
  signatureOf,
} from './copy-signature.ts';
import { everyName, type ScanFolder } from './folder-scan.ts';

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

export const copyFiles: CopyFiles = Object.freeze({
  lstat: (path: string) => lstat(path),
  lstatBig: exactStatus,
  listNames: everyName,
  watch: watchFolder,
});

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
