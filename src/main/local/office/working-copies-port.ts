import type { Outcome } from '../../../shared/coded-error.ts';

/**
 * The workspace's documents that lie open in the person's own editors. Each is an ordinary file
 * that the backend program wrote and will remove; here it is opened, watched and told about.
 * Nothing throws for an input that is refused.
 */
export interface WorkingCopies {
  /** Saves, releases and disappearances of copies, while the workspace is open. */
  onNotice(listener: (notice: WorkingCopyNotice) => void): () => void;
  onCoverNotice(listener: (notice: WorkspaceCoverNotice) => void): () => void;
  /** While it is true no copy is opened, watched or told about. */
  coverHeld(): boolean;
  workspaceChanged(unlocked: boolean): void;

  /** The path is the copy's folder and name below the working root; the deadline is elapsed time. */
  open(copyId: string, relativePath: string, deadlineAtMs: number): Promise<OpenedCopy>;
  /** Whether an editor still holds the copy: null where the computer doesn't tell. */
  probe(copyId: string, relativePath: string): Promise<ProbedCopy>;
  /** The backend program is done with the copy, which may be unknown here. */
  close(copyId: string): Promise<void>;
  /** For good; the copies still open are found again at the next start. */
  stop(): Promise<void>;
}

export interface WorkingCopyNotice {
  readonly kind: 'working-copy-saved' | 'working-copy-released' | 'working-copy-gone';
  readonly copyId: string;
}

export interface WorkspaceCoverNotice {
  readonly kind: 'workspace-cover';
  readonly state: 'covered' | 'uncovered';
}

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
