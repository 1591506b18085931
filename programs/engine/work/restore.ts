import { open } from 'node:fs/promises';
import { join } from 'node:path';
import type { EngineKeys, WorkspaceRoots } from '../../../src/shared/contracts/engine-module.ts';
import { openSealed, SealedFileError } from '../../shared/files/sealed-file.ts';
import { extractor } from '../archive/archive-extractor.ts';
import { withArchive } from '../archive/archive-frames.ts';
import { WHOLE_FORMAT } from '../archive/archive-head.ts';
import { readArchive, readSummary } from '../archive/archive-reader.ts';
import { requireSound, withDatabase } from '../database/encrypted-database.ts';
import {
  type ChainReference,
  type MigrationChain,
  migrate,
  missingMigrations,
  sameMigrationChain,
} from '../database/migrations.ts';
import { EngineError, hasCode } from '../engine-error.ts';
import { restoreNeeds, withinSpace } from '../workspace/disk-space.ts';
import { entriesBelow } from '../workspace/folder-tree.ts';
import {
  clearLeftovers,
  commitRestore,
  restoredFolders,
  switchToRestored,
} from '../workspace/restore-switch.ts';
import { DATABASE_FILE, requireNoSwitch } from '../workspace/workspace-folders.ts';
import type { WorkContext } from './work-context.ts';

export interface RestoreSettings extends WorkspaceRoots {
  readonly archivePath: string;
  readonly chain?: ChainReference;
}

export type RestoreKeys = EngineKeys & Readonly<{ fileStorage?: Uint8Array }>;

/** Puts a backup in the locked workspace's place; until it is decided, the workspace is untouched. */
export async function restore(
  { archivePath, chain, ...roots }: RestoreSettings,
  keys: RestoreKeys,
  { signal, step }: WorkContext,
) {
  requireNoSwitch(roots.root);
  await clearLeftovers(roots);
  const folders = restoredFolders(roots);
  try {
    const migrations = chain && (await sameMigrationChain(chain));
    const { databaseFiles, objects } = await unpack(archivePath, roots, keys.backup, {
      signal,
      step,
    });
    prepareDatabase(join(folders.database, DATABASE_FILE), keys.database, migrations, step);
    const proof = keys.fileStorage
      ? await proveFiles(folders.files, keys.fileStorage, objects, { signal, step })
      : null;
    signal.throwIfAborted();
    await commitRestore(roots);
    step('committed');
    const { previousStoreKept } = await switchToRestored(roots, step);
    return { databaseFiles, objects, proof, previousStoreKept };
  } catch (error) {
    // A restore that was decided is no failure and needs its folders: it can still be finished.
    requireNoSwitch(roots.root);
    await clearLeftovers(roots);
    throw error;
  }
}

type Reports = Pick<WorkContext, 'signal' | 'step'>;

function unpack(archivePath: string, roots: WorkspaceRoots, key: Uint8Array, reports: Reports) {
  const { signal, step } = reports;
  return withArchive(archivePath, async (file, head) => {
    if (head.format !== WHOLE_FORMAT) throw new EngineError('LOCAL_ENGINE_ARCHIVE_DATABASE_ONLY');
    const { expected } = await readSummary(file, head, key);
    return withinSpace(restoreNeeds(roots, expected), async () => {
      const { finish, close, ...take } = await extractor(restoredFolders(roots));
      try {
        const read = await readArchive(file, head, key, {
          ...take,
          signal,
          onBytes: (done, total) => step('reading', done, total),
        });
        await finish();
        return read;
      } finally {
        await close();
      }
    });
  });
}

/** Refuses a database that this version could not use, and brings an older one up to it. */
function prepareDatabase(
  path: string,
  key: Uint8Array,
  chain: MigrationChain | undefined,
  step: WorkContext['step'],
): void {
  step('checking-database');
  try {
    withDatabase(path, key, database => {
      requireSound(database);
      const missing = chain ? missingMigrations(database, chain) : [];
      step('updating');
      migrate(database, missing);
    });
  } catch (error) {
    if (hasCode(error, 'LOCAL_ENGINE_DATABASE_KEY_REJECTED')) {
      throw new EngineError('LOCAL_ENGINE_WRONG_KEY');
    }
    if (hasCode(error, 'LOCAL_ENGINE_DATABASE_DAMAGED')) {
      throw new EngineError('LOCAL_ENGINE_ARCHIVE_INVALID');
    }
    throw error;
  }
}

/** Opens every file, so that none is restored that the key here could never open. */
async function proveFiles(
  folder: string,
  key: Uint8Array,
  objects: number,
  { signal, step }: Reports,
) {
  const proof = { objects, proven: 0, damaged: 0 };
  for await (const { path, folder: isFolder } of entriesBelow(folder)) {
    signal.throwIfAborted();
    if (isFolder) continue;
    if (await opens(join(folder, ...path), key)) proof.proven += 1;
    else proof.damaged += 1;
    step('checking-files', proof.proven + proof.damaged, objects);
  }
  return proof;
}

async function opens(path: string, key: Uint8Array): Promise<boolean> {
  const file = await open(path, 'r');
  try {
    const sealed = await openSealed(file, key);
    try {
      for await (const _ of sealed.read());
      return true;
    } finally {
      sealed.close();
    }
  } catch (error) {
    if (!(error instanceof SealedFileError)) throw error;
    if (error.reason === 'damaged') return false;
    throw new EngineError('LOCAL_ENGINE_FILE_STORE_KEY_REJECTED');
  } finally {
    await file.close();
  }
}
