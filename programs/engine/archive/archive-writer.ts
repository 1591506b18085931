import { open } from 'node:fs/promises';
import { join } from 'node:path';
import type {
  ArchiveAmounts,
  ArchiveSummary,
} from '../../../src/shared/contracts/engine-results.ts';
import { piecesOf } from '../../shared/files/blocks.ts';
import { TAKEN_OUT } from '../../shared/files/file-store.ts';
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
  readonly madeAt: number;
  /** How many of the workspace's files lie beside the backup and not in it. */
  readonly linkedFiles?: number | undefined;
  readonly account?: ArchiveSummary['account'] | undefined;
  /** Without a folder of files the database is backed up alone. */
  readonly folders: Readonly<{ database: string; files: string | undefined }>;
}

interface WriteReports extends Pick<WorkContext, 'goOn'> {
  /** One of the workspace's own files, before it is read. */
  onFile(path: string): void;
  /** The same file, of which the disk did not give all: the rest is missing in the backup. */
  onUnreadable(path: string): void;
  /** Bytes of one half written so far. */
  onBytes(area: Area, done: number): void;
}

/** Writes the whole backup to a new file, which is not flushed to the disk yet. */
export async function writeArchive(
  path: string,
  key: Uint8Array,
  { format, recoveryRecord, folders, ...summary }: ArchiveContent,
  { goOn, onFile, onUnreadable, onBytes }: WriteReports,
): Promise<void> {
  const file = await open(path, 'wx', 0o600);
  try {
    const { head, salt } = newHead(format, key, recoveryRecord);
    await file.appendFile(head);
    const frames = frameWriter(file, key, salt);
    try {
      await frames.write(FRAME.summary, json({ engine: ENGINE_RELEASE, ...summary }));
      for (const area of AREAS) {
        const folder = folders[area];
        if (folder === undefined) continue;
        let done = 0;
        const add = async (piece: Uint8Array) => {
          await frames.write(FRAME.data, piece);
          done += piece.length;
          onBytes(area, done);
        };
        for await (const entry of entriesBelow(folder)) {
          await frames.write(FRAME.entry, json({ area, ...entry }));
          if (entry.folder) continue;
          const path = join(folder, ...entry.path);
          const copy = withQuickFile(path, goOn, async file => {
            for await (const piece of piecesOf(file, DATA_BYTES)) await add(piece);
          });
          if (area === 'database') await copy;
          else {
            // A mark has no content that could be damaged.
            if (!path.endsWith(TAKEN_OUT)) onFile(path);
            await copy.catch(error => {
              // One bad place must not stand in the way of every backup.
              if (!hasCode(error, 'EIO')) throw error;
              onUnreadable(path);
            });
          }
        }
      }
      await frames.end(Buffer.alloc(0));
    } finally {
      frames.close();
    }
  } finally {
    await file.close();
  }
}

function json(value: unknown): Buffer {
  return Buffer.from(JSON.stringify(value));
}
