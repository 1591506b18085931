import { wipe } from '../../../shared/secret-bytes.ts';
import {
  type ForeignBackup,
  readForeignBackup,
  restoreForeignBackup,
} from '../backup/first-restore.ts';
import {
  causeOf,
  RESTORE_CODES,
  WorkspaceOperationError,
} from '../backup/workspace-backup-errors.ts';
import { offersFirstRestore } from '../cards/local-window-view.ts';
import { openWithRecoveryKey } from '../vault/recovery/recovery-record.ts';
import { type ApplicationCore, codeOf } from './application-core.ts';
import { refusalOf, showOperation, tellEnded } from './operations/shown-operation.ts';
import type { StatePatch } from './state-store.ts';

export type FirstRestore = ReturnType<typeof createFirstRestoreFlow>;

/**
 * Brings the workspace of another computer here from its backup, in place of one that nobody has
 * begun to use: the backup is chosen, its recovery key typed, and the program starts again with it.
 */
export function createFirstRestoreFlow(core: ApplicationCore) {
  const { options, folders, store, made, stopping } = core;
  let chosen: ForeignBackup | null = null;

  /** Without its database a workspace looks like a first run, and the database may come back. */
  const refusalHere = () =>
    made.installation?.neverBound() ? null : ('LOCAL_RESTORE_TARGET_NOT_EMPTY' as const);

  async function read(archivePath: string): Promise<ForeignBackup> {
    const { engine } = made;
    const refused = refusalHere();
    if (refused !== null) throw new WorkspaceOperationError(refused);
    if (!engine) throw new Error('The start has not come this far.');
    return readForeignBackup({ engine: engine.engine, local: folders.local }, archivePath);
  }

  function forget(change: StatePatch = {}) {
    chosen = null;
    store.set({ firstRestore: false, lastError: null, ...change });
  }

  async function restoreChosen(backup: ForeignBackup, recoveryKey: string) {
    const { engine, chain, access } = made;
    const result = await showOperation(core, 'restore', async request => {
      if (!engine || !access) throw new Error('The start has not come this far.');
      // The account would otherwise keep a computer that no longer knows of it.
      const released = await access.releaseFirstRunSignIn();
      if (!released.ok) return released;
      const refusal = await restoreForeignBackup(
        {
          engine: engine.engine,
          chain,
          keyStore: options.keyStore,
          local: folders.local,
          platform: options.platform,
        },
        backup,
        recoveryKey,
        request,
      );
      return refusal === null ? { ok: true } : { ok: false, code: refusal };
    });
    if (!result.ok) {
      await tellEnded(core, result);
      forget({ operation: null });
      // Its card stays to the end: the workspace behind it is one that the next start replaces.
    } else if (!stopping()) options.restart();
  }

  async function restoreWithKey(recoveryKey: string): Promise<void> {
    if (!chosen || store.current().operation) return;
    store.set({ lastError: null });
    try {
      wipe(openWithRecoveryKey(chosen.record, recoveryKey));
    } catch (error) {
      store.set({ lastError: Object.freeze({ code: codeOf(error) }) });
      return;
    }
    await restoreChosen(chosen, recoveryKey);
  }

  const offered = () => offersFirstRestore(store.current());

  return Object.freeze({
    offered,

    async inspect(archivePath: string) {
      const code = await read(archivePath).then(
        () => null,
        error => causeOf(error, RESTORE_CODES).code,
      );
      // Only the recovery key opens what tells when it was made.
      return { restorable: code === null, code, madeAt: null };
    },

    async choose(archivePath: string): Promise<void> {
      try {
        chosen = await read(archivePath);
        store.set({ firstRestore: true, lastError: null });
      } catch (error) {
        store.set({ result: refusalOf('restore', causeOf(error, RESTORE_CODES).code) });
      }
    },

    operations: Object.freeze({
      firstRestoreOffered: offered,
      /** Why no backup of another computer may be brought here; told before one is chosen. */
      firstRestoreRefusal: refusalHere,
      restoreWithKey,
      leaveFirstRestore: () => forget(),
    }),
  });
}
