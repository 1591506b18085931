import type { PinState } from './access-ports.ts';

export const ACCESS_STATES = [
  'starting',
  'unavailable',
  'first-run',
  'confirm-account',
  'pin-setup',
  'locked',
  'pin-unreadable',
  'unlocked',
] as const;

export type LocalAccessState = (typeof ACCESS_STATES)[number];

interface Move {
  readonly from: readonly LocalAccessState[];
  readonly to: LocalAccessState;
}

/** Every way from one state to another. A move from a state not named here does not happen. */
export const MOVES = {
  backendSilent: { from: ACCESS_STATES, to: 'starting' },
  notAvailable: { from: ACCESS_STATES, to: 'unavailable' },
  noPerson: { from: ACCESS_STATES, to: 'first-run' },
  signInHeld: { from: ['first-run'], to: 'confirm-account' },
  confirmationOver: { from: ['confirm-account'], to: 'first-run' },
  proofGiven: {
    from: ['first-run', 'confirm-account', 'pin-setup', 'locked', 'pin-unreadable'],
    to: 'pin-setup',
  },
  opened: { from: ['locked', 'pin-setup'], to: 'unlocked' },
} as const satisfies Readonly<Record<string, Move>>;

export type MoveName = keyof typeof MOVES;

/** Where a bound workspace stands by what its PIN store says. */
export const STATE_BY_PIN: Readonly<Record<PinState, LocalAccessState>> = {
  set: 'locked',
  none: 'pin-setup',
  unreadable: 'pin-unreadable',
};

/** The states that a lock closes: afterwards the PIN store says where the workspace stands. */
export const CLOSED_BY_LOCK: readonly LocalAccessState[] = ['unlocked', 'pin-setup'];

/** The states in which an operation is taken at all; its own conditions come on top. */
export const ADMITTED = {
  firstRun: ['first-run'],
  releaseFirstRunSignIn: ['first-run'],
  confirmAccount: ['confirm-account'],
  refuseAccount: ['confirm-account'],
  unlock: ['locked'],
  unlockWithRecoveryKey: ['locked', 'pin-unreadable', 'pin-setup'],
  proveWithSignIn: ['locked', 'pin-unreadable', 'pin-setup'],
  setPin: ['pin-setup'],
  removePreviousDevice: ['unlocked', 'pin-setup'],
} as const satisfies Readonly<Record<string, readonly LocalAccessState[]>>;
