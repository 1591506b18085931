import {
  type ArchiveAmounts,
  type ArchiveSummary,
  readArchiveSummary,
} from '../../../src/shared/contracts/engine-results.ts';
import { isCount } from '../../../src/shared/contracts/engine-work.ts';
import {
  type Guarded,
  isBoolean,
  isRecord,
  listOf,
  oneOf,
  parseJson,
  readMembers,
  record,
  text,
} from '../../../src/shared/strict-read.ts';
import { archiveInvalid, EngineError } from '../engine-error.ts';
import type { WorkContext } from '../work/work-context.ts';
import { FRAME, readFrames } from './archive-frames.ts';
import type { OpenArchive } from './archive-head.ts';
import { AREAS, type Area, ENGINE_RELEASE } from './archive-writer.ts';

/** A name that stays in its folder on every system. */
const isName = text(255, { pattern: /^(?!\.{1,2}$)[^/\\:\0]+$/ });
const isEntry = record({
  area: oneOf(AREAS),
  path: listOf(isName, 100),
  folder: isBoolean,
});
export type ArchiveEntry = Guarded<typeof isEntry>;

interface ReadReports extends Pick<WorkContext, 'goOn'> {
  /** Bytes of the backup read so far, of all. */
  onBytes?: ((done: number, total: number) => void) | undefined;
  onEntry?(entry: ArchiveEntry): void;
  /** A piece of the file that the last entry named. */
  onData?(chunk: Uint8Array): void;
}

export type FullSummary = ArchiveSummary &
  Readonly<{
    /** How many of the workspace's files lie beside the backup and not in it. */
    linkedFiles?: number;
  }>;

export type ReadArchive = Readonly<{
  summary: FullSummary;
  databaseFiles: number;
  objects: number;
}>;

/** Reads a backup from beginning to end and holds what it finds against the backup's own summary. */
export async function readArchive(
  archive: OpenArchive,
  key: Uint8Array,
  { goOn, onBytes, onEntry, onData }: ReadReports,
): Promise<ReadArchive> {
  const summary = await readSummary(archive, key);
  const { expected } = summary;
  const count = countUpTo(expected);
  for await (const { kind, body, at } of readFrames(archive, key)) {
    await goOn();
    if (kind === FRAME.entry) {
      const entry = parseJson(body);
      if (!isEntry(entry)) throw archiveInvalid();
      count.entry(entry);
      onEntry?.(entry);
    } else if (kind === FRAME.data) {
      count.data(body.length);
      onData?.(body);
    } else if (kind !== FRAME.summary && kind !== FRAME.end) throw archiveInvalid();
    onBytes?.(at, archive.archiveBytes);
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
export async function readSummary(archive: OpenArchive, key: Uint8Array): Promise<FullSummary> {
  for await (const { kind, body } of readFrames(archive, key)) return summaryOf(kind, body);
  throw archiveInvalid();
}

function summaryOf(kind: number, body: Buffer): FullSummary {
  const value = parseJson(body);
  const summary = readArchiveSummary(value);
  const more = readMembers(value, {}, { linkedFiles: isCount });
  if (kind !== FRAME.summary || !summary || !more || !isRecord(value)) throw archiveInvalid();
  const { engine } = value;
  if (engine === ENGINE_RELEASE) return { ...summary, ...more };
  throw new EngineError(
    Number(engine) > ENGINE_RELEASE
      ? 'LOCAL_ENGINE_MADE_BY_NEWER_VERSION'
      : 'LOCAL_ENGINE_VERSION_MISMATCH',
  );
}
