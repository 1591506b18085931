/*
 * Drives workspace updates through the engine's worker process and compares the notes and files
 * before and after. A shared setup fills a workspace with the shipped migrations and builds a
 * longer chain with one more migration, whose SQL each test picks to make loss or repetition
 * visible. The tests then update, restore from the backups this leaves, kill the worker at chosen
 * moments or hold the workspace lock. Contents are read directly from the disk, not through the
 * engine.
 */
import { randomBytes } from 'node:crypto';
import { cp, mkdir, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { lockWorkspace } from '../../../programs/engine/workspace/workspace-lock.ts';
import { SHIPPED_LAYOUT } from '../../support/shipped.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';
import { keySource, runningEngine } from './running-engine.ts';
import { contentsOf, fill, keysOf, workspaceIn } from './workspace-fixture.ts';

const KEY = randomBytes(32);

/** A workspace of today's version, and the chain of a later one. */
async function outdated(nextMigration: string) {
  const folder = await temporaryFolder();
  const { engine, kill } = await runningEngine();
  const roots = workspaceIn(folder);
  await fill(roots, KEY, 'kept');
  const later = join(folder, 'later');
  // The later chain begins with the shipped migrations, since the workspace filled above already
  // has them applied. The added file is then the one step missing.
  await cp(join(SHIPPED_LAYOUT.migrationsRoot, 'migrations'), join(later, 'migrations'), {
    recursive: true,
  });
  const add = async (file: string, sql: string) => {
    await writeFile(join(later, 'migrations', file), sql);
    // Loads the whole folder anew, so a chain from a second call also holds the file added by the
    // first.
    return engine.loadRepositoryMigrationChain(later);
  };
  const chain = await add('0002-next.sql', nextMigration);
  const options = { ...roots, backupFolder: join(folder, 'backups'), keys: keySource(KEY) };
  return { engine, kill, roots, options, chain, add, folder };
}

/** What a person chooses to go back to before an update. */
const archiveOf = (backupFolder: string, backup: string) =>
  join(backupFolder, backup, 'workspace.kelvora-backup');

describe('an update of the workspace', () => {
  it('backs up, migrates, and keeps the latest backups only', async () => {
    const { engine, roots, options, chain, add } = await outdated('CREATE TABLE next (a);');
    // Covers notes and stored files but no other tables, so it can stay equal across migrations
    // that create new ones.
    const before = await contentsOf(roots, KEY);
    const phases: string[] = [];
    const update = (to: typeof chain) =>
      engine.upgradeLocalWorkspace({
        ...options,
        chain: to,
        keepBackups: 1,
        onProgress: ({ phase }) => phases.push(phase),
      });
    const first = await update(chain);
    expect(first).toEqual({ upgraded: true, applied: ['0002-next'], removedBackups: [] });
    expect(phases).toEqual(['preparing', 'backing-up', 'migrating', 'migrating', 'verifying']);
    // Nothing in the chain is missing now, so the same call applies nothing.
    expect(await update(chain)).toMatchObject({ upgraded: false, applied: [] });

    // One backup exists after the first update. With `keepBackups: 1` the second update makes its
    // own and must name this one as removed.
    const [backup = ''] = await readdir(options.backupFolder);
    const again = await update(await add('0003-last.sql', 'CREATE TABLE last (a);'));
    expect(again).toEqual({ upgraded: true, applied: ['0003-last'], removedBackups: [backup] });
    expect(await contentsOf(roots, KEY)).toEqual(before);

    const [latest = ''] = await readdir(options.backupFolder);
    // The latest backup was made before `0003-last` but after `0002-next`, so its database is
    // ahead of the shipped chain and the restore must be refused.
    const older = await engine.loadRepositoryMigrationChain(SHIPPED_LAYOUT.migrationsRoot);
    const archivePath = archiveOf(options.backupFolder, latest);
    const restore = { ...options, archivePath, chain: older };
    await expect(engine.restoreLocalWorkspace(restore)).rejects.toMatchObject({
      code: 'LOCAL_ENGINE_SCHEMA_NEWER',
    });
  });

  it('keeps a backup without a second copy of the files, which brings all of it back', async () => {
    // The migration itself empties the notes, so only the backup can bring them back.
    const { engine, roots, options, chain } = await outdated('DELETE FROM notes;');
    const before = await contentsOf(roots, KEY);
    await engine.upgradeLocalWorkspace({ ...options, chain });
    const [backup = ''] = await readdir(options.backupFolder);
    const archivePath = archiveOf(options.backupFolder, backup);
    const { size } = await stat(archivePath);
    // Each of the three files holds 100,000 random bytes, which do not compress. An archive with
    // even one of them inside could not stay below this size.
    expect(size).toBeLessThan(100_000);

    // Removes the stored files too. Together with the migration this leaves the workspace empty,
    // which the next check confirms before the restore.
    await rm(roots.fileStoreRoot, { recursive: true });
    await mkdir(roots.fileStoreRoot);
    expect(await contentsOf(roots, KEY)).toEqual({ notes: [], files: [] });
    // The restore below gets the file key as well and reports a proof for all 3 files.
    const fileStorageKey = keysOf(KEY).fileStorage;
    expect(
      await engine.restoreLocalWorkspace({ ...options, archivePath, fileStorageKey }),
    ).toMatchObject({ objects: 3, proof: { proven: 3 } });
    expect(await contentsOf(roots, KEY)).toEqual(before);

    // The archive relies on the `files` folder beside it. Without that folder both the restore and
    // the plain check must fail, and the refused restore must leave the contents as they are.
    await rm(join(options.backupFolder, backup, 'files'), { recursive: true });
    await expect(engine.restoreLocalWorkspace({ ...options, archivePath })).rejects.toMatchObject({
      code: 'LOCAL_ENGINE_ARCHIVE_INVALID',
    });
    const check = { archivePath, backupKey: keysOf(KEY).backup };
    await expect(engine.checkLocalWorkspaceArchive(check)).rejects.toMatchObject({
      code: 'LOCAL_ENGINE_ARCHIVE_INVALID',
    });
    expect(await contentsOf(roots, KEY)).toEqual(before);
  });

  it('loses nothing wherever it is killed, and succeeds the next time', async () => {
    // Both statements fail when run a second time on the same database, so a migration left half
    // applied would make the following rounds fail.
    const sql =
      'CREATE TABLE copied AS SELECT text FROM notes; ALTER TABLE notes ADD COLUMN next TEXT;';
    const { engine, kill, roots, options, chain } = await outdated(sql);
    const before = await contentsOf(roots, KEY);
    const moments = ['preparing', 'backing-up', 'files', 'measuring', 'database', 'finishing'];
    /** The runs that went on from a finished backup. */
    const backedUp = new Set<string>();
    // The rounds share one workspace, so each goes on from what the killed one before it left.
    // `never` matches no reported moment and gives a round without a kill.
    for (const killedAt of [...moments, 'migrating', 'verifying', 'never']) {
      const killAt = (moment: string) => {
        // Reaching `migrating` means the backup of this round is done. The set counts a round
        // once, however often the phase is reported.
        if (moment === 'migrating') backedUp.add(killedAt);
        if (moment === killedAt) kill();
      };
      // A round may be rejected or may still succeed, depending on when the kill takes effect.
      // Both are accepted here, and the contents are what counts.
      await engine
        .upgradeLocalWorkspace({
          ...options,
          chain,
          onProgress: ({ phase }) => killAt(phase),
          onWorkspaceProgress: ({ step }) => killAt(step),
        })
        .catch(() => {});
      expect(await contentsOf(roots, KEY)).toEqual(before);
    }
    // Shows that one of the rounds did finish the update, as the swallowed errors would otherwise
    // hide that none had.
    expect((await engine.upgradeLocalWorkspace({ ...options, chain })).upgraded).toBe(false);
    const backups = await readdir(options.backupFolder);
    // A kill may come when the update is done, and then no later run has anything to back up.
    expect(backups.length).toBeGreaterThanOrEqual(Math.min(2, backedUp.size));
    expect([1, 2]).toContain(backups.length);
    for (const backup of backups) {
      const archivePath = archiveOf(options.backupFolder, backup);
      // Restores each remaining backup in turn, so one that was cut short by a kill would be found
      // here.
      await engine.restoreLocalWorkspace({ ...options, archivePath });
      expect(await contentsOf(roots, KEY)).toEqual(before);
    }
  });

  it('waits for the worker of a run that crashed in the same update', async () => {
    const { engine, roots, options, chain } = await outdated('CREATE TABLE next (a);');
    // The test takes the lock itself, in the place of a worker that is still running.
    const letGo = await lockWorkspace(roots.root);
    const phases: string[] = [];
    const update = engine.upgradeLocalWorkspace({
      ...options,
      chain,
      onProgress({ phase }) {
        // `push` returns the new length, which is 1 for the first phase alone. The lock is thus
        // held until the update has reported something, and is let go once.
        if (phases.push(phase) === 1) letGo();
      },
    });
    expect(await update).toMatchObject({ upgraded: true });
    // This first report came while the lock was held; `preparing` follows in the same run.
    expect(phases[0]).toBe('migrating');
    expect(phases).toContain('preparing');
  });

  it('leaves the database as it was when a migration fails, however often', async () => {
    // The first statement succeeds and the second fails because `notes` exists already. The notes
    // survive only if the deletion is undone with it.
    const sql = 'DELETE FROM notes; CREATE TABLE notes (a);';
    const { engine, roots, options, chain } = await outdated(sql);
    const before = await contentsOf(roots, KEY);
    for (let start = 0; start < 4; start += 1) {
      await expect(engine.upgradeLocalWorkspace({ ...options, chain })).rejects.toMatchObject({
        code: 'SQLITE_ERROR',
      });
    }
    expect(await contentsOf(roots, KEY)).toEqual(before);
    // Four failed starts leave two backups, so repeated failures do not fill the disk with one for
    // each start.
    expect(await readdir(options.backupFolder)).toHaveLength(2);
    // No engine starts meanwhile that would delete what was put out of the way.
    expect(await readdir(join(roots.root, 'discarded'))).toHaveLength(1);
  });

  it('backs the database up alone, which cannot restore a workspace', async () => {
    const { engine, options, chain, folder } = await outdated('CREATE TABLE next (a);');
    const backupPath = join(folder, 'database.backup');
    // Writes the backup to a path of the test's choosing. Its format can be inspected, but a
    // restore from it is refused with a code of its own.
    await engine.upgradeLocalDatabase({ ...options, chain, backupPath });
    expect(await engine.inspectWorkspaceArchive(backupPath)).toMatchObject({ format: 2 });
    await expect(
      engine.restoreLocalWorkspace({ ...options, archivePath: backupPath }),
    ).rejects.toMatchObject({ code: 'LOCAL_ENGINE_ARCHIVE_DATABASE_ONLY' });
  });

  it('has nothing to do where there is no workspace yet', async () => {
    const { engine, options, chain, folder } = await outdated('CREATE TABLE next (a);');
    const root = join(folder, 'empty');
    await mkdir(root);
    // `root` replaces the filled workspace's folder with an empty one, while the other options
    // stay. The call must succeed with empty results, not fail for want of a database.
    expect(await engine.upgradeLocalWorkspace({ ...options, root, chain })).toEqual({
      upgraded: false,
      applied: [],
      removedBackups: [],
    });
  });
});
