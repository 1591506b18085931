import type { AcceptedManifest } from '../feed/update-state.ts';
import type { Release, UpdateFile } from '../signed/update-manifest.ts';

/** Which of the feed's files fit this computer. */
export type UpdateTarget = Pick<UpdateFile, 'platform' | 'arch' | 'kind'>;

export type UpdateDecision = UpdateOffer | NoUpdate;

export interface UpdateOffer extends Decided {
  readonly outcome: 'offer';
  readonly release: Release;
  /** The release's file for this computer. */
  readonly file: UpdateFile;
}

export interface NoUpdate extends Decided {
  readonly outcome: 'none';
}

interface Decided {
  /** Why the installed version was withdrawn, as a code. */
  readonly installedWithdrawn: string | null;
  /** What to remember, so that the feed can't go back behind it. */
  readonly record: AcceptedManifest;
  /** What was remembered could not be relied on. */
  readonly recordReset: boolean;
}
