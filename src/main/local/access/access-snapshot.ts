import type { Outcome } from '../../../shared/coded-error.ts';
import type { AccountChangeReason } from '../account/account-client.ts';
import type { LocalAccessState } from './access-states.ts';

/** The losses of the account connection that nobody on this computer asked for. */
export const CONNECTION_LOSS_REASONS = Object.freeze([
  'sign-in-needed',
  'device-removed',
  'account-suspended',
  'account-deleted',
] as const);
export type ConnectionLossReason = (typeof CONNECTION_LOSS_REASONS)[number];

/** What stands in the tray and on the account screens, and on no card. */
const CONNECTION_NOTICES = Object.freeze(['signed-out', ...CONNECTION_LOSS_REASONS] as const);

/** What became of a new PIN that a lock overtook: the next PIN typed is the one or the other. */
export const PIN_CHANGE_NOTICES = Object.freeze(['pin-changed', 'pin-not-changed'] as const);

export type LocalAccessNotice =
  | AccountChangeReason
  | (typeof PIN_CHANGE_NOTICES)[number]
  | 'previous-device'
  | 'confirmation-expired'
  | 'LOCAL_ACCOUNT_OTHER_ACCOUNT';

export function isConnectionNotice(notice: string): boolean {
  return (CONNECTION_NOTICES as readonly string[]).includes(notice);
}

/** The ways past a forgotten PIN. */
export type PinProofWay = 'recovery-key' | 'sign-in';

/** Who signed in on the first run, until the person says yes: shown by exactly one of the two. */
export interface PendingAccount {
  readonly shownEmail: string | null;
  readonly shownName: string | null;
  /** In elapsed time: the person may set the clock that they are shown. */
  readonly expiresAtMs: number;
}

export interface LocalAccessSnapshot {
  readonly state: LocalAccessState;
  /** A proof was given a moment ago, so a PIN may be chosen. */
  readonly pinSetupAllowed: boolean;
  readonly pinProofWays: readonly PinProofWay[];
  readonly pendingAccount: PendingAccount | null;
  readonly notices: readonly LocalAccessNotice[];
  /** An earlier registration of this computer that a newer sign-in replaced. */
  readonly previousDeviceId: string | null;
  readonly unavailableCode: string | null;
  readonly accountSuspendedSeenAtMs: number | null;
  /** The masked address of the account to sign in with again. */
  readonly boundEmail: string | null;
}

/** The codes that the access makes itself; those of the components it asks pass through. */
export type LocalAccessCode =
  | 'LOCAL_ACCESS_NOT_NOW'
  | 'LOCAL_ACCESS_LOCKED_MEANWHILE'
  | 'LOCAL_ACCESS_FAILED'
  | 'LOCAL_ACCESS_WAY_CLOSED'
  | 'LOCAL_ACCESS_CONFIRMATION_EXPIRED'
  | 'LOCAL_ACCESS_ACCOUNT_NOT_SHOWN'
  | 'LOCAL_ACCESS_AUDIENCE_REFUSED'
  | 'LOCAL_PIN_PROOF_NEEDED'
  | 'LOCAL_ACCOUNT_OTHER_ACCOUNT'
  | 'sign-in-not-fresh'
  | 'sign-in-needed'
  | 'invalid-request';

/** How an operation ended, with the snapshot of that moment. */
export type LocalAccessOutcome = Outcome & { readonly snapshot: LocalAccessSnapshot };

/** A proof changes nothing, so it carries no snapshot. */
export type ProofAnswer = Outcome;

/** Why the open workspace goes: it is locked, or the program stops. */
export type LockCause = 'lock' | 'stop';
