import { open } from 'node:fs/promises';
import { join } from 'node:path';
import type {
  ArchiveAmounts,
  ArchiveSummary,
} from '../../../src/shared/contracts/engine-results.ts';
import { digestCheck } from '../../shared/files/sealed-file.ts';
import { hasCode } from '../engine-error.ts';
import { entriesBelow } from '../workspace/folder-tree.ts';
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
  /** Without a folder of files the database is backed up alone. */
  readonly folders: Readonly<{ database: string; files: string | undefined }>;
}

export interface WriteReports {
  readonly signal: AbortSignal;
  /** Bytes of one half written so far. */
  onBytes(area: Area, done: number): void;
}

/** Writes the whole backup to a new file; answers how many of the workspace's files are damaged. */
export async function writeArchive(
  path: string,
  key: Uint8Array,
  { format, recoveryRecord, schema, expected, folders }: ArchiveContent,
  { signal, onBytes }: WriteReports,
): Promise<{ readonly damaged: number }> {
  const file = await open(path, 'wx', 0o600);
  try {
    const { head, salt } = newHead(format, key, recoveryRecord);
    await file.appendFile(head);
    const frames = frameWriter(file, key, salt);
    try {
      await frames.write(FRAME.summary, json({ engine: ENGINE_RELEASE, schema, expected }));
      const buffer = Buffer.alloc(DATA_BYTES);
      let damaged = 0;
      for (const area of AREAS) {
        const folder = folders[area];
        if (folder === undefined) continue;
        let done = 0;
        const write = async (chunk: Uint8Array) => {
          signal.throwIfAborted();
          await frames.write(FRAME.data, chunk);
          done += chunk.length;
          onBytes(area, done);
        };
        for await (const entry of entriesBelow(folder)) {
          await frames.write(FRAME.entry, json({ area, ...entry }));
          if (entry.folder) continue;
          const path = join(folder, ...entry.path);
          if (area === 'files') damaged += (await copySealedFile(path, buffer, write)) ? 0 : 1;
          else await copyFile(path, buffer, write);
        }
      }
      await frames.end(json({ damaged }));
      await file.sync();
      return { damaged };
    } finally {
      frames.close();
    }
  } finally {
    await file.close();
  }
}

type Write = (chunk: Uint8Array) => Promise<void>;

/** A damaged file goes into the backup as it is, since most of it may still be readable. */
async function copySealedFile(path: string, buffer: Buffer, write: Write): Promise<boolean> {
  const check = digestCheck();
  try {
    await copyFile(path, buffer, async chunk => {
      check.update(chunk);
      await write(chunk);
    });
  } catch (error) {
    // One bad place on the disk must not stand in the way of every backup.
    if (!hasCode(error, 'EIO')) throw error;
    return false;
  }
  return check.holds();
}

async function copyFile(path: string, buffer: Buffer, write: Write): Promise<void> {
  const file = await open(path, 'r');
  try {
    for (;;) {
      const { bytesRead } = await file.read(buffer);
      if (bytesRead === 0) return;
      await write(buffer.subarray(0, bytesRead));
    }
  } finally {
    await file.close();
  }
}

function json(value: unknown): Buffer {
  return Buffer.from(JSON.stringify(value));
}
