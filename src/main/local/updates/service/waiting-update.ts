import type { UpdateFile } from '../signed/update-manifest.ts';

/** An installer on the disk, whose size and digest were checked in this run. */
export interface PendingFile {
  readonly version: string;
  readonly file: UpdateFile;
  readonly path: string;
}

/** What the newest accepted check says. */
export interface LatestOffer {
  /** Nothing is installed on its word from then on. */
  readonly validUntil: number;
  /** Null: there is nothing newer. */
  readonly offered: Omit<PendingFile, 'path'> | null;
}

/** The update that waits to be installed; whoever installs it asks and changes it here alone. */
export interface WaitingUpdate {
  pending(): PendingFile | null;
  /** Before the first accepted check of this run, what was remembered with the pending file. */
  latestOffer(): LatestOffer | null;
  /** The newest check still offers the pending file. */
  readyToInstall(): boolean;
  /** How often the version's installer was started. */
  attemptsFor(version: string): number;
  /** Resolves once the attempt stands on the disk; false: it couldn't be written there. */
  countAttempt(version: string): Promise<boolean>;
  /** Its file is the caller's to remove. A digest given here is never downloaded again. */
  forgetPending(refusedSha512?: string): Promise<void>;
}
