import type { Outcome } from '../../../shared/coded-error.ts';
import type { createWorkingCopies } from './working-copies.ts';

/**
 * The workspace's documents that lie open in the person's own editors. Each is an ordinary file
 * that the backend program wrote and will remove; here it is opened, watched and told about.
 * Nothing throws for an input that is refused.
 */
export type WorkingCopies = ReturnType<typeof createWorkingCopies>;

export type OpenedCopy = Outcome<
  /** Whether the computer's own backups leave the copies out: null where they need not be told. */
  { readonly backupExcluded: boolean | null },
  | 'LOCAL_FILES_FAILED'
  | 'LOCAL_FILES_PATH_REFUSED'
  /** No program took the copy: unless one had it before, it may be removed at once. */
  | 'LOCAL_FILES_NO_PROGRAM'
>;

export type ProbedCopy = Outcome<
  { readonly held: boolean | null },
  'LOCAL_FILES_FAILED' | 'LOCAL_FILES_PATH_REFUSED'
>;
