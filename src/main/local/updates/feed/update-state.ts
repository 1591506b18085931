import type { UpdateChannel } from '../signed/update-manifest.ts';

/** What this computer has accepted, by channel: the feed can't be turned back behind it. */
export interface UpdateState {
  readonly channels: { readonly [Channel in UpdateChannel]?: AcceptedManifest };
}

export interface AcceptedManifest {
  readonly manifestIssuedAtMs: number;
  readonly manifestDigest: string;
  readonly manifestSequence: number;
  /** Null, as its digest, where the check used no freshness statement. */
  readonly timestampIssuedAtMs: number | null;
  readonly timestampDigest: string | null;
  readonly keySetDigest: string;
  /** In ascending order of their versions. */
  readonly withdrawn: readonly { readonly version: string; readonly reason: string }[];
  readonly acceptedAtMs: number;
}
