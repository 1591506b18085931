/*
 * Builds a workspace on disk for measuring: an encrypted database filled with notes and a store of
 * sealed files. One random installation key is made first, and the database key and the file key
 * are both derived from it, so whoever gets the returned MadeWorkspace can open both parts. The
 * notes go in through the engine's own migrations and calls, while the files are sealed straight
 * into their folders and listed at the end.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { mkdir, open } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { KEPT_LIST } from '../../../programs/backend/files/kept-files.ts';
import { withDatabase } from '../../../programs/engine/database/encrypted-database.ts';
import {
  migrate,
  missingMigrations,
  readMigrationChain,
} from '../../../programs/engine/database/migrations.ts';
import { workspaceCalls } from '../../../programs/engine/database/workspace-calls.ts';
import { databasePath } from '../../../programs/engine/workspace/workspace-folders.ts';
import { sealTo } from '../../../programs/shared/files/sealed-file.ts';
import type { KeptFile } from '../../../programs/shared/kept-files.ts';
import { packagedConfig } from '../../../src/main/local/configuration/packaged-config.ts';
import { deriveLocalKey } from '../../../src/main/local/vault/purpose-keys.ts';
import { BUILD } from '../../build.mjs';

/** Where the built program has its parts. */
export const { layout: LAYOUT } = packagedConfig({
  resourcesPath: BUILD,
  accountServiceOrigin: 'https://account.bench',
});

interface WorkspaceSize {
  readonly notes: number;
  readonly files: number;
  /**
   * Size of each file's content before sealing, not the total: 10 files of 1,000 bytes hold
   * 10,000.
   */
  readonly fileBytes: number;
}

export interface MadeWorkspace {
  /** Holds the workspace's two folders and may hold whatever a measure needs beside them. */
  readonly folder: string;
  readonly root: string;
  readonly fileStoreRoot: string;
  /**
   * Both storage keys derive from this, so the workspace can't be opened without it.
   */
  readonly installationKey: Uint8Array;
}

/** A workspace of the given size, as the local programs would have left it. */
export async function makeWorkspace(folder: string, size: WorkspaceSize): Promise<MadeWorkspace> {
  const installationKey = randomBytes(32);
  const root = join(folder, 'workspace/engine');
  const fileStoreRoot = join(folder, 'workspace/files');
  await mkdir(join(root, 'database'), { recursive: true });
  await mkdir(fileStoreRoot, { recursive: true });
  await makeNotes(root, deriveLocalKey(installationKey, 'database'), size.notes);
  await makeFiles(fileStoreRoot, deriveLocalKey(installationKey, 'fileStorage'), size);
  return { folder, root, fileStoreRoot, installationKey };
}

async function makeNotes(root: string, key: Uint8Array, notes: number): Promise<void> {
  // Read ahead, since the callback below is synchronous and can't await.
  const chain = await readMigrationChain(LAYOUT.migrationsRoot);
  withDatabase(databasePath(root), key, database => {
    migrate(database, missingMigrations(database, chain));
    const { writeNote } = workspaceCalls(database);
    // One transaction holds all the notes, so a large workspace doesn't pay for a commit per note.
    const writeAll = database.transaction(() => {
      for (let at = 0; at < notes; at += 1) {
        // Notes lie a minute apart, so no two share a time: note 0 is at midnight on 1 January
        // 2020, note 1440 a day later.
        const changedAt = new Date(Date.UTC(2020, 0, 1) + at * 60_000).toISOString();
        writeNote({
          note: { id: randomUUID(), text: `Note ${at}: ${'word '.repeat(20)}`, changedAt },
        });
      }
    });
    writeAll();
  });
}

async function makeFiles(
  root: string,
  key: Uint8Array,
  { files, fileBytes }: WorkspaceSize,
): Promise<void> {
  // Unlike the workspace's own store, which waits for the disk at each of them.
  async function write(id: string, content: AsyncIterable<Uint8Array>) {
    await mkdir(join(root, id.slice(0, 2)), { recursive: true });
    // Files are spread over folders named by the first two characters of their id. With "wx" an id
    // that exists already fails instead of being overwritten.
    const file = await open(join(root, id.slice(0, 2), id), 'wx');
    await sealTo(file, key, content);
    await file.close();
  }
  const all: KeptFile[] = [];
  const keptAt = new Date(Date.UTC(2020, 0, 1)).toISOString();
  for (let at = 0; at < files; at += 1) {
    const id = randomUUID();
    await write(id, zeros(fileBytes));
    all.push({ id, name: `File ${at}.pdf`, size: fileBytes, keptAt });
  }
  // The list is sealed like any file, under its own fixed id, once all its entries are known. With
  // no files it is an empty array.
  await write(KEPT_LIST, Readable.from([Buffer.from(JSON.stringify(all))]));
}

async function* zeros(length: number): AsyncGenerator<Uint8Array> {
  // One zeroed chunk of at most 1 MiB serves every turn, so big files take little memory. For
  // 2,621,440 bytes the loop yields 1,048,576 twice, then the 524,288 left; for 0 it yields
  // nothing.
  const chunk = new Uint8Array(Math.min(length, 1024 * 1024));
  for (let left = length; left > 0; left -= chunk.length) yield chunk.subarray(0, left);
}
