import type { LocalPinStore } from '../vault/unlock/pin-store.ts';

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

export type States = readonly LocalAccessState[];
interface Move {
  readonly from: States;
  readonly to: LocalAccessState;
}

/** Every way from one state to another; from a state not named here the move does not happen. */
export const MOVES = {
  backendIsSilent: { from: ACCESS_STATES, to: 'starting' },
  notAvailable: { from: ACCESS_STATES, to: 'unavailable' },
  noPerson: { from: ACCESS_STATES, to: 'first-run' },
  pinIsSet: { from: ACCESS_STATES, to: 'locked' },
  noPinIsSet: { from: ACCESS_STATES, to: 'pin-setup' },
  pinIsUnreadable: { from: ACCESS_STATES, to: 'pin-unreadable' },
  signInHeld: {
    from: ['first-run', 'pin-setup', 'locked', 'pin-unreadable'],
    to: 'confirm-account',
  },
  confirmationOver: { from: ['confirm-account'], to: 'first-run' },
  proofGiven: {
    from: ACCESS_STATES.filter(state => state !== 'unlocked'),
    to: 'pin-setup',
  },
  opened: { from: ['locked', 'pin-setup'], to: 'unlocked' },
} as const satisfies Readonly<Record<string, Move>>;

export type MoveName = keyof typeof MOVES;

/** Where a bound workspace that is closed stands, by what its PIN store says. */
export const MOVE_BY_PIN: Readonly<Record<Awaited<ReturnType<LocalPinStore['state']>>, MoveName>> =
  { set: 'pinIsSet', none: 'noPinIsSet', unreadable: 'pinIsUnreadable' };

/** The states that a lock closes; the others are closed already. */
export const CLOSED_BY_LOCK: States = ['unlocked', 'pin-setup'];

/** The states without a PIN that anybody would have to know. */
export const BEFORE_PIN: States = ['first-run', 'confirm-account', 'pin-setup'];

/** In which states an operation is taken; its own conditions come on top. */
export const ADMITTED = {
  start: ACCESS_STATES,
  signOut: ACCESS_STATES,
  firstRun: ['first-run'],
  releaseFirstRunSignIn: ['first-run'],
  confirmAccount: ['confirm-account'],
  refuseAccount: ['confirm-account'],
  unlock: ['locked'],
  unlockWithRecoveryKey: ['locked', 'pin-unreadable', 'pin-setup'],
  proveWithSignIn: ['locked', 'pin-unreadable', 'pin-setup'],
  setPin: ['pin-setup'],
  changePin: ['unlocked'],
  signInAgain: ['unlocked'],
  removePreviousDevice: ['unlocked', 'pin-setup'],
} as const satisfies Readonly<Record<string, States>>;

export type AccessOperation = keyof typeof ADMITTED;
