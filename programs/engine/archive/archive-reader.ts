import type { FileHandle } from 'node:fs/promises';
import {
  type ArchiveAmounts,
  type ArchiveSummary,
  readArchiveSummary,
} from '../../../src/shared/contracts/engine-results.ts';
import { safely } from '../../../src/shared/guarded.ts';
import {
  type Guarded,
  isBoolean,
  isRecord,
  listOf,
  oneOf,
  record,
  text,
} from '../../../src/shared/strict-read.ts';
import { archiveInvalid, EngineError } from '../engine-error.ts';
import { FRAME, readFrames } from './archive-frames.ts';
import type { ReadHead } from './archive-head.ts';
import { AREAS, type Area, ENGINE_RELEASE } from './archive-writer.ts';

/** A name that stays in its folder on every system. */
const isName = text(255, { pattern: /^(?!\.{1,2}$)[^/\\:\0]+$/ });
const isEntry = record({
  area: oneOf(AREAS),
  path: listOf(isName, 100),
  folder: isBoolean,
});
export type ArchiveEntry = Guarded<typeof isEntry>;

export interface ReadReports {
  readonly signal: AbortSignal;
  /** Bytes of the backup read so far, of all. */
  onBytes?(done: number, total: number): void;
  onEntry?(entry: ArchiveEntry): Promise<void>;
  /** A piece of the file that the last entry named. */
  onData?(chunk: Uint8Array): Promise<void>;
}

export type ReadArchive = Readonly<{
  summary: ArchiveSummary;
  databaseFiles: number;
  objects: number;
}>;

/** Reads a backup from beginning to end and holds what it finds against the backup's own summary. */
export async function readArchive(
  file: FileHandle,
  head: ReadHead,
  key: Uint8Array,
  { signal, onBytes, onEntry, onData }: ReadReports,
): Promise<ReadArchive> {
  const summary = await readSummary(file, head, key);
  const { expected } = summary;
  const count = countUpTo(expected);
  for await (const { kind, body, at } of readFrames(file, head, key)) {
    signal.throwIfAborted();
    if (kind === FRAME.entry) {
      const entry = jsonOf(body);
      if (!isEntry(entry)) throw archiveInvalid();
      count.entry(entry);
      await onEntry?.(entry);
    } else if (kind === FRAME.data) {
      count.data(body.length);
      await onData?.(body);
    } else if (kind !== FRAME.summary && kind !== FRAME.end) throw archiveInvalid();
    onBytes?.(at, head.archiveBytes);
  }
  const { databaseFiles, objects } = count.found;
  if (expected.databaseFiles !== databaseFiles || expected.objects !== objects) {
    throw archiveInvalid();
  }
  return Object.freeze({ summary, databaseFiles, objects });
}

const COUNTED = {
  database: { files: 'databaseFiles', bytes: 'databaseBytes' },
  files: { files: 'objects', bytes: 'objectBytes' },
} as const;

/** Ends a backup that brings more than its summary tells, since room was made for no more. */
function countUpTo(expected: ArchiveAmounts) {
  const found = {
    directories: 0,
    databaseFiles: 0,
    databaseBytes: 0,
    objects: 0,
    objectBytes: 0,
  };
  let bytes: (typeof COUNTED)[Area]['bytes'] | null = null;
  const add = (name: keyof typeof found, more: number) => {
    found[name] += more;
    if (found[name] > expected[name]) throw archiveInvalid();
  };
  return {
    found,
    entry({ area, folder }: ArchiveEntry) {
      bytes = folder ? null : COUNTED[area].bytes;
      add(folder ? 'directories' : COUNTED[area].files, 1);
    },
    data(length: number) {
      if (bytes === null) throw archiveInvalid();
      add(bytes, length);
    },
  };
}

/** Reads no more than the beginning, which tells what the rest will need. */
export async function readSummary(
  file: FileHandle,
  head: ReadHead,
  key: Uint8Array,
): Promise<ArchiveSummary> {
  for await (const { kind, body } of readFrames(file, head, key)) return summaryOf(kind, body);
  throw archiveInvalid();
}

function summaryOf(kind: number, body: Buffer): ArchiveSummary {
  const value = jsonOf(body);
  const summary = readArchiveSummary(value);
  if (kind !== FRAME.summary || !summary || !isRecord(value)) throw archiveInvalid();
  const { engine } = value;
  if (engine === ENGINE_RELEASE) return summary;
  throw new EngineError(
    Number(engine) > ENGINE_RELEASE
      ? 'LOCAL_ENGINE_MADE_BY_NEWER_VERSION'
      : 'LOCAL_ENGINE_VERSION_MISMATCH',
  );
}

function jsonOf(body: Buffer): unknown {
  return safely(() => JSON.parse(body.toString()) as unknown, null);
}
