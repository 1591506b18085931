/*
 * Maps the name of each operation to the code that carries it out. Settings and secrets arrive
 * unchecked; `required` turns them into typed members or throws, and the work is then handed to
 * the functions for backup, restore, upgrade and archives. Operations that change the workspace
 * run inside `whileLocked`, and so does the backup, which needs it to stand still. Summing up a
 * chain, checking an archive and estimating a backup take no lock.
 */
import type { EngineOperation } from '../../../src/shared/contracts/engine-work.ts';
import { SECRET_BYTES } from '../../../src/shared/contracts/local-constants.ts';
import {
  bytesOf,
  type Fields,
  hexOf,
  isBytes,
  isRecord,
  readMembers,
  record,
  type Shape,
  text,
  whole,
} from '../../../src/shared/strict-read.ts';
import { withArchive } from '../archive/archive-frames.ts';
import { readArchive } from '../archive/archive-reader.ts';
import { measureLinkedFiles } from '../archive/linked-files.ts';
import { readMigrationChain } from '../database/migrations.ts';
import { EngineError } from '../engine-error.ts';
import { completeSwitch, hasBegunRestore, isSwitched } from '../workspace/restore-switch.ts';
import { clearUnfinishedBackup, hasUnfinishedBackup } from '../workspace/unfinished-backup.ts';
import { START_WAIT_MS, whileLocked } from '../workspace/workspace-lock.ts';
import { backUp, estimateBackup } from './back-up.ts';
import { restore } from './restore.ts';
import { upgradeDatabase, upgradeWorkspace } from './upgrade.ts';
import type { WorkContext } from './work-context.ts';

type Operation = (settings: Fields, secrets: Fields, work: WorkContext) => Promise<object>;

/**
 * At least one character, at most 32,768, and no NUL.
 */
const isPath = text(32_768, { pattern: /^[^\0]+$/ });
const isKey = bytesOf(SECRET_BYTES);
const isChain = record({ migrationsRoot: isPath, chainSha256: hexOf(32) });

const KEYS = { database: isKey, backup: isKey };
const ROOTS = { root: isPath, fileStoreRoot: isPath };
const RECOVERY = { recoveryRecord: isBytes };

/** What the main side may ask of the worker. Each works alone on the workspace while it runs. */
export const OPERATIONS: Readonly<Record<EngineOperation, Operation>> = Object.freeze({
  async 'chain-summary'(settings) {
    const { migrationsRoot } = required(settings, { migrationsRoot: isPath });
    const { migrations, sha256 } = await readMigrationChain(migrationsRoot);
    // A chain without migrations still gets a string as lastMigration, so the answer keeps its
    // shape.
    return {
      migrationCount: migrations.length,
      chainSha256: sha256,
      lastMigration: migrations.at(-1)?.name ?? '',
    };
  },
  async 'upgrade-workspace'(settings, secrets, work) {
    const form = { ...ROOTS, backupFolder: isPath, chain: isChain };
    const given = required(settings, form, { ...RECOVERY, keepBackups: whole(0) });
    // Checked before the lock is asked for, so a malformed request fails at once instead of after
    // a wait.
    const keys = required(secrets, KEYS);
    return whileLocked(given.root, () => upgradeWorkspace(given, keys, work), {
      waitMs: START_WAIT_MS,
      // It is most likely an earlier run's worker that holds the workspace, in the same update.
      onWait: () => work.phase('migrating'),
    });
  },
  async 'upgrade-database'(settings, secrets, work) {
    const form = { root: isPath, backupPath: isPath, chain: isChain };
    // The request says backupPath where `upgradeDatabase` expects archivePath; the other members
    // pass through as they are.
    const { backupPath, ...given } = required(settings, form, RECOVERY);
    const keys = required(secrets, KEYS);
    return whileLocked(given.root, () =>
      upgradeDatabase({ ...given, archivePath: backupPath }, keys, work),
    );
  },
  async 'complete-switch'(settings, _, work) {
    const given = required(settings, ROOTS);
    // Without a lock: a start that has to wait for one does so in its update, which tells of it.
    if ((await isSwitched(given)) && !(await hasUnfinishedBackup(given.root))) {
      return { state: 'none', previousStoreKept: false };
    }
    const complete = async () => {
      await clearUnfinishedBackup(given.root);
      // Killed before it changed anything: nobody was told that it came to nothing.
      const brokeOff = await hasBegunRestore(given);
      // Whether a restore had begun has to be asked before this call, which may change what that
      // question looks at.
      const outcome = await completeSwitch(given, work.step);
      // brokeOff is added only when it is true and nothing was switched. A restore that is
      // completed here reports its own state without it.
      return outcome.state === 'none' && brokeOff ? { ...outcome, brokeOff } : outcome;
    };
    // With goOn the wait for the lock can be stopped too.
    return whileLocked(given.root, complete, { waitMs: START_WAIT_MS, goOn: work.goOn });
  },
  async 'back-up'(settings, secrets, work) {
    const optional = { ...RECOVERY, account: isRecord };
    // fileStoreRoot is required here, so this operation makes whole backups, never database-only
    // ones. Of `account` only its being a record is checked.
    const given = required(settings, { ...ROOTS, archivePath: isPath }, optional);
    const keys = required(secrets, KEYS);
    return whileLocked(given.root, () => backUp(given, keys, work));
  },
  async restore(settings, secrets, work) {
    // Without a chain the restored database is not migrated.
    const given = required(settings, { ...ROOTS, archivePath: isPath }, { chain: isChain });
    // Without the fileStorage key the restored files are not opened, and the answer's proof is
    // null.
    const keys = required(secrets, KEYS, { fileStorage: isKey });
    return whileLocked(given.root, () => restore(given, keys, work));
  },
  // Reads the archive through with the backup key and touches no workspace, hence no lock.
  async 'check-archive'(settings, secrets, { goOn, bytes }) {
    const { archivePath } = required(settings, { archivePath: isPath });
    const { backup } = required(secrets, { backup: isKey });
    return withArchive(archivePath, async archive => {
      const read = await readArchive(archive, backup, { goOn, onBytes: bytes });
      const linked = await measureLinkedFiles(archivePath, read.summary, { goOn });
      // Files that lie beside the archive are not among the objects read from it, so their own
      // count takes that place.
      return linked ? { ...read, objects: linked.files } : read;
    });
  },
  async 'estimate-backup'(settings, _, work) {
    return estimateBackup(required(settings, { ...ROOTS, archivePath: isPath }), work);
  },
});

/**
 * Any member that doesn't fit its form gives the same error code, which doesn't tell which one it
 * was.
 */
function required<Required extends Shape, Optional extends Shape = Record<never, never>>(
  value: unknown,
  form: Required,
  optional?: Optional,
) {
  const members = readMembers(value, form, optional);
  if (members === null) throw new EngineError('LOCAL_ENGINE_REQUEST_INVALID');
  return members;
}
