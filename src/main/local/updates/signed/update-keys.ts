import type { KeyObject } from 'node:crypto';

export interface UpdateKey {
  /** The SHA-256 of the public key in its DER form, in hexadecimal. */
  readonly keyId: string;
  readonly publicKey: KeyObject;
}

export interface UpdateKeySet {
  readonly keys: readonly UpdateKey[];
  readonly digest: string;
}

/** Whom this build believes: the keys that sign manifests, and those that say which is current. */
export interface UpdateTrustRoot {
  readonly release: UpdateKeySet;
  /** Null where the feed makes no freshness statements. */
  readonly freshness: UpdateKeySet | null;
  /** Another one makes what was accepted under it worth nothing. */
  readonly digest: string;
}
