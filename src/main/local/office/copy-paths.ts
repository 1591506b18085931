import type { BigIntStats } from 'node:fs';
import { lstat, realpath } from 'node:fs/promises';
import { withoutLongPathPrefix } from '../../../shared/atomic-file.ts';
import { codeOf, type Outcome, refused } from '../../../shared/coded-error.ts';
import { isAbsolutePath, pathRules } from '../../utils/path-rules.ts';
import { isWorkingCopyRelativePath } from '../cloud-files/working-copy-names.ts';

type Place = 'root' | 'folder' | 'copy';
type PlaceFailure<Where extends Place> = `${Where}-${'missing' | 'refused'}`;
export type ProofFailure = 'shape' | PlaceFailure<Place>;

/** A copy that stands where it is said to stand, with no link on the way. */
export interface ProvenCopy {
  readonly folder: string;
  readonly file: string;
  /** A file that takes its place has another one. */
  readonly identity: string;
}

interface PathPorts {
  readonly platform?: NodeJS.Platform | undefined;
  readonly files?: PathFiles | undefined;
}

export type PathFiles = typeof FILES;

const FILES = Object.freeze({
  /** In exact numbers: rounded ones would make two files the same. */
  lstat: (path: string) => lstat(path, { bigint: true }),
  realpath: (path: string) => realpath(path),
});

const ROOT_MAX_CHARS = 1_024;

/** The folder of all copies is no link itself, but may lie below one: its real path is answered. */
export async function proveWorkingRoot(
  root: string,
  { platform = process.platform, files = FILES }: PathPorts = {},
): Promise<Outcome<{ readonly root: string }, PlaceFailure<'root'>>> {
  if (root.length > ROOT_MAX_CHARS || !isAbsolutePath(root, platform)) {
    return refused('root-refused');
  }
  const proven = await prove('root', root, files);
  return proven.ok ? { ok: true, root: proven.path } : proven;
}

/** Believes nothing of an earlier proof: whoever can write there may have changed it since. */
export async function proveWorkingCopy(
  root: string,
  relativePath: string,
  ports: PathPorts = {},
): Promise<Outcome<{ readonly copy: ProvenCopy }, ProofFailure>> {
  if (!isWorkingCopyRelativePath(relativePath)) return refused('shape');
  const { platform = process.platform, files = FILES } = ports;
  const { join } = pathRules(platform);
  const [folderName, name] = folderAndName(relativePath);

  const top = await proveWorkingRoot(root, ports);
  if (!top.ok) return top;
  const folder = await prove('folder', join(top.root, folderName), files);
  if (!folder.ok) return folder;
  const file = await prove('copy', join(folder.path, name), files);
  if (!file.ok) return file;
  const { dev, ino, birthtimeNs } = file.stats;
  // Linux soon gives the number of a removed file to a new one.
  const identity = [dev, ino, birthtimeNs].join(':');
  return { ok: true, copy: Object.freeze({ folder: folder.path, file: file.path, identity }) };
}

/** The two parts of a copy's relative path. */
export function folderAndName(relativePath: string): readonly [folder: string, name: string] {
  const [folder = '', name = ''] = relativePath.split('/');
  return [folder, name];
}

/** Nothing stands there, as opposed to something that is refused. */
export function isAbsence(failure: ProofFailure): boolean {
  return failure.endsWith('-missing');
}

/** The same in the words of the file system. */
export function isMissing(error: unknown): boolean {
  return ['ENOENT', 'ENOTDIR'].includes(codeOf(error, ''));
}

async function prove<Where extends Place>(
  place: Where,
  path: string,
  files: PathFiles,
): Promise<Outcome<{ readonly path: string; readonly stats: BigIntStats }, PlaceFailure<Where>>> {
  try {
    const stats = await files.lstat(path);
    const isKind = place === 'copy' ? stats.isFile() : stats.isDirectory();
    if (!isKind) return refused(`${place}-refused`);
    const real = withoutLongPathPrefix(await files.realpath(path));
    // Letter case counts: a name that was only similar is another one elsewhere.
    if (place !== 'root' && real !== path) return refused(`${place}-refused`);
    return { ok: true, path: real, stats };
  } catch (error) {
    return refused(isMissing(error) ? `${place}-missing` : `${place}-refused`);
  }
}
