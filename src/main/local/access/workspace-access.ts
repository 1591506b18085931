import type { Refusal } from '../../../shared/coded-error.ts';
import type { AccountStatement, SignInWay } from '../account/account-client.ts';
import type { LockReason } from '../programs/account-messages.ts';
import type { LocalAccessOutcome, LocalAccessSnapshot, ProofAnswer } from './access-snapshot.ts';

/** What a PIN may prove besides opening the workspace. */
export type PinProofPurpose = 'account' | 'remove-workspace' | 'uncover';

export type LockCause = 'lock' | 'stop';

/**
 * Decides whether the person's workspace is open. Operations run one at a time; locks do not wait
 * for them. No call throws or rejects.
 */
export interface LocalWorkspaceAccess {
  snapshot(): LocalAccessSnapshot;
  /** Locks, then finds out where the workspace stands. */
  start(): Promise<LocalAccessOutcome>;
  stop(): Promise<void>;

  firstRun(): Promise<LocalAccessOutcome>;
  releaseFirstRunSignIn(): Promise<LocalAccessOutcome>;
  confirmAccount(): Promise<LocalAccessOutcome>;
  refuseAccount(): Promise<LocalAccessOutcome>;

  unlock(pin: string): Promise<LocalAccessOutcome>;
  /** A forgotten PIN: the recovery key allows a new one to be chosen. */
  unlockWithRecoveryKey(typed: string): Promise<LocalAccessOutcome>;
  proveWithSignIn(): Promise<LocalAccessOutcome>;
  setPin(pin: string): Promise<LocalAccessOutcome>;
  changePin(oldPin: string, newPin: string): Promise<LocalAccessOutcome>;
  /** `coverStillOpen` tells whether the cover on which the PIN was typed is still on screen. */
  confirmPin(
    pin: string,
    purpose: PinProofPurpose,
    coverStillOpen?: () => boolean,
  ): Promise<ProofAnswer>;
  confirmRecoveryKeyProof(typed: string): Promise<ProofAnswer>;

  signInAgain(pin: string, way?: SignInWay): Promise<LocalAccessOutcome>;
  removePreviousDevice(): Promise<LocalAccessOutcome>;
  requestHostedStatement(
    audience: string,
    windowJkt: string,
    requestId?: string | null,
  ): Promise<AccountStatement | Refusal>;

  lock(reason: LockReason): Promise<LocalAccessOutcome>;
  signOut(): Promise<LocalAccessOutcome>;
  checkIdle(): void;
  /** New with every unlock, and null from the first instant of a lock. */
  unlockedEpoch(): number | null;
  /** Told first, and at once, at every lock and at the stop; answers the listener's removal. */
  onLockStarted(listener: (cause: LockCause) => void): () => void;
}
