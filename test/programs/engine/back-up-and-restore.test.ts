/*
 * Backs up real workspaces, spoils, cancels or kills the work at chosen moments, and compares what
 * is on disk before and after. Nearly everything starts from one fixture, which holds a backup of
 * an earlier state and a workspace that has moved on since. A refused or broken restore must leave
 * the current contents, a finished one the saved contents, and neither may leave strange files
 * beside the workspace. The engine runs in a worker that can be killed, and the next operation
 * then has to tidy up or complete what was begun.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { mkdir, readdir, readFile, rm, rmdir, truncate, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { writeArchive } from '../../../programs/engine/archive/archive-writer.ts';
import { lockWorkspace } from '../../../programs/engine/workspace/workspace-lock.ts';
import { fileStore } from '../../../programs/shared/files/file-store.ts';
import { KILLS } from '../../support/kills.ts';
import { SHIPPED_LAYOUT } from '../../support/shipped.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';
import { keySource, runningEngine } from './running-engine.ts';
import { contentsOf, fill, keysOf, type Workspace, workspaceIn } from './workspace-fixture.ts';

const KEY = randomBytes(32);
/**
 * Stands for the recovery record as plain bytes; the tests only ask that the same bytes come back.
 */
const RECORD = randomBytes(113);

/** Adds so long a file that even on a busy computer its backup is told to stop before it ends. */
async function addLongFile({ fileStoreRoot }: Workspace): Promise<string> {
  const path = join(fileStoreRoot, 'long');
  await writeFile(path, '');
  // truncate needs an existing file, hence the empty write before it. It then stretches the file
  // to 4 GiB without the test writing that many bytes.
  await truncate(path, 4 * 1024 ** 3);
  return path;
}

/** A workspace "old" with a backup of it, which has since become "new". */
async function restorable(files = 3) {
  const folder = await temporaryFolder();
  const running = await runningEngine();
  const roots = workspaceIn(folder);
  const archivePath = join(folder, 'workspace.kelvora-backup');
  const options = { ...roots, archivePath, keys: keySource(KEY) };
  await fill(roots, KEY, 'old', files);
  // Read before the second fill, so that it holds exactly what the archive should bring back.
  const saved = await contentsOf(roots, KEY);
  const backup = await running.engine.backupLocalWorkspace({ ...options, recoveryRecord: RECORD });
  // This adds to the first fill: with the default of 3 the archive holds 3 files and the workspace
  // then has 6.
  await fill(roots, KEY, 'new', files);
  const current = await contentsOf(roots, KEY);
  const chain = await running.engine.loadRepositoryMigrationChain(SHIPPED_LAYOUT.migrationsRoot);
  const fileStorageKey = keysOf(KEY).fileStorage;
  // Spreads the running engine and its kill function into the answer, so a test can take both from
  // here. The options serve backup, restore and completion alike.
  return {
    ...running,
    roots,
    options: { ...options, chain, fileStorageKey },
    backup,
    saved,
    current,
  };
}

describe('a backup', () => {
  it('brings the whole workspace back, and shows no more than the recovery record', async () => {
    const { engine, roots, options, backup, saved, current } = await restorable();
    const { archivePath } = options;
    const bytes = await readFile(archivePath);
    expect(backup).toMatchObject({ databaseFiles: 1, objects: 3, damagedObjects: 0 });
    expect(backup.archiveBytes).toBe(bytes.length);
    expect(await engine.inspectWorkspaceArchive(archivePath)).toEqual({
      format: 3,
      recoveryRecord: RECORD,
      archiveBytes: bytes.length,
    });
    const summary = await engine.readWorkspaceArchiveSummary(archivePath, keysOf(KEY).backup);
    expect(summary).toMatchObject({ schema: { migrationCount: 1 }, expected: { objects: 3 } });
    expect(engine.workspaceRestoreSpace({ ...roots, expected: summary.expected }).enough).toBe(
      true,
    );
    // Checking the archive takes just the backup key and the path; it needs no workspace and no
    // file storage key.
    const backupKey = keysOf(KEY).backup;
    expect(await engine.checkLocalWorkspaceArchive({ archivePath, backupKey })).toEqual({
      summary,
      objects: 3,
      databaseFiles: 1,
    });

    // Without this difference the comparison after the restore would also pass if nothing had been
    // restored.
    expect(current).not.toEqual(saved);
    expect(await engine.restoreLocalWorkspace(options)).toEqual({
      databaseFiles: 1,
      objects: 3,
      proof: { objects: 3, proven: 3, damaged: 0 },
      previousStoreKept: false,
    });
    expect(await contentsOf(roots, KEY)).toEqual(saved);
    // The folder above holds the workspace, its files and the archive. A forgotten temporary
    // folder or a store set aside would show up here.
    expect((await readdir(join(roots.root, '..'))).sort()).toEqual([
      'engine',
      'files',
      'workspace.kelvora-backup',
    ]);
  });

  it('counts a damaged file and keeps it', async () => {
    const { engine, roots, options, current } = await restorable();
    const [damaged = ''] = current.files;
    // A stored file's name begins with its id of 36 characters, and the file lies in a folder
    // named after the first two of them.
    const name = damaged.slice(0, 36);
    await truncate(join(roots.fileStoreRoot, name.slice(0, 2), name), 1000);
    // The mark of a file that was removed is none.
    await fileStore(roots.fileStoreRoot, keysOf(KEY).fileStorage).takeOut(randomUUID());
    const archivePath = `${options.archivePath}-2`;
    const backup = await engine.backupLocalWorkspace({ ...options, archivePath });
    // Six files, three from each fill, and the one mark make 7 objects. The damaged file still
    // counts as an object, so the backup is not refused for it.
    expect(backup).toMatchObject({ objects: 7, damagedObjects: 1 });
    const { proof } = await engine.restoreLocalWorkspace({ ...options, archivePath });
    // The proof leaves the mark out: 7 objects less 1 is 6, of which 5 can be proven and 1 is the
    // shortened file.
    expect(proof).toEqual({ objects: 6, proven: 5, damaged: 1 });
  });

  it('is cleared away at the next start when it was killed', async () => {
    const { engine, kill, roots, options } = await restorable();
    const long = await addLongFile(roots);
    const killed = engine.backupLocalWorkspace({
      ...options,
      archivePath: `${options.archivePath}-2`,
      // Kills the worker once it reports the files step. The long file keeps that step going, so
      // the kill arrives before the archive is finished.
      onWorkspaceProgress: ({ step }) => step === 'files' && kill(),
    });
    await expect(killed).rejects.toMatchObject({ code: 'LOCAL_ENGINE_WORKER_ENDED' });
    const names = () => readdir(join(roots.root, '..'));
    const unfinished = 'workspace.kelvora-backup-2.unfinished';
    // Proves that the kill did leave something behind; otherwise the clearing below would show
    // nothing.
    expect(await names()).toContain(unfinished);
    const end = { state: 'none', previousStoreKept: false };
    // Plays the part of the next start. No restore was under way, so the state is "none" although
    // an unfinished backup is cleared.
    expect(await engine.completeLocalWorkspaceSwitch(options)).toEqual(end);
    const cleared = ['engine', 'files', 'workspace.kelvora-backup'];
    expect((await names()).sort()).toEqual(cleared);
    // The backup at the end of this test would otherwise have to read all 4 GiB.
    await rm(long);

    // Its drive may come back only after that start.
    const stick = join(roots.root, '..', 'stick');
    // Writes by hand the note that names an unfinished archive, here in a folder that does not
    // exist yet, as with a drive that is unplugged.
    await writeFile(join(roots.root, 'backup-under-way'), join(stick, unfinished));
    // The folder is missing at this call, so the note has to outlive it. If it were dropped here,
    // the next completion would not know what to delete, and rmdir would fail on a folder that is
    // not empty.
    await engine.completeLocalWorkspaceSwitch(options);
    await mkdir(stick);
    await writeFile(join(stick, unfinished), 'left');
    await engine.completeLocalWorkspaceSwitch(options);
    // Empty now.
    await rmdir(stick);
    // A leftover under the very name that the next backup uses for its own unfinished archive must
    // not stop that backup.
    await writeFile(join(roots.root, '..', unfinished), 'left');
    await engine.backupLocalWorkspace({ ...options, archivePath: `${options.archivePath}-2` });
    expect((await names()).sort()).toEqual([...cleared, 'workspace.kelvora-backup-2']);
  });

  it('is refused, and leaves nothing, where it cannot be whole', async () => {
    const { engine, roots, options } = await restorable();
    // Compared again at the end, after three refusals of different kinds, so one listing covers
    // all of them.
    const files = await readdir(join(roots.root, '..'));
    // The archive path of the fixture is taken already, and an existing backup is not overwritten.
    await expect(engine.backupLocalWorkspace(options)).rejects.toMatchObject({
      code: 'LOCAL_ENGINE_ALREADY_EXISTS',
    });
    await addLongFile(roots);
    const archivePath = `${options.archivePath}-2`;
    const cancel = new AbortController();
    const cancelled = engine.backupLocalWorkspace({
      ...options,
      archivePath,
      signal: cancel.signal,
      // Cancels in the middle of the files step, when part of the archive may already be written;
      // the long file leaves time for the signal to be heard.
      onWorkspaceProgress: ({ step }) => step === 'files' && cancel.abort(),
    });
    await expect(cancelled).rejects.toMatchObject({ code: 'LOCAL_ENGINE_CANCELLED' });
    // This note means that a restore is not completed. A backup made now could catch the workspace
    // between its old and its new state.
    await writeFile(join(roots.root, 'restore-under-way'), 'an id');
    await expect(engine.backupLocalWorkspace({ ...options, archivePath })).rejects.toMatchObject({
      code: 'LOCAL_ENGINE_SWITCH_PENDING',
    });
    expect(await readdir(join(roots.root, '..'))).toEqual(files);
  });
});

describe('a restore', () => {
  // Flips the lowest bit of one byte and keeps the length. A negative place counts from the end,
  // so -1 in a file of 1000 bytes is byte 999. A place beyond the end would change nothing, since
  // a buffer ignores such a write.
  const change = async (path: string, at: number) => {
    const bytes = await readFile(path);
    const place = at < 0 ? bytes.length + at : at;
    bytes[place] = (bytes[place] ?? 0) ^ 1;
    await writeFile(path, bytes);
  };

  // Each row spoils a fresh archive in one way. The places 200,000 and 150,000 rely on the three
  // files making the archive longer than that; with a smaller fixture these rows would no longer
  // test what they say.
  it.each<[string, string, (path: string) => Promise<void>]>([
    ['changed in its head', 'LOCAL_ENGINE_ARCHIVE_INVALID', path => change(path, 20)],
    ['changed in a file', 'LOCAL_ENGINE_ARCHIVE_INVALID', path => change(path, 200_000)],
    ['changed at its end', 'LOCAL_ENGINE_ARCHIVE_INVALID', path => change(path, -1)],
    ['cut off', 'LOCAL_ENGINE_ARCHIVE_INVALID', path => truncate(path, 150_000)],
    ['empty', 'LOCAL_ENGINE_ARCHIVE_INVALID', path => truncate(path, 0)],
    ['of a later format', 'LOCAL_ENGINE_MADE_BY_NEWER_VERSION', path => change(path, 8)],
  ])('refuses a backup %s and changes nothing', async (_, code, spoil) => {
    const { engine, roots, options, current } = await restorable();
    await spoil(options.archivePath);
    await expect(engine.restoreLocalWorkspace(options)).rejects.toMatchObject({ code });
    expect(await contentsOf(roots, KEY)).toEqual(current);
  });

  it('stops at more than the backup has told, before it fills the disk', async () => {
    const { engine, roots, options, current } = await restorable();
    // A second archive is written directly, past the engine's own backup, because that would state
    // the true totals.
    const archivePath = `${options.archivePath}-2`;
    const { expected } = await engine.readWorkspaceArchiveSummary(
      options.archivePath,
      keysOf(KEY).backup,
    );
    // Keeps the true figures of the first backup except for these three. The six objects fit the
    // six files in the store, while the bytes are set by hand.
    const told = { ...expected, directories: 9, objects: 6, objectBytes: 200_000 };
    const folders = { database: join(roots.root, 'database'), files: roots.fileStoreRoot };
    const content = {
      format: 3,
      schema: { migrationCount: 1 },
      expected: told,
      madeAt: 0,
      folders,
    };
    const work = {
      // The writer asks for these hooks; empty ones let it run through without stopping or
      // reporting.
      goOn: async () => {},
      onFile: () => {},
      onUnreadable: () => {},
      onBytes: () => {},
    };
    // The archive is made with the right key, so the refusal has to come from its contents going
    // past the totals, and not from a key that does not fit.
    await writeArchive(archivePath, keysOf(KEY).backup, content, work);
    await expect(engine.restoreLocalWorkspace({ ...options, archivePath })).rejects.toMatchObject({
      code: 'LOCAL_ENGINE_ARCHIVE_INVALID',
    });
    expect(await contentsOf(roots, KEY)).toEqual(current);
  });

  it('refuses what these keys, this version or this moment cannot open', async () => {
    const { engine, roots, options, current } = await restorable();
    // Turns the outcome into a value: the error's code, or "restored" if the restore went through.
    // An unexpected success then fails as a readable mismatch.
    const refusal = async (change: Partial<typeof options>) =>
      engine.restoreLocalWorkspace({ ...options, ...change }).then(
        () => 'restored',
        ({ code }) => code,
      );
    expect(await refusal({ keys: keySource(randomBytes(32)) })).toBe('LOCAL_ENGINE_WRONG_KEY');
    // Here the archive itself opens, as the backup key is right, but its files belong to another
    // storage key. The cast gets plain bytes past the key's type.
    expect(await refusal({ fileStorageKey: randomBytes(32) as never })).toBe(
      'LOCAL_ENGINE_FILE_STORE_KEY_REJECTED',
    );
    // The test holds the lock itself, as another running program would, and gives it back once the
    // refusal is seen.
    const unlock = await lockWorkspace(roots.root);
    expect(await refusal({})).toBe('LOCAL_ENGINE_LOCKED');
    unlock();
    expect(await contentsOf(roots, KEY)).toEqual(current);
  });

  it('leaves the old workspace or the new one, whole, wherever it is killed', async () => {
    // Twenty files make the restore last longer, which gives the random kills more distinct
    // moments to hit.
    const { engine, kill, roots, options, saved, current } = await restorable(20);
    const outcomes = new Set<string>();
    const started = performance.now();
    await engine.restoreLocalWorkspace(options);
    // Measures one undisturbed restore, so that the random kills below can be spread over about
    // its whole length.
    const duration = performance.now() - started;
    const steps = ['committed', 'store-set-aside', 'store-placed', 'pointer-moved'];

    for (let round = 0; round < KILLS; round += 1) {
      // Each round starts from a workspace made anew with its own text, so "before" cannot be
      // mistaken for the saved state or for an earlier round.
      await rm(roots.fileStoreRoot, { recursive: true });
      await rm(roots.root, { recursive: true });
      await fill(roots, KEY, `round ${round}`, 1);
      const before = await contentsOf(roots, KEY);
      // Odd rounds are killed at a random moment within the measured time. Even rounds are killed
      // at a named step, and their minute is only there in case that step is not reported.
      const timer = setTimeout(kill, round % 2 ? duration * Math.random() : 60_000);
      await engine
        .restoreLocalWorkspace({
          ...options,
          onWorkspaceProgress: ({ step }) => {
            // Round 0 takes the first step, round 2 the second, round 6 the fourth and round 8 the
            // first again. In odd rounds the index is a fraction, such as 0.5, which finds no
            // step, so the timer alone decides.
            if (step === steps[(round / 2) % steps.length]) kill();
          },
        })
        .catch(() => {});
      // A timer left running would kill the worker in a later round, at a moment that round did
      // not choose.
      clearTimeout(timer);
      // A kill that came after the restore's answer ends the worker only under the next operation.
      const complete = () => engine.completeLocalWorkspaceSwitch(options);
      // The second try gets a new worker if the first one fell to a late kill.
      const { state, brokeOff } = await complete().catch(complete);
      const after = await contentsOf(roots, KEY);
      // Comparing with both whole states rules out a mixture, such as the new database beside the
      // old files.
      expect([before, saved]).toContainEqual(after);
      // What is reported has to agree with the disk: "completed" goes with the saved contents,
      // "brokeOff" with those from before.
      if (state === 'completed') expect(after).toEqual(saved);
      if (brokeOff) expect(after).toEqual(before);
      outcomes.add(state);
      // The workspace, its files and the archive: a fourth entry would be a store that was set
      // aside and then forgotten.
      expect((await readdir(join(roots.root, '..'))).length).toBe(3);
    }
    // Makes sure that at least one kill fell after the point of no return; otherwise the rounds
    // would have tried only restores that break off or end by themselves.
    expect(outcomes).toContain('completed');
    expect(current).not.toEqual(saved);
  });
});
