import { randomBytes } from 'node:crypto';
import { constants, mkdirSync } from 'node:fs';
import {
  copyFile,
  link,
  lstat,
  open,
  readdir,
  readFile,
  rename,
  rm,
  writeFile,
} from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { codeOf } from './coded-error.ts';
import { systemClock, wait } from './timers.ts';

interface AtomicWriteOptions {
  /** Permission bits of the new file, also where it replaces one of another mode. */
  readonly mode?: number;
  /** Publishes only where no file of that name exists. */
  readonly noReplace?: boolean | undefined;
  readonly platform?: NodeJS.Platform | undefined;
  /** Runs once the data is on disk and before anybody can see it under its name. */
  readonly beforePublish?: (temporary: string) => void | Promise<void>;
}

export class AtomicTargetExistsError extends Error {
  readonly code = 'LOCAL_ATOMIC_TARGET_EXISTS';

  constructor(target: string) {
    super(`Refusing to replace an existing file: ${basename(target)}`);
    this.name = 'AtomicTargetExistsError';
  }
}

/** Publishes a file whole or not at all: after a crash there is the old file or the new one. */
export async function writeFileAtomic(
  target: string,
  data: string | Uint8Array,
  { mode = 0o600, noReplace = false, platform, beforePublish }: AtomicWriteOptions = {},
): Promise<void> {
  const folder = dirname(target);
  const temporary = join(folder, temporaryName(basename(target)));
  try {
    await writeFile(temporary, data, { flag: 'wx', mode, flush: true });
    await beforePublish?.(temporary);
    if (noReplace) await publishWithoutReplacing(temporary, target, platform);
    else await renameWhenFree(temporary, target, platform);
  } catch (error) {
    await removeQuietly(temporary);
    throw error;
  }
  await flushFolder(folder, platform);
}

/** Gives a finished file its own name, which must be free. */
export async function publishWithoutReplacing(
  temporary: string,
  target: string,
  platform?: NodeJS.Platform,
): Promise<void> {
  try {
    await link(temporary, target);
  } catch (error) {
    if (!isUnsupported(error)) throw refusalOf(error, target);
    if (await unlessMissing(lstat(target), null)) throw new AtomicTargetExistsError(target);
    return renameWhenFree(temporary, target, platform);
  }
  await removeQuietly(temporary);
}

/** Renames a file or folder, also where another program holds it for a moment. */
export async function renameWhenFree(
  from: string,
  to: string,
  platform = process.platform,
): Promise<void> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await rename(from, to);
    } catch (error) {
      if (platform !== 'win32' || !isHeldElsewhere(error) || attempt === RENAME_ATTEMPTS)
        throw error;
      await wait(systemClock, RENAME_WAIT_MS * attempt);
    }
  }
}

/** Creates the folder with its parents and flushes every folder that gained an entry. */
export async function makeFolderDurably(folder: string, mode = 0o700): Promise<void> {
  const wanted = resolve(folder);
  // The one that doesn't block takes a full disk for a missing folder.
  const created = mkdirSync(wanted, { recursive: true, mode });
  if (created === undefined) return;
  const first = withoutLongPathPrefix(created);
  const below = relative(first, wanted);
  if (below.startsWith('..') || isAbsolute(below) || !samePath(join(first, below), wanted)) {
    await flushFolder(dirname(wanted));
    return;
  }
  await flushFolder(dirname(first));
  let current = first;
  for (const name of below.split(sep).filter(Boolean)) {
    await flushFolder(current);
    current = join(current, name);
  }
}

/** Keeps a durable copy under a name that must be free. */
export async function keepCopyNoReplace(source: string, target: string): Promise<void> {
  try {
    await link(source, target);
  } catch (error) {
    if (!isUnsupported(error)) throw refusalOf(error, target);
    await copyWithoutReplacing(source, target);
  }
  await flushFolder(dirname(target));
}

/** Sweeps what interrupted writes of these files left behind; answers the names removed. */
export async function removeStaleTemporaryFiles(
  folder: string,
  baseNames: readonly string[],
): Promise<readonly string[]> {
  const names = await unlessMissing(readdir(folder), []);
  const stale = names.filter(name => baseNames.some(base => isTemporaryNameOf(base, name)));
  for (const name of stale) await removeQuietly(join(folder, name));
  return stale;
}

/** The whole file, or null where there is none. */
export function readOptional(path: string): Promise<Buffer | null> {
  return unlessMissing(readFile(path), null);
}

/** What was asked of a file or folder, or `none` where there is no such thing. */
export async function unlessMissing<T, None>(answer: Promise<T>, none: None): Promise<T | None> {
  try {
    return await answer;
  } catch (error) {
    if (codeOf(error, null) === 'ENOENT') return none;
    throw error;
  }
}

/** A new or renamed entry outlives a power cut only once its folder is on disk. */
export function flushFolder(folder: string, platform = process.platform): Promise<void> {
  return flush(folder, platform === 'win32' ? 'r+' : 'r');
}

export const flushFile = (path: string) => flush(path, 'r+');

async function flush(path: string, flags: string): Promise<void> {
  const handle = await open(path, flags);
  try {
    await handle.sync();
  } finally {
    await handle.close();
  }
}

/** As Windows says it: another program, often a virus scanner, has the file open for a moment. */
export function isHeldElsewhere(error: unknown): boolean {
  return HELD_ON_WINDOWS.includes(codeOf(error, null));
}

/** Also where only the person's own share of it is, and as a database says it. */
export function isDiskFull(error: unknown): boolean {
  return DISK_FULL.includes(codeOf(error, null));
}

/** Whether a disk refused only because it does not know links, or the flush of a folder. */
export function isUnsupported(error: unknown): boolean {
  return UNSUPPORTED.includes(codeOf(error, null));
}

const RENAME_ATTEMPTS = 8;
const RENAME_WAIT_MS = 25;
const HELD_ON_WINDOWS: readonly (string | null)[] = ['EPERM', 'EACCES', 'EBUSY'];
const DISK_FULL: readonly (string | null)[] = ['ENOSPC', 'EDQUOT', 'SQLITE_FULL'];
const UNSUPPORTED: readonly (string | null)[] = [
  'EPERM',
  // Windows says so of a drive in a form that other systems read too, as most memory sticks have.
  'EISDIR',
  'ENOTSUP',
  'EOPNOTSUPP',
  'EXDEV',
  'EINVAL',
  'ENOSYS',
];

function temporaryName(baseName: string): string {
  return `.${baseName}.${randomBytes(8).toString('hex')}.tmp`;
}

function isTemporaryNameOf(baseName: string, name: string): boolean {
  const start = `.${baseName}.`;
  return name.startsWith(start) && /^[0-9a-f]{16}\.tmp$/.test(name.slice(start.length));
}

async function copyWithoutReplacing(source: string, target: string): Promise<void> {
  try {
    await copyFile(source, target, constants.COPYFILE_EXCL);
  } catch (error) {
    throw refusalOf(error, target);
  }
  await flushFile(target);
}

function refusalOf(error: unknown, target: string): unknown {
  return codeOf(error, null) === 'EEXIST' ? new AtomicTargetExistsError(target) : error;
}

async function removeQuietly(path: string): Promise<void> {
  await rm(path, { force: true }).catch(() => {});
}

/** Windows names created folders in the form without a length limit. */
export function withoutLongPathPrefix(path: string): string {
  return path.replace(/^\\\\\?\\UNC\\/, '\\\\').replace(/^\\\\\?\\/, '');
}

function samePath(a: string, b: string): boolean {
  return process.platform === 'win32' ? a.toLowerCase() === b.toLowerCase() : a === b;
}
