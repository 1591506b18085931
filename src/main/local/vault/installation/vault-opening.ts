/*
 * Declares the folder, key store, clock and event sink that the steps of an opening share, and the
 * events they report through `note`.
 */
import type { KeyStore } from '../key-store.ts';
import type { VaultFolder } from './vault-files.ts';

/** What every step of an opening works with. */
export interface VaultOpening {
  readonly files: VaultFolder;
  readonly keyStore: KeyStore;
  /**
   * Milliseconds since the epoch, as `new Date` takes them.
   */
  readonly now: () => number;
  readonly note: (event: VaultEvent) => void;
}

export type VaultEvent =
  | { readonly kind: 'stale-temporary-files-removed'; readonly count: number }
  | {
      readonly kind:
        | 'installation-created'
        | 'recovery-key-created'
        | 'certificate-key-created'
        | 'installation-adopted'
        | 'installation-record-rebuilt'
        | 'retired-request-secret-removed';
    }
  | {
      readonly kind:
        | 'recovery-key-replaced'
        | 'certificate-key-replaced'
        | 'certificate-issued'
        | 'retired-request-secret-not-removed';
      /**
       * A short code such as 'absent' or 'wrong-key-type', saying why the earlier thing was not
       * kept.
       */
      readonly reason: string;
    };
