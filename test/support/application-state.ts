/*
 * Gives tests complete states to start from, so that each names just what it changes.
 * `applicationState` takes the initial state, opens the workspace and includes an unlocked
 * `accessSnapshot`.
 */
import type { LocalAccessSnapshot } from '../../src/main/local/access/access-snapshot.ts';
import type {
  ApplicationState,
  RemovalScreen,
} from '../../src/main/local/application/application-state.ts';
import { INITIAL_STATE } from '../../src/main/local/application/state-store.ts';
import type { DocumentsScreen } from '../../src/shared/contracts/documents-view.ts';

/** Noon, wherever the tests run. */
export const STATE_NOW = new Date(2026, 5, 15, 12).getTime();

/**
 * The changes replace whole fields: a new `notices` list takes the place of the empty one and is
 * not added to it.
 */
export function accessSnapshot(changes: Partial<LocalAccessSnapshot> = {}): LocalAccessSnapshot {
  return {
    state: 'unlocked',
    pinSetupAllowed: false,
    pinProofWays: ['recovery-key'],
    pendingAccount: null,
    notices: [],
    previousDeviceId: null,
    unavailableCode: null,
    accountSuspendedSeenAtMs: null,
    boundEmail: null,
    ...changes,
  };
}

/** The open workspace with nothing to say. */
export function applicationState(changes: Partial<ApplicationState> = {}): ApplicationState {
  // The merge is shallow here too. To change one field of `access`, pass a full snapshot, such as
  // `{ access: accessSnapshot({ pinSetupAllowed: true }) }`.
  return {
    ...INITIAL_STATE,
    phase: 'workspace',
    language: 'en',
    nowMs: STATE_NOW,
    elapsedMs: 0,
    access: accessSnapshot(),
    supervisor: { phase: 'running', failure: null },
    ...changes,
  };
}

/** The documents of a first run. */
export const DOCUMENTS: DocumentsScreen = {
  mode: 'first',
  declined: false,
  draftMark: null,
  adultAge: 18,
  adultAgeBlank: null,
  versions: { terms: 'local-1-0', privacy: 'local-1-0' },
  reading: null,
};

/** A removal that waits for the PIN. */
export const REMOVAL: RemovalScreen = {
  step: 'proof',
  proof: 'pin',
  error: null,
  busy: false,
  keychain: true,
};
