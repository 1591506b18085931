import { appendFileSync, mkdirSync, renameSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type Log, safely } from '../../../shared/guarded.ts';

const APPLICATION_LOG_FILE = 'local-application.log';
const APPLICATION_LOG_PREVIOUS_FILE = 'local-application.previous.log';
const APPLICATION_LOG_MAX_BYTES = 4 * 1024 * 1024;

export type LogFiles = Readonly<{
  makeFolder(path: string): void;
  size(path: string): number;
  append(path: string, text: string): void;
  rename(from: string, to: string): void;
  empty(path: string): void;
}>;

const DISK: LogFiles = Object.freeze({
  makeFolder: (path: string) => void mkdirSync(path, { recursive: true }),
  size: (path: string) => statSync(path).size,
  append: appendFileSync,
  rename: renameSync,
  // Also when somebody has removed the file: else no line would ever be written again.
  empty: (path: string) => writeFileSync(path, ''),
});

interface BoundedLogOptions {
  readonly folder: string;
  readonly file?: string | undefined;
  readonly previousFile?: string | undefined;
  readonly maxBytes?: number | undefined;
  readonly fs?: LogFiles | undefined;
  readonly now?: (() => number) | undefined;
}

/**
 * Writes stamped lines to one file that moves aside once when it is full. A line that the disk
 * refuses is lost; the caller never notices.
 */
export function createBoundedLog({
  folder,
  file = APPLICATION_LOG_FILE,
  previousFile = APPLICATION_LOG_PREVIOUS_FILE,
  maxBytes = APPLICATION_LOG_MAX_BYTES,
  fs = DISK,
  now = Date.now,
}: BoundedLogOptions): Log {
  const current = join(folder, file);
  let size: number | null = null;

  const write = (line: string) => {
    const stamped = stampedLine(now(), line);
    const bytes = Buffer.byteLength(stamped);
    if (!Number.isFinite(maxBytes) || bytes > maxBytes) return;
    fs.makeFolder(folder);
    size ??= safely(() => fs.size(current), 0);
    if (size + bytes > maxBytes) {
      moveAside();
      size = 0;
    }
    fs.append(current, stamped);
    size += bytes;
  };
  const moveAside = () => {
    try {
      fs.rename(current, join(folder, previousFile));
    } catch {
      // Another program may hold the file open: better an empty log than one that grows.
      fs.empty(current);
    }
  };
  return line => safely(() => write(line), undefined);
}

export function stampedLine(now: number, line: string): string {
  return `${new Date(now).toISOString()} ${line}\n`;
}
