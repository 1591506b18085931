import type { UpdateTrustRoot } from '../signed/update-keys.ts';
import type { LocalUpdateCode } from '../update-error.ts';
import type { UpdateFeed } from './feed-addresses.ts';

/** The channels that a build may follow. */
export const LOCAL_UPDATE_BUILD_CHANNELS = ['stable', 'test'] as const;

/** What this build says of its updates, all of it usable, or why it never updates itself. */
export type UpdateBuild = UsableUpdateBuild | UpdateBuildOff;

export interface UsableUpdateBuild {
  readonly on: true;
  readonly channel: (typeof LOCAL_UPDATE_BUILD_CHANNELS)[number];
  /** Notices of a test build say so. */
  readonly test: boolean;
  readonly feed: UpdateFeed;
  readonly trust: UpdateTrustRoot;
  readonly sequenceFloor: number;
  readonly downloadPage: string;
  readonly publisher: UpdatePublisher;
  readonly testCertificateSha256: string | null;
}

export interface UpdateBuildOff {
  readonly on: false;
  readonly code: 'off' | LocalUpdateCode;
  readonly detail: string | null;
}

/** Who signs the installers for Windows. */
export interface UpdatePublisher {
  readonly commonName: string;
  readonly organization: string;
  readonly country: string;
}
