/*
 * Backs up a workspace into one archive file, and estimates the room this takes. `backUp` checks
 * the database, measures the folders, writes the archive under an unfinished name, reads it back
 * and then publishes it. The measured amounts serve three ends: they are written down as what the
 * archive is expected to hold, they give progress its totals, and they set the room to ask for.
 * `backUp` takes no lock itself and counts on its caller to hold the workspace's.
 */
import { dirname } from 'node:path';
import {
  AtomicTargetExistsError,
  flushFile,
  flushFolder,
  isUnsupported,
  publishWithoutReplacing,
} from '../../../src/shared/atomic-file.ts';
import type { EngineKeys, WorkspaceRoots } from '../../../src/shared/contracts/engine-module.ts';
import type { ArchiveAmounts } from '../../../src/shared/contracts/engine-results.ts';
import { withArchive } from '../archive/archive-frames.ts';
import { DATABASE_FORMAT, type OpenArchive, WHOLE_FORMAT } from '../archive/archive-head.ts';
import { readArchive } from '../archive/archive-reader.ts';
import { type ArchiveContent, writeArchive } from '../archive/archive-writer.ts';
import { damageCount } from '../archive/damage-count.ts';
import { requireSound, withDatabase } from '../database/encrypted-database.ts';
import { appliedMigrations } from '../database/migrations.ts';
import { EngineError } from '../engine-error.ts';
import { isEnough, measureSpace, type SpaceNeed, withinSpace } from '../workspace/disk-space.ts';
import { measureTree, type TreeReports } from '../workspace/folder-tree.ts';
import { whileBackingUp } from '../workspace/unfinished-backup.ts';
import {
  databaseFolder,
  databasePath,
  localDatabaseExists,
  requireNoSwitch,
} from '../workspace/workspace-folders.ts';
import { unlessStopped, type WorkContext } from './work-context.ts';

export interface BackUpSettings {
  readonly root: string;
  /** Without it the files are left out. */
  readonly fileStoreRoot?: string;
  /** How many files the backup is to find beside itself. */
  readonly linkedFiles?: number;
  readonly archivePath: string;
  readonly recoveryRecord?: Uint8Array | undefined;
  readonly account?: ArchiveContent['account'];
}

/** Writes the locked workspace into one new file, which gets its name once it was read back whole. */
export async function backUp(
  { root, fileStoreRoot, linkedFiles, archivePath, recoveryRecord, account }: BackUpSettings,
  keys: EngineKeys,
  { goOn, step }: Pick<WorkContext, 'goOn' | 'step'>,
) {
  requireNoSwitch(root);
  if (!localDatabaseExists(root)) throw new EngineError('LOCAL_ENGINE_DATABASE_MISSING');
  step('measuring');
  // Closing the database also brings its journal home, so that its one file holds everything.
  const migrationCount = withDatabase(databasePath(root), keys.database, database => {
    // Stops here on a damaged database, before anything is written.
    requireSound(database);
    return appliedMigrations(database).length;
  });
  // Measured only now that the database is closed, because closing it changes the sizes of its
  // files.
  const amounts = await measureWorkspace(root, fileStoreRoot, {
    goOn,
    onProgress: (done, all) => step('measuring', done, all),
  });
  // Linked files make the backup a whole one although no store was measured. With linkedFiles
  // given, even as 0, and no fileStoreRoot, `store` turns from false to true; otherwise the format
  // would be DATABASE_FORMAT, which `restore` refuses.
  const expected = { ...amounts, store: amounts.store || linkedFiles !== undefined };
  const content = {
    format: expected.store ? WHOLE_FORMAT : DATABASE_FORMAT,
    recoveryRecord,
    schema: { migrationCount },
    expected,
    madeAt: Date.now(),
    linkedFiles,
    account,
    folders: { database: databaseFolder(root), files: fileStoreRoot },
  };
  const write = async (unfinished: string) => {
    const found = await writeChecked(unfinished, keys.backup, content, { goOn, step });
    await giveName(unfinished, archivePath);
    return found;
  };
  // The room is asked for where the archive goes, which may be another drive than the workspace's.
  const written = await withinSpace([spaceFor(archivePath, expected)], () =>
    whileBackingUp(root, archivePath, write),
  );
  const { databaseFiles, databaseBytes, objects, objectBytes } = expected;
  // With linked files and no fileStoreRoot, objects and objectBytes are 0 here: they count what
  // went into the archive itself.
  return { databaseFiles, databaseBytes, objects, objectBytes, ...written };
}

/** Writes the backup and reads it back while the disk takes it. */
async function writeChecked(
  path: string,
  key: Uint8Array,
  content: ArchiveContent,
  { goOn, step }: Pick<WorkContext, 'goOn' | 'step'>,
) {
  const { databaseBytes, objectBytes } = content.expected;
  // The keys are the areas that `writeArchive` reports, which also serve as names of the steps.
  const total = { database: databaseBytes, files: objectBytes };
  // Damage among the files is counted while they are written, and comes out as damagedObjects.
  const damage = damageCount();
  try {
    await writeArchive(path, key, content, {
      goOn,
      onFile: damage.look,
      onUnreadable: damage.add,
      onBytes: (area, done) => step(area, done, total[area]),
    });
    step('finishing');
    const readBack = async (archive: OpenArchive) => {
      const onBytes = (done: number, all: number) => step('verifying', done, all);
      await readArchive(archive, key, { goOn, onBytes });
      return archive.archiveBytes;
    };
    // All three must succeed: an archive that reads back well but can't be flushed gets no name.
    const read = Promise.all([withArchive(path, readBack), damage.end(), flushFile(path)]);
    // The flush and the damage count are given no goOn of their own, so a stop reaches this wait
    // through `unlessStopped`.
    const [archiveBytes, damagedObjects] = await unlessStopped(read, goOn);
    return { archiveBytes, damagedObjects };
  } finally {
    // Also runs when writing failed before `damage.end` was called.
    damage.close();
  }
}

/**
 * Takes the sizes as they stand, without opening the database, so a workspace in use can outgrow
 * the answer.
 */
export async function estimateBackup(
  { root, fileStoreRoot, archivePath }: WorkspaceRoots & { readonly archivePath: string },
  { goOn }: Pick<WorkContext, 'goOn'>,
) {
  const amounts = await measureWorkspace(root, fileStoreRoot, { goOn });
  const space = measureSpace([spaceFor(archivePath, amounts)]);
  return { ...space, enough: isEnough(space) };
}

async function measureWorkspace(
  root: string,
  fileStoreRoot: string | undefined,
  measuring: TreeReports,
): Promise<ArchiveAmounts> {
  const database = await measureTree(databaseFolder(root), measuring);
  // Null means that no store was asked for. An empty store is something else: it gives `store`
  // true with 0 objects.
  const store = fileStoreRoot === undefined ? null : await measureTree(fileStoreRoot, measuring);
  return {
    directories: database.folders + (store?.folders ?? 0),
    databaseFiles: database.files,
    databaseBytes: database.bytes,
    objects: store?.files ?? 0,
    objectBytes: store?.bytes ?? 0,
    store: store !== null,
  };
}

/** Names and seals add a little to each file. */
function spaceFor(archivePath: string, amounts: ArchiveAmounts): SpaceNeed {
  const { databaseBytes, objectBytes, databaseFiles, objects } = amounts;
  // For example, 3 database files of 1,000,000 bytes and 100 objects of 5,000,000 bytes need
  // 6,000,000 + 103 * 512 = 6,052,736 bytes.
  const bytes = databaseBytes + objectBytes + (databaseFiles + objects) * 512;
  return { path: dirname(archivePath), bytes };
}

/**
 * An existing file of that name is never replaced. The folder is flushed after the publishing,
 * since it is the folder that holds the new name.
 */
async function giveName(unfinished: string, archivePath: string): Promise<void> {
  try {
    await publishWithoutReplacing(unfinished, archivePath);
  } catch (error) {
    // Only a taken name gets a code of its own; other errors go on unchanged.
    const taken = error instanceof AtomicTargetExistsError;
    throw taken ? new EngineError('LOCAL_ENGINE_ALREADY_EXISTS') : error;
  }
  // Not every drive can flush a folder; but one that was pulled out has no backup.
  await flushFolder(dirname(archivePath)).catch(error => {
    if (!isUnsupported(error)) throw error;
  });
}
