/** What the main side loads into itself: quick looks that need neither the database nor a worker. */
import type { ArchiveHead, WorkspaceRoots } from '../../src/shared/contracts/engine-module.ts';
import type { ArchiveAmounts, ArchiveSummary } from '../../src/shared/contracts/engine-results.ts';
import { withArchive } from './archive/archive-frames.ts';
import { readSummary } from './archive/archive-reader.ts';
import { isEnough, measureSpace, restoreNeeds } from './workspace/disk-space.ts';

export { inspectLocalWorkspace, localDatabaseExists } from './workspace/workspace-folders.ts';

/**
 * Asks for no key, since it passes on only what opening the archive gives. Without a recovery
 * record the member is left out altogether, not set to undefined.
 */
export function inspectWorkspaceArchive(archivePath: string): Promise<ArchiveHead> {
  return withArchive(archivePath, async ({ format, recoveryRecord, archiveBytes }) =>
    Object.freeze({ format, archiveBytes, ...(recoveryRecord ? { recoveryRecord } : {}) }),
  );
}

/**
 * Unlike the head, the summary needs the backup key.
 */
export function readWorkspaceArchiveSummary(
  archivePath: string,
  backupKey: Uint8Array,
): Promise<ArchiveSummary> {
  return withArchive(archivePath, archive => readSummary(archive, backupKey));
}

export function workspaceRestoreSpace(
  options: WorkspaceRoots & { readonly expected: ArchiveAmounts },
): { readonly enough: boolean } {
  // Measured at the moment of the call, with nothing set aside, so a restore puts its needs to
  // `withinSpace` again. The expected amounts are taken as given.
  return { enough: isEnough(measureSpace(restoreNeeds(options, options.expected))) };
}
