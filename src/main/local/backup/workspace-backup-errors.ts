/*
 * Turns whatever a backup or a restore throws into one code from a fixed list, together with the
 * engine's own code where there is one. The list is the message table, whose keys make the code
 * type, so each code has a text. `causeOf` keeps the codes that were already chosen and looks the
 * others up in the table its caller passes, since the same engine code is called differently in a
 * backup and in a restore.
 */
import { codedError, codeOf } from '../../../shared/coded-error.ts';
import { isCode } from '../../../shared/strict-read.ts';
import { isLocalShellError, type LocalShellCode } from '../vault/shell-error.ts';

/** The errors' own texts; the windows say each code in the person's language. */
const WORKSPACE_OPERATION_MESSAGES = Object.freeze({
  LOCAL_BACKUP_NO_RECOVERY_KEY:
    'This workspace has no recovery key yet. A backup without one could never be restored on another computer, so none was made. Make a recovery key first.',
  LOCAL_BACKUP_TARGET_EXISTS:
    'A file already exists where the backup was to be saved. Nothing was changed; choose another name.',
  LOCAL_BACKUP_TARGET_INSIDE_WORKSPACE:
    'A backup cannot be saved inside the workspace it holds. Nothing was changed; choose another folder.',
  LOCAL_BACKUP_NOT_ENOUGH_SPACE:
    'There is not enough free space where the backup was to be saved. Nothing was changed.',
  LOCAL_BACKUP_CANCELLED: 'The backup was cancelled. The workspace is exactly as it was.',
  LOCAL_BACKUP_WORKSPACE_BUSY:
    'The workspace could not be stopped for the backup. Nothing was changed.',
  LOCAL_BACKUP_IN_PROGRESS: 'Another backup or restore is already running.',
  LOCAL_BACKUP_FAILED: 'The backup could not be made. The workspace is exactly as it was.',
  LOCAL_RESTORE_ARCHIVE_FOREIGN:
    'This backup belongs to another Vimra Local workspace. Nothing was changed.',
  LOCAL_RESTORE_ARCHIVE_DAMAGED:
    'This backup is damaged or incomplete, so it cannot be restored. Nothing was changed.',
  LOCAL_RESTORE_ARCHIVE_DATABASE_ONLY:
    'This is an older backup of the database alone, without the files, so it cannot restore the whole workspace. Nothing was changed.',
  LOCAL_RESTORE_ARCHIVE_NEWER:
    'This backup was made by a newer version of Vimra Local. Update the application and try again. Nothing was changed.',
  LOCAL_RESTORE_ARCHIVE_UNKNOWN_SCHEMA:
    'This backup holds a database this version of Vimra Local does not recognise, so it was not restored. Nothing was changed.',
  LOCAL_RESTORE_ARCHIVE_OTHER_ENGINE:
    'This backup was made with another release of the database engine, which this version of Vimra Local cannot read. Nothing was changed.',
  LOCAL_RESTORE_NO_RECOVERY_RECORD:
    'This backup carries no recovery information, so it cannot be opened on another computer. Nothing was changed.',
  LOCAL_RESTORE_RECORD_MISMATCH:
    'The recovery information inside this backup does not belong to this backup. Nothing was changed.',
  LOCAL_RESTORE_TARGET_NOT_EMPTY:
    'This computer already holds a Vimra Local workspace, so another one cannot be restored over it here. Nothing was changed.',
  LOCAL_RESTORE_NOT_ENOUGH_SPACE:
    'There is not enough free space on this computer to restore this backup. Nothing was changed.',
  LOCAL_RESTORE_FILES_KEY_REJECTED:
    'The files in this backup were made under another key and could never be opened here. Nothing was changed.',
  LOCAL_RESTORE_CANCELLED:
    'The restore was cancelled before it changed anything. The workspace is exactly as it was.',
  LOCAL_RESTORE_WORKSPACE_BUSY:
    'The workspace could not be stopped for the restore. Nothing was changed.',
  LOCAL_RESTORE_IN_PROGRESS: 'Another backup or restore is already running.',
  LOCAL_RESTORE_UNFINISHED:
    'The restore was committed but could not finish just now. It finishes the next time Vimra Local starts; nothing can open the workspace until then.',
  LOCAL_RESTORE_FAILED: 'The restore could not be completed. The workspace is exactly as it was.',
});

/**
 * A new message makes a new code, and a misspelt code on the right side of the tables below does
 * not compile.
 */
export type WorkspaceOperationCode = keyof typeof WORKSPACE_OPERATION_MESSAGES;

export class WorkspaceOperationError extends codedError(
  'WorkspaceOperationError',
  WORKSPACE_OPERATION_MESSAGES,
) {
  /**
   * Null where the engine gave no code, as when `recordInBackup` itself refuses a backup of the
   * database alone.
   */
  readonly engineCode: string | null;

  constructor(code: WorkspaceOperationCode, engineCode: string | null = null) {
    super(code);
    this.engineCode = engineCode;
  }
}

/** Why an operation was refused, and what the engine said to it. */
export type Cause = Readonly<{
  /**
   * Codes of the vault come through unchanged, so whoever compares this must expect both families.
   */
  code: WorkspaceOperationCode | LocalShellCode;
  /**
   * Kept because several engine codes share one code: both `LOCAL_ENGINE_SCHEMA_NEWER` and
   * `LOCAL_ENGINE_MADE_BY_NEWER_VERSION` become `LOCAL_RESTORE_ARCHIVE_NEWER`.
   */
  engineCode: string | null;
}>;

/** How one operation calls what the engine refuses; any other failure is its fallback. */
interface CodeTable {
  /**
   * The keys are plain strings that the compiler does not check: a misspelt engine code silently
   * ends in the fallback.
   */
  readonly codes: Readonly<Record<string, WorkspaceOperationCode>>;
  /**
   * Its text says that the workspace is exactly as it was, so an engine code after which that may
   * be untrue needs its own row, as `LOCAL_ENGINE_SWITCH_PENDING` has.
   */
  readonly fallback: WorkspaceOperationCode;
}

/**
 * A locked database and a file store in use are one thing to the person: the workspace is busy.
 */
export const BACKUP_CODES: CodeTable = Object.freeze({
  fallback: 'LOCAL_BACKUP_FAILED',
  codes: Object.freeze({
    LOCAL_ENGINE_NO_SPACE: 'LOCAL_BACKUP_NOT_ENOUGH_SPACE',
    LOCAL_ENGINE_CANCELLED: 'LOCAL_BACKUP_CANCELLED',
    LOCAL_ENGINE_ALREADY_EXISTS: 'LOCAL_BACKUP_TARGET_EXISTS',
    LOCAL_ENGINE_LOCKED: 'LOCAL_BACKUP_WORKSPACE_BUSY',
    LOCAL_ENGINE_FILE_STORE_IN_USE: 'LOCAL_BACKUP_WORKSPACE_BUSY',
  }),
});

/**
 * The row that leads to `LOCAL_RESTORE_UNFINISHED` steers more than a text: `settleFailure` asks
 * the switch again because of it, and while it is the final result no further backup or restore
 * may begin.
 */
export const RESTORE_CODES: CodeTable = Object.freeze({
  fallback: 'LOCAL_RESTORE_FAILED',
  codes: Object.freeze({
    LOCAL_ENGINE_WRONG_KEY: 'LOCAL_RESTORE_ARCHIVE_FOREIGN',
    LOCAL_ENGINE_ARCHIVE_INVALID: 'LOCAL_RESTORE_ARCHIVE_DAMAGED',
    LOCAL_ENGINE_ARCHIVE_DATABASE_ONLY: 'LOCAL_RESTORE_ARCHIVE_DATABASE_ONLY',
    LOCAL_ENGINE_SCHEMA_NEWER: 'LOCAL_RESTORE_ARCHIVE_NEWER',
    LOCAL_ENGINE_MADE_BY_NEWER_VERSION: 'LOCAL_RESTORE_ARCHIVE_NEWER',
    LOCAL_ENGINE_SCHEMA_DIVERGED: 'LOCAL_RESTORE_ARCHIVE_UNKNOWN_SCHEMA',
    LOCAL_ENGINE_VERSION_MISMATCH: 'LOCAL_RESTORE_ARCHIVE_OTHER_ENGINE',
    LOCAL_ENGINE_NO_SPACE: 'LOCAL_RESTORE_NOT_ENOUGH_SPACE',
    // Where not even a key could be written, before the engine measured anything.
    ENOSPC: 'LOCAL_RESTORE_NOT_ENOUGH_SPACE',
    LOCAL_ENGINE_CANCELLED: 'LOCAL_RESTORE_CANCELLED',
    LOCAL_ENGINE_LOCKED: 'LOCAL_RESTORE_WORKSPACE_BUSY',
    LOCAL_ENGINE_FILE_STORE_IN_USE: 'LOCAL_RESTORE_WORKSPACE_BUSY',
    LOCAL_ENGINE_SWITCH_PENDING: 'LOCAL_RESTORE_UNFINISHED',
    LOCAL_ENGINE_FILE_STORE_KEY_REJECTED: 'LOCAL_RESTORE_FILES_KEY_REJECTED',
  }),
});

/**
 * With `LOCAL_ENGINE_CANCELLED`, the backup table gives `LOCAL_BACKUP_CANCELLED` and the restore
 * table `LOCAL_RESTORE_CANCELLED`.
 */
export function causeOf(error: unknown, { codes, fallback }: CodeTable): Cause {
  // Must come before the lookup: a code such as `LOCAL_RESTORE_ARCHIVE_DATABASE_ONLY` is no key of
  // the table and would end as the fallback.
  if (error instanceof WorkspaceOperationError) {
    return { code: error.code, engineCode: error.engineCode };
  }
  if (isLocalShellError(error)) return { code: error.code, engineCode: null };
  const engineCode = engineCodeOf(error);
  // The engine's code is kept even when no row names it, so the fallback does not hide what
  // happened.
  return { code: (engineCode !== null && codes[engineCode]) || fallback, engineCode };
}

/**
 * Takes any thrown value. Used alone where the caller has settled the code itself and only wants
 * the engine's beside it, as `updateRestored` does.
 */
export function engineCodeOf(error: unknown): string | null {
  const code = codeOf(error, null);
  return isCode(code) ? code : null;
}
