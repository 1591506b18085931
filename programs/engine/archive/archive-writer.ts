import { open } from 'node:fs/promises';
import { join } from 'node:path';
import type {
  ArchiveAmounts,
  ArchiveSummary,
} from '../../../src/shared/contracts/engine-results.ts';
import { piecesOf, type Source } from '../../shared/files/blocks.ts';
import { digestCheck } from '../../shared/files/sealed-file.ts';
import { hasCode } from '../engine-error.ts';
import type { WorkContext } from '../work/work-context.ts';
import { entriesBelow } from '../workspace/folder-tree.ts';
import { withQuickFile } from '../workspace/quick-file.ts';
import { DATA_BYTES, FRAME, frameWriter } from './archive-frames.ts';
import { newHead } from './archive-head.ts';

/** The two halves of a workspace, by which a backup names its files. */
export const AREAS = Object.freeze(['database', 'files'] as const);
export type Area = (typeof AREAS)[number];

/** Which engine wrote the database; raised when an older one could not read it any more. */
export const ENGINE_RELEASE = 1;

export interface ArchiveContent {
  readonly format: number;
  readonly recoveryRecord?: Uint8Array | undefined;
  readonly schema: NonNullable<ArchiveSummary['schema']>;
  readonly expected: ArchiveAmounts;
  /** How many of the workspace's files lie beside the backup and not in it. */
  readonly linkedFiles?: number | undefined;
  /** Without a folder of files the database is backed up alone. */
  readonly folders: Readonly<{ database: string; files: string | undefined }>;
}

export interface WriteReports extends Pick<WorkContext, 'goOn'> {
  /** Bytes of one half written so far. */
  onBytes(area: Area, done: number): void;
}

/**
 * Writes the whole backup to a new file, which is not flushed to the disk yet; answers how many of the
 * workspace's files are damaged.
 */
export async function writeArchive(
  path: string,
  key: Uint8Array,
  { format, recoveryRecord, folders, ...summary }: ArchiveContent,
  { goOn, onBytes }: WriteReports,
): Promise<{ readonly damaged: number }> {
  const file = await open(path, 'wx', 0o600);
  try {
    const { head, salt } = newHead(format, key, recoveryRecord);
    await file.appendFile(head);
    const frames = frameWriter(file, key, salt);
    try {
      await frames.write(FRAME.summary, json({ engine: ENGINE_RELEASE, ...summary }));
      let damaged = 0;
      for (const area of AREAS) {
        const folder = folders[area];
        if (folder === undefined) continue;
        let done = 0;
        const add = async (piece: Uint8Array) => {
          await frames.write(FRAME.data, piece);
          done += piece.length;
          onBytes(area, done);
        };
        const copy = area === 'files' ? copySealed : copyAll;
        for await (const entry of entriesBelow(folder)) {
          await frames.write(FRAME.entry, json({ area, ...entry }));
          if (entry.folder) continue;
          const path = join(folder, ...entry.path);
          const intact = await withQuickFile(path, goOn, file => copy(file, add));
          if (!intact) damaged += 1;
        }
      }
      await frames.end(json({ damaged }));
      return { damaged };
    } finally {
      frames.close();
    }
  } finally {
    await file.close();
  }
}

type Add = (piece: Uint8Array) => Promise<void>;

async function copyAll(file: Source, add: Add): Promise<boolean> {
  for await (const piece of piecesOf(file, DATA_BYTES)) await add(piece);
  return true;
}

/** A damaged file goes into the backup as it is, since most of it may still be readable. */
async function copySealed(file: Source, add: Add): Promise<boolean> {
  const check = digestCheck(file.size);
  try {
    for await (const piece of piecesOf(file, DATA_BYTES)) {
      check.update(piece);
      await add(piece);
    }
  } catch (error) {
    // One bad place on the disk must not stand in the way of every backup.
    if (!hasCode(error, 'EIO')) throw error;
  }
  return check.holds();
}

function json(value: unknown): Buffer {
  return Buffer.from(JSON.stringify(value));
}
