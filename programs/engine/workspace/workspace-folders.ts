import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import type {
  WorkspaceContents,
  WorkspaceRoots,
} from '../../../src/shared/contracts/engine-module.ts';
import { safely } from '../../../src/shared/guarded.ts';
import { EngineError } from '../engine-error.ts';

/** The database has a folder of its own, because its journal lies beside it and moves with it. */
export const databaseFolder = (root: string) => join(root, 'database');
export const DATABASE_FILE = 'workspace.db';
export const databasePath = (root: string) => join(databaseFolder(root), DATABASE_FILE);

export const BACKUP_NOTE = 'backup-under-way';
export const SWITCH_RECORD = 'restore-under-way';
/** Stands there from the moment a restore is decided until it has taken its place. */
export const switchRecordPath = (root: string) => join(root, SWITCH_RECORD);
/** Takes its place when the restore has, until the main side has surely heard of it. */
export const switchedPath = (root: string) => join(root, 'restore-finished');

/** In a restored folder, the id of its restore; no part of the workspace. */
export const RESTORE_MARK = '.restored';

export function localDatabaseExists(root: string): boolean {
  return existsSync(databasePath(root));
}

export function inspectLocalWorkspace({ root, fileStoreRoot }: WorkspaceRoots): WorkspaceContents {
  return Object.freeze({
    database: localDatabaseExists(root),
    switchPending: existsSync(switchRecordPath(root)),
    // The application makes the empty folder at every start, so the folder alone says nothing.
    fileStore: safely(() => readdirSync(fileStoreRoot).length > 0, false),
  });
}

/** Until a decided restore has taken its place, nothing may open the workspace. */
export function requireNoSwitch(root: string): void {
  if (existsSync(switchRecordPath(root))) throw new EngineError('LOCAL_ENGINE_SWITCH_PENDING');
}
