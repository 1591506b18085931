import type { ArchiveAmounts, ArchiveSummary } from './engine-results.ts';

/** Where the workspace lies: its database's folder and its files' folder. */
export type WorkspaceRoots = Readonly<{ root: string; fileStoreRoot: string }>;

/** What opens the database and the workspace's backups. */
export type EngineKeys = Readonly<{ database: Uint8Array; backup: Uint8Array }>;

export type WorkspaceContents = Readonly<{
  database: boolean;
  /** A restore was committed and has not taken its place yet. */
  switchPending: boolean;
  fileStore: boolean;
}>;

export type ArchiveHead = Readonly<{
  format: number;
  recoveryRecord?: Uint8Array;
  archiveBytes: number;
}>;

/**
 * The engine's quick operations, which the main side runs in its own process. A failure carries
 * the engine's code in `code`.
 */
export interface EngineModule {
  localDatabaseExists(root: string): boolean;
  inspectLocalWorkspace(roots: WorkspaceRoots): WorkspaceContents;
  inspectWorkspaceArchive(archivePath: string): Promise<ArchiveHead>;
  readWorkspaceArchiveSummary(archivePath: string, backupKey: Uint8Array): Promise<ArchiveSummary>;
  workspaceRestoreSpace(
    options: WorkspaceRoots & { readonly expected: ArchiveAmounts },
  ): Readonly<{ enough: boolean }>;
}
