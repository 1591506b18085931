import type { CertificateKeyPair } from '../certificate/installation-certificate.ts';
import type { KeyStore } from '../key-store.ts';
import type { RecoveryStatus } from '../recovery/recovery-files.ts';
import type { VaultFolder } from './vault-files.ts';

export interface CertificateMaterial {
  readonly pem: string;
  readonly privateKeyPem: string;
  readonly keyPair: CertificateKeyPair;
  /** What the page session trusts in place of any authority. */
  readonly pin: string;
  readonly notAfter: Date;
}

export interface NewRecoveryKey {
  /** The text that the person writes down. */
  readonly recoveryKey: string;
  readonly recordId: string;
}

/** The recovery key operations of an open installation; those that wait run one at a time. */
export interface RecoveryKeys {
  /** The recovery key that the opening made, once; null afterwards or when it made none. */
  takeNewRecoveryKey(): NewRecoveryKey | null;
  status(): RecoveryStatus;
  /** Makes a new recovery key; once it is confirmed, every earlier one is useless. */
  createRecoveryKey(): Promise<NewRecoveryKey>;
  /** Rejects with a `LocalShellError` unless the typed key opens this installation. */
  checkRecoveryKey(typed: unknown): Promise<void>;
  /** The person has confirmed the recovery key of this record. */
  acknowledgeRecoveryKey(recordId: unknown): Promise<void>;
  /** What a workspace backup carries so that the recovery key opens it anywhere. */
  recoveryRecordBytes(): Uint8Array | null;
}

/**
 * Whether a workspace may be begun without a proof. Its files may only have been put aside: whoever
 * begins another one under the same key could choose a PIN there and then put them back.
 */
export interface FirstBinding {
  /** No workspace was ever bound to an account under this installation's key. */
  neverBound(): boolean;
  noteBound(): Promise<void>;
}

/** An open installation: holds its key for the rest of the run. */
export interface InstallationVault extends RecoveryKeys, FirstBinding {
  readonly installationId: string;
  readonly keyId: string;
  /** This opening made the installation. */
  readonly created: boolean;
  /** Owned by the vault; `dispose` wipes it. */
  readonly installationKey: Uint8Array;
  readonly certificate: CertificateMaterial;
  readonly events: readonly VaultEvent[];
  dispose(): void;
}

/** What every step of an opening works with. */
export interface VaultOpening {
  readonly files: VaultFolder;
  readonly keyStore: KeyStore;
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
      readonly reason: string;
    };
