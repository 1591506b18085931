/*
 * Builds a workspace on the disk and reads it back, for tests that compare its state before and
 * after an operation. Filling and reading both derive their keys from one installation key, so a
 * test must pass the same key to both. Both open the database directly and close it again before
 * they turn to the files, which leaves it free for an engine afterwards.
 */
import { createHash, randomBytes, randomUUID } from 'node:crypto';
import { mkdir, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { openDatabase } from '../../../programs/engine/database/encrypted-database.ts';
import {
  migrate,
  missingMigrations,
  readMigrationChain,
} from '../../../programs/engine/database/migrations.ts';
import { workspaceCalls } from '../../../programs/engine/database/workspace-calls.ts';
import { databasePath } from '../../../programs/engine/workspace/workspace-folders.ts';
import { fileStore } from '../../../programs/shared/files/file-store.ts';
import { deriveLocalKey } from '../../../src/main/local/vault/purpose-keys.ts';
import { SHIPPED_LAYOUT } from '../../support/shipped.ts';

export interface Workspace {
  readonly root: string;
  readonly fileStoreRoot: string;
}

export function workspaceIn(folder: string): Workspace {
  return { root: join(folder, 'engine'), fileStoreRoot: join(folder, 'files') };
}

/**
 * The same installation key gives keys for three separate purposes, so a test has to keep just
 * that one.
 */
export const keysOf = (installationKey: Uint8Array) => ({
  database: deriveLocalKey(installationKey, 'database'),
  backup: deriveLocalKey(installationKey, 'backup'),
  fileStorage: deriveLocalKey(installationKey, 'fileStorage'),
});

/** Makes the workspace hold one note and so many files, all told apart by the word. */
export async function fill(
  { root, fileStoreRoot }: Workspace,
  installationKey: Uint8Array,
  word: string,
  files = 3,
): Promise<void> {
  const keys = keysOf(installationKey);
  await mkdir(join(root, 'database'), { recursive: true });
  await mkdir(fileStoreRoot, { recursive: true });
  const database = openDatabase(databasePath(root), keys.database);
  // Applies just the migrations the database lacks, so a database that has them already is left as
  // it is.
  migrate(
    database,
    missingMigrations(database, await readMigrationChain(SHIPPED_LAYOUT.migrationsRoot)),
  );
  const note = { id: randomUUID(), text: word, changedAt: new Date().toISOString() };
  workspaceCalls(database).writeNote({ note });
  database.close();
  const store = fileStore(fileStoreRoot, keys.fileStorage);
  for (let index = 0; index < files; index += 1) {
    await store.write(
      randomUUID(),
      (async function* () {
        // The word comes first, then 100,000 random bytes, so `kept` gives 100,004 bytes of
        // content. The random part makes files differ even under the same word and keeps them from
        // shrinking if compressed.
        yield Buffer.from(word);
        yield randomBytes(100_000);
      })(),
    );
  }
}

/** The workspace's notes, and a digest of every file as it lies on the disk. */
export async function contentsOf({ root, fileStoreRoot }: Workspace, installationKey: Uint8Array) {
  const database = openDatabase(databasePath(root), keysOf(installationKey).database);
  const { notes } = workspaceCalls(database).listNotes({ after: null });
  database.close();
  const entries = await readdir(fileStoreRoot, { recursive: true, withFileTypes: true });
  // `.restored` is left out, so its presence in the file store does not count as a difference in
  // contents.
  const files = entries.filter(entry => entry.isFile() && entry.name !== '.restored');
  const digests = await Promise.all(
    files.map(async ({ name, parentPath }) => {
      // Reads the stored bytes without decrypting them. Equal digests therefore mean that the
      // stored form is unchanged, not just the content.
      const bytes = await readFile(join(parentPath, name));
      return `${name} ${createHash('sha256').update(bytes).digest('hex')}`;
    }),
  );
  // Sorted because a folder listing has no fixed order, and callers compare whole results.
  return { notes, files: digests.sort() };
}
