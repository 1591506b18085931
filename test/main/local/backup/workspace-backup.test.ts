import { createHash, randomBytes } from 'node:crypto';
import { mkdir, readdir, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { describe, expect, it, vi } from 'vitest';
import type { WorkspaceBackupOptions } from '../../../../src/main/local/backup/backup-options.ts';
import type { OperationEvent } from '../../../../src/main/local/backup/operation-events.ts';
import {
  createLocalWorkspaceBackups,
  finishInterruptedWorkspaceRestore,
} from '../../../../src/main/local/backup/workspace-backup.ts';
import type { EngineFacade } from '../../../../src/main/local/engine/engine-facade.ts';
import { EngineWorkError } from '../../../../src/main/local/engine/engine-work-error.ts';
import {
  createRecoveryRecord,
  encodeRecoveryRecord,
} from '../../../../src/main/local/vault/recovery/recovery-record.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

/**
 * RECORD is made from this key and the service gets the same one, so an archive that carries
 * RECORD passes as this workspace's own. A record made from other random bytes does not.
 */
const KEY = randomBytes(32);
const recordOf = (installationKey: Uint8Array) =>
  encodeRecoveryRecord(
    createRecoveryRecord({
      installationKey,
      recoveryMaterial: randomBytes(19),
      installationId: '0b0e7c52-37c5-4f4e-9d1c-0a4f6e0c7c11',
      createdAt: 1,
    }),
  );
const RECORD = recordOf(KEY);
/**
 * Buffer.from copies, so RECORD itself stays as it was. The last eight bytes are dropped and the
 * byte at index 4 becomes 2.
 */
const later = Buffer.from(RECORD.subarray(0, -8)).fill(2, 4, 5);
/**
 * The ending is computed anew over the changed bytes. With the old ending the record would no
 * longer match its own digest, and the case could not tell a later version from damage.
 */
const LATER_RECORD = Buffer.concat([
  later,
  createHash('sha256').update(later).digest().subarray(0, 8),
]);

/**
 * Serves twice: as what an archive's summary promises and as what the finished backup reports. The
 * objects: 2 of a successful backup comes from here.
 */
const EXPECTED = {
  directories: 0,
  databaseFiles: 1,
  databaseBytes: 1,
  objects: 2,
  objectBytes: 2,
  store: true,
};
/**
 * The restore compares its count with that of the archive: 3 against 3 passes, while an archive
 * with 4 is refused as newer.
 */
const CHAIN = { summary: { migrationCount: 3, chainSha256: '', lastMigration: '' } };
/**
 * What the engine answers when asked to complete a switch: nothing was pending, or, below, a
 * pending one was carried through.
 */
const none = { state: 'none', previousStoreKept: false } as const;
const completed = { state: 'completed', previousStoreKept: true } as const;

/**
 * A function, so that each use gets an error of its own. It stands for a worker that died without
 * giving a result, which leaves open how far the work had come.
 */
const ended = () => new EngineWorkError({ code: 'LOCAL_ENGINE_WORKER_ENDED' });
/**
 * Call it inside the engine method, not while a table of cases is built: a promise rejected before
 * anyone waits for it counts as an unhandled rejection.
 */
const engineSays = (code: string) => Promise.reject(new EngineWorkError({ code }));

/** The service over an engine that succeeds in everything the test does not change. */
async function serviceWith(
  engineChange: Partial<EngineFacade> = {},
  change: Partial<WorkspaceBackupOptions> = {},
) {
  const folder = await temporaryFolder();
  const paths = { engineRoot: join(folder, 'engine'), fileStorageRoot: join(folder, 'files') };
  // The roots must exist on the disk, because the tests of the target path put a link to one of
  // them and a folder beside the other.
  await mkdir(paths.engineRoot);
  await mkdir(paths.fileStorageRoot);
  // Shared by the stop and start below, the event listener and, in one test, onEnded. Their
  // entries therefore stand in the order in which they really happened.
  const order: string[] = [];
  const engine = {
    estimateLocalWorkspaceBackup: async () => ({
      volumes: [{ neededBytes: 1, availableBytes: 2 }],
      enough: true,
    }),
    inspectWorkspaceArchive: async () => ({ format: 3, recoveryRecord: RECORD, archiveBytes: 9 }),
    readWorkspaceArchiveSummary: async () => ({
      schema: { migrationCount: 3 },
      expected: EXPECTED,
    }),
    workspaceRestoreSpace: () => ({ enough: true }),
    // A switch is reported as pending, so a restore first has to finish an earlier one. The first
    // call of completeLocalWorkspaceSwitch in a restore therefore belongs to that earlier restore,
    // which the tests with mocked answers rely on.
    inspectLocalWorkspace: () => ({ database: true, switchPending: true, fileStore: true }),
    async backupLocalWorkspace({ onWorkspaceProgress }) {
      onWorkspaceProgress?.({ step: 'verifying', done: 1, total: 2 });
      return { ...EXPECTED, damagedObjects: 0, archiveBytes: 9 };
    },
    completeLocalWorkspaceSwitch: async () => none,
    async restoreLocalWorkspace({ onWorkspaceProgress }) {
      onWorkspaceProgress?.({ step: 'pointer-moved' });
      return {
        databaseFiles: 1,
        objects: 2,
        proof: { objects: 2, proven: 1, damaged: 1 },
        previousStoreKept: false,
      };
    },
    // The changes of a test are spread after this and win. satisfies checks the methods given here
    // against the facade, and the cast hides that others are absent: a test that reaches one of
    // those, such as checkLocalWorkspaceArchive, has to supply it.
    upgradeLocalWorkspace: async () => ({ upgraded: false, applied: [], removedBackups: [] }),
    ...engineChange,
  } satisfies Partial<EngineFacade> as unknown as EngineFacade;
  const service = createLocalWorkspaceBackups({
    engine,
    processes: {
      // void turns the new length that push returns into undefined.
      stop: async () => void order.push('stop'),
      async start() {
        order.push('start');
        return 'running';
      },
    },
    paths,
    installationKey: () => KEY,
    recoveryRecord: () => RECORD,
    recoveryConfirmed: () => true,
    chain: () => CHAIN,
    ...change,
  });
  // Leaves out the operation and joins the other values, so a step with counts becomes
  // 'verifying-backup 1 2' and one without becomes 'checking'. It then throws each time: every
  // test that passes this listener also shows that a failing listener does not stop the operation.
  const onEvent = ({ operation: _, ...event }: OperationEvent) => {
    order.push(Object.values(event).join(' '));
    throw new Error('a listener');
  };
  const request = { archivePath: join(folder, 'new.kelvora-backup'), onEvent };
  return { ...service, engine, folder, paths, order, request };
}

describe('a backup', () => {
  it('runs between the stop and the start of the programs', async () => {
    const { backUp, order, request } = await serviceWith();
    expect(await backUp(request)).toMatchObject({ ok: true, objects: 2, restarted: 'running' });
    expect(order).toEqual([
      'checking',
      'stopping',
      'stop',
      'verifying-backup 1 2',
      'starting',
      'start',
    ]);
  });

  // The codes are checked together with restarted: null, which means that no start was tried. A
  // start that was tried and did not succeed is told as 'failed'. The order holds 'checking'
  // alone, so neither stop nor start was called.
  it.each<[string, string, Partial<EngineFacade>, Partial<WorkspaceBackupOptions>]>([
    ['no recovery record', 'LOCAL_BACKUP_NO_RECOVERY_KEY', {}, { recoveryRecord: () => null }],
    ['no confirmed key', 'LOCAL_BACKUP_NO_RECOVERY_KEY', {}, { recoveryConfirmed: () => false }],
    [
      'too little space',
      'LOCAL_BACKUP_NOT_ENOUGH_SPACE',
      { estimateLocalWorkspaceBackup: async () => ({ volumes: [], enough: false }) },
      {},
    ],
  ])('is refused with %s before anything stops', async (_, code, engine, options) => {
    const { backUp, order, request } = await serviceWith(engine, options);
    expect(await backUp(request)).toMatchObject({
      ok: false,
      code,
      stopped: false,
      restarted: null,
    });
    expect(order).toEqual(['checking']);
  });

  it('is saved over nothing, inside no workspace and in no folder that is gone, links or not', async () => {
    const { backUp, folder, paths, request } = await serviceWith();
    // A link to nothing. A check that follows links would find no file here, yet the name is
    // taken.
    await symlink(join(folder, 'nowhere'), join(folder, 'taken'));
    // Leads into the file storage under a name outside of it, so the path has to be resolved
    // before it is compared.
    await symlink(paths.fileStorageRoot, join(folder, 'way-in'));
    // Its path begins with the whole path of the engine root without lying inside it. A plain
    // comparison of beginnings would refuse it.
    await mkdir(`${paths.engineRoot}-2`);
    // Gives true for a backup that succeeded and the code for one that did not. The engine here
    // writes no file, so one call leaves nothing behind that could change the next.
    const codeAt = async (...names: string[]) => {
      const result = await backUp({ ...request, archivePath: join(folder, ...names) });
      return result.ok || result.code;
    };
    expect(await codeAt('taken')).toBe('LOCAL_BACKUP_TARGET_EXISTS');
    expect(await codeAt('way-in', 'new')).toBe('LOCAL_BACKUP_TARGET_INSIDE_WORKSPACE');
    expect(await codeAt('engine', 'new')).toBe('LOCAL_BACKUP_TARGET_INSIDE_WORKSPACE');
    expect(await codeAt('engine-2', 'new')).toBe(true);
    expect(await codeAt('gone', 'new')).toBe('LOCAL_BACKUP_FAILED');
  });

  it.each([
    ['half a backup, which is cleared away', '.unfinished', { code: 'LOCAL_BACKUP_FAILED' }, []],
    ['a whole one, which counts', '', { ok: true }, ['new.kelvora-backup']],
  ])('may leave %s when its worker is killed', async (_, ending, result, left) => {
    // The worker dies in both cases, so the error says nothing about the outcome. What decides is
    // the file on the disk: one with the ending .unfinished is removed and the backup fails, one
    // under the final name is kept and the backup is a success.
    const { backUp, request, folder } = await serviceWith({
      async backupLocalWorkspace({ archivePath }) {
        await writeFile(`${archivePath}${ending}`, '');
        throw ended();
      },
    });
    expect(await backUp(request)).toMatchObject({ ...result, restarted: 'running' });
    // The folder also holds the two workspace roots, hence the filter by name.
    expect((await readdir(folder)).filter(name => name.startsWith('new'))).toEqual(left);
  });

  it('starts the programs again after a failure of any kind', async () => {
    const failing = await serviceWith({
      backupLocalWorkspace: () => engineSays('LOCAL_ENGINE_CANCELLED'),
    });
    expect(await failing.backUp(failing.request)).toEqual({
      ok: false,
      code: 'LOCAL_BACKUP_CANCELLED',
      engineCode: 'LOCAL_ENGINE_CANCELLED',
      stopped: true,
      restarted: 'running',
    });
    // The stop itself fails here, so stopped is false, but a start is tried all the same. Its
    // 'failed' is passed on in restarted and does not replace the code of the first failure.
    const stuck = await serviceWith(
      {},
      { processes: { stop: () => Promise.reject(new Error()), start: async () => 'failed' } },
    );
    expect(await stuck.backUp(stuck.request)).toMatchObject({
      code: 'LOCAL_BACKUP_WORKSPACE_BUSY',
      stopped: false,
      restarted: 'failed',
    });
  });

  it('is refused without a word while another operation runs', async () => {
    const { backUp, restore, busy, order, request } = await serviceWith();
    // Not awaited, and busy must already be true on the next line: the service has to mark itself
    // busy before its first wait, or two operations begun together could both go ahead.
    const restoring = restore({ archivePath: request.archivePath });
    expect(busy()).toBe(true);
    expect(await backUp(request)).toMatchObject({ code: 'LOCAL_BACKUP_IN_PROGRESS' });
    expect(await restore(request)).toMatchObject({ code: 'LOCAL_RESTORE_IN_PROGRESS' });
    expect((await restoring).ok).toBe(true);
    expect(busy()).toBe(false);
    // The running restore was given no listener, whereas both refused calls were. No event in the
    // list means that a refusal tells its listener nothing.
    expect(order).toEqual(['stop', 'start']);
  });
});

describe('the check of a whole backup', () => {
  it('gives way to what the person begins meanwhile', async () => {
    // This promise settles only when its signal is aborted. The caller's own controller below is
    // never aborted, so the check can end only if the service cancels it for the backup.
    const read = vi.fn<EngineFacade['checkLocalWorkspaceArchive']>(
      ({ signal }) =>
        new Promise((_, reject) => {
          const cancelled = new EngineWorkError({ code: 'LOCAL_ENGINE_CANCELLED' });
          signal?.addEventListener('abort', () => reject(cancelled));
        }),
    );
    const service = await serviceWith({ checkLocalWorkspaceArchive: read });
    const { checkBackup, backUp, request } = service;
    const checked = checkBackup(request.archivePath, new AbortController().signal);
    // The backup must begin while the engine is reading. Begun earlier, it might find no check to
    // cancel.
    await vi.waitFor(() => expect(read).toHaveBeenCalled());
    expect((await backUp(request)).ok).toBe(true);
    expect(await checked).toMatchObject({ restorable: false, code: 'LOCAL_RESTORE_CANCELLED' });
  });
});

describe('a restore', () => {
  it('updates the restored workspace before the programs open it', async () => {
    const { restore, order, request } = await serviceWith();
    // Its place in the list shows when it is called: after the switch, but before the update and
    // the start.
    const onEnded = async () => order.push('told');
    // damagedObjects is taken from proof.damaged in the engine's answer. One damaged object does
    // not make the restore fail.
    expect(await restore({ ...request, onEnded })).toEqual({
      ok: true,
      databaseFiles: 1,
      objects: 2,
      damagedObjects: 1,
      previousStoreKept: false,
      restarted: 'running',
    });
    expect(order).toEqual([
      'checking',
      'stopping',
      'stop',
      'finishing-earlier-restore',
      'switching',
      'told',
      'updating',
      'starting',
      'start',
    ]);
  });

  // Has no recovery record. Cases that use it unchanged therefore cannot be settled by comparing
  // keys.
  const head = { format: 3, archiveBytes: 9 };
  it.each<[string, string, Partial<EngineFacade>]>([
    [
      'a database alone',
      'LOCAL_RESTORE_ARCHIVE_DATABASE_ONLY',
      { inspectWorkspaceArchive: async () => ({ ...head, format: 2 }) },
    ],
    [
      'another workspace',
      'LOCAL_RESTORE_ARCHIVE_FOREIGN',
      {
        inspectWorkspaceArchive: async () => ({
          ...head,
          recoveryRecord: recordOf(randomBytes(32)),
        }),
      },
    ],
    [
      'a damaged record',
      'LOCAL_RESTORE_ARCHIVE_DAMAGED',
      { inspectWorkspaceArchive: async () => ({ ...head, recoveryRecord: RECORD.subarray(1) }) },
    ],
    [
      'a record of a later version',
      'LOCAL_RESTORE_ARCHIVE_NEWER',
      { inspectWorkspaceArchive: async () => ({ ...head, recoveryRecord: LATER_RECORD }) },
    ],
    [
      'a later format',
      'LOCAL_RESTORE_ARCHIVE_NEWER',
      { inspectWorkspaceArchive: () => engineSays('LOCAL_ENGINE_MADE_BY_NEWER_VERSION') },
    ],
    [
      'no backup at all',
      'LOCAL_RESTORE_ARCHIVE_DAMAGED',
      { inspectWorkspaceArchive: () => engineSays('ENOENT') },
    ],
    [
      'another key',
      'LOCAL_RESTORE_ARCHIVE_FOREIGN',
      {
        // Without a record the foreign key shows only when the summary is read, and the result is
        // the same code as for a record of another workspace.
        inspectWorkspaceArchive: async () => head,
        readWorkspaceArchiveSummary: () => engineSays('LOCAL_ENGINE_WRONG_KEY'),
      },
    ],
    [
      'a later schema',
      'LOCAL_RESTORE_ARCHIVE_NEWER',
      {
        readWorkspaceArchiveSummary: async () => ({
          schema: { migrationCount: 4 },
          expected: EXPECTED,
        }),
      },
    ],
    [
      'more than fits',
      'LOCAL_RESTORE_NOT_ENOUGH_SPACE',
      { workspaceRestoreSpace: () => ({ enough: false }) },
    ],
  ])('is refused for %s before anything stops', async (_, code, engine) => {
    const { restore, inspectBackup, order, request } = await serviceWith(engine);
    // The inspection and the restore must agree on the code, or a person could be offered a backup
    // that is then refused. The inspection gets no listener, so the single 'checking' below comes
    // from the restore.
    expect(await inspectBackup(request.archivePath)).toMatchObject({ restorable: false, code });
    expect(await restore(request)).toMatchObject({ code, stopped: false, restarted: null });
    expect(order).toEqual(['checking']);
  });

  it.each([
    ['was finished', completed, { ok: true, objects: 0, previousStoreKept: true }],
    ['had not begun', none, { code: 'LOCAL_RESTORE_FAILED', engineCode: ended().code }],
    ['was undone', { ...none, state: 'abandoned' as const }, { code: 'LOCAL_RESTORE_FAILED' }],
  ])('asks after a worker that died: the switch %s', async (_, outcome, result) => {
    // The first answer is for the earlier restore and lets this one begin. The answers after it
    // are what the service hears when it asks what became of the switch after the worker's death.
    const complete = vi.fn(async () => outcome).mockResolvedValueOnce(none as never);
    const upgrade = vi.fn(async () => ({ upgraded: false, applied: [], removedBackups: [] }));
    const { restore, request } = await serviceWith({
      completeLocalWorkspaceSwitch: complete,
      restoreLocalWorkspace: () => Promise.reject(ended()),
      upgradeLocalWorkspace: upgrade,
    });
    expect(await restore(request)).toMatchObject({ ...result, restarted: 'running' });
    // A finished switch put the restored workspace in place, so it is updated like after any other
    // restore; its objects count is 0, since the real counts died with the worker. In the other
    // two cases there is nothing restored to update.
    expect(upgrade).toHaveBeenCalledTimes(outcome === completed ? 1 : 0);
  });

  it('never takes the end of an earlier restore for its own', async () => {
    // The worker dies while the earlier restore is being finished. Asking again would give
    // 'completed', but that would be the earlier switch, and reporting success would claim a
    // restore that never ran.
    const complete = vi.fn(async () => completed).mockRejectedValueOnce(ended());
    const { restore, request } = await serviceWith({ completeLocalWorkspaceSwitch: complete });
    expect(await restore(request)).toMatchObject({ ok: false, code: 'LOCAL_RESTORE_FAILED' });
  });

  it.each<[string, Partial<EngineFacade>]>([
    [
      'switched',
      {
        // The engine leaves a switch pending, and the second attempt to complete it dies too. The
        // first answer, none, is used up by the step for the earlier restore.
        restoreLocalWorkspace: () => engineSays('LOCAL_ENGINE_SWITCH_PENDING'),
        completeLocalWorkspaceSwitch: vi
          .fn(() => Promise.reject(ended()))
          .mockResolvedValueOnce(none as never),
      },
    ],
    ['updated', { upgradeLocalWorkspace: () => engineSays('LOCAL_ENGINE_NO_SPACE') }],
  ])('keeps everything closed until the next start when it could not be %s', async (_, engine) => {
    const { restore, backUp, order, request } = await serviceWith(engine);
    const unfinished = { code: 'LOCAL_RESTORE_UNFINISHED', restarted: null };
    expect(await restore(request)).toMatchObject({ ...unfinished, stopped: true });
    // The state outlasts the call: later operations get the same refusal without a second stop. No
    // start appears either, since programs must not open a workspace that is half switched or not
    // yet updated.
    expect(await restore(request)).toMatchObject(unfinished);
    expect(await backUp(request)).toMatchObject(unfinished);
    expect(order.filter(word => word === 'start' || word === 'stop')).toEqual(['stop']);
  });

  it('is finished at the next start', async () => {
    const { engine, paths } = await serviceWith({
      completeLocalWorkspaceSwitch: async () => completed,
    });
    // Takes the key itself, whereas the service takes a function that returns it.
    const options = { engine, paths, installationKey: KEY };
    expect(await finishInterruptedWorkspaceRestore(options)).toEqual({
      finished: true,
      abandoned: false,
      previousStoreKept: true,
    });
  });
});
