import type { Outcome } from '../../../../shared/coded-error.ts';
import type { PinRuleCode } from './pin-rules.ts';

/** Why a PIN could not be checked or kept at all. */
export type PinFailureCode =
  'LOCAL_PIN_BUSY' | 'LOCAL_PIN_KEYSTORE_UNAVAILABLE' | 'LOCAL_PIN_STORAGE_FAILED';

export type PinCheckCode =
  | PinFailureCode
  | 'LOCAL_PIN_NOT_SET'
  | 'LOCAL_PIN_UNREADABLE'
  | 'LOCAL_PIN_WAIT'
  | 'LOCAL_PIN_WRONG';

/** Keeps the PIN's hash, the attempt counter with its waits and the account-standing mark. */
export interface LocalPinStore {
  /** Throws a `LocalShellError` while the key store is not available. */
  state(): Promise<'none' | 'unreadable' | 'set'>;
  /** Whole seconds until the next attempt is tested; counts nothing. */
  waitSeconds(): Promise<number>;
  /** Counts the attempt before it tests it. */
  verify(pin: unknown): Promise<Outcome<object, PinCheckCode>>;
  /** Whether the PIN may be replaced is the caller's decision. */
  setPin(pin: unknown): Promise<Outcome<object, PinRuleCode | PinFailureCode>>;
  /** The first moment at which the bound account was found suspended, in milliseconds. */
  accountStanding(): Promise<number | null>;
  recordAccountStanding(suspendedSeenAtMs: number | null): Promise<void>;
}
