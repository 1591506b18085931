import type { Version } from './version.ts';

export const UPDATE_CHANNELS = ['stable', 'beta', 'test'] as const;
export type UpdateChannel = (typeof UPDATE_CHANNELS)[number];

/** What the feed offers on one channel. All times here are in milliseconds since 1970. */
export interface UpdateManifest {
  readonly product: 'kelvora-local';
  readonly channel: UpdateChannel;
  readonly sequence: number;
  readonly issuedAt: number;
  readonly expiresAt: number;
  readonly releases: readonly Release[];
  readonly withdrawn: readonly Withdrawal[];
}

export interface Release {
  readonly version: Version;
  /** The lowest installed version from which this one may be installed. */
  readonly minimumVersion: Version | null;
  readonly notes: ReleaseNotes | null;
  readonly files: readonly UpdateFile[];
  readonly releasedAt: number;
}

/** One short line in each language. */
export interface ReleaseNotes {
  readonly he: string;
  readonly en: string;
  readonly ar: string;
}

export interface UpdateFile {
  readonly platform: string;
  readonly arch: string;
  readonly kind: string;
  /** Below the feed's path prefix. */
  readonly path: string;
  readonly size: number;
  /** In base64, as digests are compared. */
  readonly sha512: string;
  /** The certificates that may sign this file; null where the platform's files carry none. */
  readonly signer: { readonly thumbprints: readonly string[] } | null;
}

export interface Withdrawal {
  readonly version: Version;
  readonly reason: string;
}
