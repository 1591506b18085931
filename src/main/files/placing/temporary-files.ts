import { randomUUID } from 'node:crypto';
import { type FileHandle, rm, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { codeOf } from '../../../shared/coded-error.ts';
import { type Clock, systemClock, wait } from '../../../shared/timers.ts';
import { pathRules } from '../../utils/path-rules.ts';
import type { Disk } from './disk.ts';
import { type FlushPorts, flushChangedFolder } from './flush-changed-folder.ts';
import type { TempsJournal } from './temps-journal.ts';

/** The leading dot hides the file on macOS and Linux. */
const SAVE_TO_COMPUTER_TEMP_PREFIX = '.~vimra-save-';
const SAVE_TO_COMPUTER_TEMP_SUFFIX = '.tmp';
/** The only names that are ever swept. */
export const SAVE_TO_COMPUTER_TEMP_NAME_PATTERN =
  /^\.~vimra-save-[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}\.tmp$/;
/** What the person's own file mask leaves of it. */
const SAVE_TO_COMPUTER_NEW_FILE_MODE = 0o666;
/** On Windows, where a scanner may hold a fresh file: the waits before a link or rename is retried. */
export const SAVE_TO_COMPUTER_RENAME_RETRY_DELAYS_MS: readonly number[] = [50, 100, 200, 400, 800];

/** In the folder where the file will stand: a name is given within one disk only. */
export function temporaryPathIn(folder: string, uuid: string, platform: NodeJS.Platform): string {
  const name = SAVE_TO_COMPUTER_TEMP_PREFIX + uuid + SAVE_TO_COMPUTER_TEMP_SUFFIX;
  return pathRules(platform).join(folder, name);
}

export interface TemporaryFile {
  readonly path: string;
  readonly file: FileHandle;
}

/** First in the journal: a run that ends in between must not leave a file that nobody knows of. */
export async function createTemporaryFile(
  folder: string,
  {
    platform,
    disk,
    journal,
  }: {
    readonly platform: NodeJS.Platform;
    readonly disk: Pick<Disk, 'open'>;
    readonly journal: TempsJournal;
  },
): Promise<TemporaryFile> {
  const path = temporaryPathIn(folder, randomUUID(), platform);
  journal.add(path);
  try {
    return { path, file: await disk.open(path, 'wx', SAVE_TO_COMPUTER_NEW_FILE_MODE) };
  } catch (error) {
    journal.remove(path);
    throw error;
  }
}

export interface RemovalPorts extends FlushPorts {
  readonly rm?: typeof rm | undefined;
  readonly clock?: Clock | undefined;
}

/**
 * Deletes a temporary file if it still exists. Flushes its folder in any case, because the file may
 * have just been renamed to its final name. Throws unless the file is certainly gone from the disk:
 * if the folder is missing, it may be on a memory stick that was pulled out and still has the file.
 */
export async function removeTemporaryFile(path: string, ports: RemovalPorts = {}): Promise<void> {
  try {
    await removeWithRetries(path, ports);
  } finally {
    await flushChangedFolder(dirname(path), ports);
  }
}

/** Tries again while another program has the file open. */
async function removeWithRetries(path: string, ports: RemovalPorts): Promise<void> {
  const { rm: remove = rm, clock = systemClock } = ports;
  for (let retry = 1; ; retry += 1) {
    try {
      await remove(path, { force: true });
      await stat(dirname(path));
      return;
    } catch (error) {
      if (retry > REMOVAL_RETRIES || !HELD_CODES.includes(codeOf(error, ''))) throw error;
      await wait(clock, REMOVAL_WAIT_MS * retry);
    }
  }
}

const REMOVAL_RETRIES = 3;
const REMOVAL_WAIT_MS = 100;
const HELD_CODES: readonly string[] = ['EBUSY', 'EPERM', 'EMFILE', 'ENFILE', 'ENOTEMPTY'];
