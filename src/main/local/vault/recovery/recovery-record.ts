/** What the vault's files say about the recovery key. */
export type RecoveryState = 'none' | 'unusable' | 'unconfirmed' | 'confirmed';
