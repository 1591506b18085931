import type { KeyObject } from 'node:crypto';
import type { RecoveryState } from '../recovery/recovery-record.ts';

export interface CertificateMaterial {
  readonly pem: string;
  readonly privateKeyPem: string;
  readonly keyPair: CertificateKeyPair;
  /** What the page session trusts in place of any authority. */
  readonly pin: string;
  readonly notAfter: Date;
}

export interface CertificateKeyPair {
  readonly publicKey: KeyObject;
  readonly privateKey: KeyObject;
}

export interface NewRecoveryKey {
  /** The text that the person writes down. */
  readonly recoveryKey: string;
  readonly recordId: string;
}

export interface RecoveryStatus {
  readonly recovery: RecoveryState;
  readonly recoveryAcknowledged: boolean;
  readonly recoveryCreatedAt: string | null;
  readonly recordId: string | null;
}

/** An open installation: holds its key for the rest of the run. */
export interface InstallationVault {
  readonly installationId: string;
  readonly keyId: string;
  /** This opening made the installation. */
  readonly created: boolean;
  /** Owned by the vault; `dispose` wipes it. */
  readonly installationKey: Uint8Array;
  readonly certificate: CertificateMaterial;
  readonly events: readonly VaultEvent[];
  /** The recovery key that the opening made, once; null afterwards or when it made none. */
  takeNewRecoveryKey(): NewRecoveryKey | null;
  status(): RecoveryStatus;
  /** Makes a new recovery key; every earlier one is useless from then on. */
  createRecoveryKey(): Promise<NewRecoveryKey>;
  /** Rejects with a `LocalShellError` unless the typed key opens this installation. */
  checkRecoveryKey(typed: string): Promise<void>;
  /** The person has confirmed the recovery key of this record. */
  acknowledgeRecoveryKey(recordId: string): Promise<void>;
  /** What a workspace backup carries so that the recovery key opens it anywhere. */
  recoveryRecordBytes(): Uint8Array | null;
  dispose(): void;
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
