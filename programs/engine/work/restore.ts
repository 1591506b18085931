/*
 * Restores a backup into folders of its own, checks it there and then switches the workspace to
 * it. `restore` unpacks the archive, checks and migrates the database, opens the files while
 * everything is flushed, commits and switches. `commitRestore` is the turning point: a failure
 * before it clears the new folders away, while one after it leaves them, so that the switch can be
 * finished later. The caller must hold the workspace's lock throughout.
 */
import { join } from 'node:path';
import type { EngineKeys, WorkspaceRoots } from '../../../src/shared/contracts/engine-module.ts';
import type { Source } from '../../shared/files/blocks.ts';
import { TAKEN_OUT } from '../../shared/files/file-store.ts';
import { openSealed, SealedFileError } from '../../shared/files/sealed-file.ts';
import { extractArchive } from '../archive/archive-extractor.ts';
import { withArchive } from '../archive/archive-frames.ts';
import { WHOLE_FORMAT } from '../archive/archive-head.ts';
import { readSummary } from '../archive/archive-reader.ts';
import { linkedFilesOf, measureLinkedFiles } from '../archive/linked-files.ts';
import { requireSound, withDatabase } from '../database/encrypted-database.ts';
import {
  type ChainReference,
  type MigrationChain,
  migrate,
  missingMigrations,
  sameMigrationChain,
} from '../database/migrations.ts';
import { EngineError, hasCode } from '../engine-error.ts';
import { deleteDiscarded } from '../workspace/discarded.ts';
import { restoreNeeds, withinSpace } from '../workspace/disk-space.ts';
import { copyTree, entriesBelow, flushLater } from '../workspace/folder-tree.ts';
import { withQuickFile } from '../workspace/quick-file.ts';
import {
  clearLeftovers,
  commitRestore,
  restoredFolders,
  switchToRestored,
} from '../workspace/restore-switch.ts';
import { DATABASE_FILE, requireNoSwitch } from '../workspace/workspace-folders.ts';
import type { WorkContext } from './work-context.ts';

interface RestoreSettings extends WorkspaceRoots {
  readonly archivePath: string;
  readonly chain?: ChainReference;
}

type RestoreKeys = EngineKeys & Readonly<{ fileStorage?: Uint8Array }>;

/** Puts a backup in the locked workspace's place; until it is decided, the workspace is untouched. */
export async function restore(
  { archivePath, chain, ...roots }: RestoreSettings,
  keys: RestoreKeys,
  work: WorkContext,
) {
  // Has to come before the clearing: a restore that is already decided still needs the folders
  // that would be cleared.
  requireNoSwitch(roots.root);
  // A previous workspace that stays would be taken for this one, should this restore be undone.
  if (!(await clearLeftovers(roots))) throw new EngineError('LOCAL_ENGINE_FILE_STORE_IN_USE');
  // A restore that was broken off takes as much room as this one needs.
  await deleteDiscarded(roots.root);
  const folders = restoredFolders(roots);
  try {
    // Read before the long unpacking, so that a chain that can't be used fails early.
    const migrations = chain && (await sameMigrationChain(chain));
    // Only set up here. The returned function is called after the database was migrated, so that
    // those changes are flushed as well.
    const flush = await flushLater(Object.values(folders), work.goOn);
    const { databaseFiles, objects, objectBytes } = await unpack(
      archivePath,
      roots,
      keys.backup,
      work,
    );
    prepareDatabase(join(folders.database, DATABASE_FILE), keys.database, migrations, work.step);
    // The files are opened while the disk takes them.
    const [proof] = await Promise.all([
      keys.fileStorage ? proveFiles(folders.files, keys.fileStorage, objectBytes, work) : null,
      flush(),
    ]);
    // The last point at which the work can be stopped: neither the commit nor the switch is given
    // goOn.
    await work.goOn();
    // Must follow the flush. Otherwise a power cut could leave a decided restore whose files never
    // reached the disk.
    await commitRestore(roots);
    work.step('committed');
    const { previousStoreKept } = await switchToRestored(roots, work.step);
    return { databaseFiles, objects, proof, previousStoreKept };
  } catch (error) {
    // A restore that was decided is no failure and needs its folders: it can still be finished.
    requireNoSwitch(roots.root);
    // Reached only while nothing is decided; otherwise the check above throws its own error in
    // place of this one. The result is ignored, so that folders still in use don't hide why the
    // restore failed.
    await clearLeftovers(roots);
    throw error;
  }
}

type Reports = Pick<WorkContext, 'goOn' | 'step'>;

function unpack(
  archivePath: string,
  roots: WorkspaceRoots,
  key: Uint8Array,
  { goOn, step }: Reports,
) {
  return withArchive(archivePath, async archive => {
    // Refused from the head alone, before the key is used or any room is measured.
    const whole = archive.format === WHOLE_FORMAT;
    if (!whole) throw new EngineError('LOCAL_ENGINE_ARCHIVE_DATABASE_ONLY');
    const summary = await readSummary(archive, key);
    const linked = await measureLinkedFiles(archivePath, summary, { goOn });
    // Linked files are measured where they lie. If the summary expects 0 object bytes and the
    // links hold 5,000,000, room for 5,000,000 is asked for, since they are copied in full.
    const objectBytes = linked?.bytes ?? summary.expected.objectBytes;
    return withinSpace(restoreNeeds(roots, { ...summary.expected, objectBytes }), async () => {
      const folders = restoredFolders(roots);
      const onProgress = (done: number, total: number) => step('reading', done, total);
      const reports = { goOn, onProgress };
      const { databaseFiles, objects } = await extractArchive(archive, key, folders, reports);
      // Copied, since the backup may lie where other programs change its files.
      if (linked) await copyTree(linkedFilesOf(archivePath), folders.files, reports);
      // objectBytes goes along as the total for the progress of `proveFiles`.
      return { databaseFiles, objects: linked?.files ?? objects, objectBytes };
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
      // Comes before the migrations, which must not run on a damaged database.
      requireSound(database);
      // Without a chain nothing counts as missing, and `migrate` gets an empty list.
      const missing = chain ? missingMigrations(database, chain) : [];
      step('updating');
      migrate(database, missing);
    });
  } catch (error) {
    // The database's errors are put in terms of the backup: a rejected key becomes a wrong key,
    // and a damaged database an invalid archive. Others, such as a failed migration, pass
    // unchanged.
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
  totalBytes: number,
  { goOn, step }: Reports,
) {
  let [proven, damaged, bytes] = [0, 0, 0];
  const beforeRead = async (at: number) => {
    // Position over all files: with files of 100 and 50 bytes done and the third at 20, it reports
    // 170.
    step('checking-files', bytes + at, totalBytes);
    await goOn();
  };
  for await (const { path, folder: isFolder } of entriesBelow(folder)) {
    // Files with this ending count neither as proven nor as damaged, and add nothing to the
    // progress.
    if (isFolder || path.at(-1)?.endsWith(TAKEN_OUT)) continue;
    await withQuickFile(join(folder, ...path), beforeRead, async file => {
      // A damaged file is only counted and the restore goes on, whereas a rejected key throws out
      // of `opens` and ends it.
      if (await opens(file, key)) proven += 1;
      else damaged += 1;
      // Added only once the file is done, because `beforeRead` adds the position within the
      // current file itself.
      bytes += file.size;
    });
  }
  return { objects: proven + damaged, proven, damaged };
}

async function opens(file: Source, key: Uint8Array): Promise<boolean> {
  try {
    const sealed = await openSealed(file, key);
    try {
      // The content is read to its end and dropped, so that damage further in is found as well.
      for await (const _ of sealed.read());
      return true;
    } finally {
      sealed.close();
    }
  } catch (error) {
    // Other errors, such as a failing disk, say nothing about the file's seal and must not be
    // counted as damage.
    if (!(error instanceof SealedFileError)) throw error;
    // Each other reason is taken as a key that doesn't fit, which stops the restore before it is
    // committed.
    if (error.reason === 'damaged') return false;
    throw new EngineError('LOCAL_ENGINE_FILE_STORE_KEY_REJECTED');
  }
}
