import type { LocalAccessSnapshot } from '../../src/main/local/access/access-snapshot.ts';
import type { ApplicationState } from '../../src/main/local/application/application-state.ts';

export const STATE_NOW = Date.UTC(2026, 5, 15, 12);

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
    ...changes,
  };
}

/** The open workspace with nothing to say. */
export function applicationState(changes: Partial<ApplicationState> = {}): ApplicationState {
  return {
    phase: 'workspace',
    language: 'en',
    nowMs: STATE_NOW,
    starting: null,
    updateStep: null,
    unavailable: null,
    recoveryKey: null,
    access: accessSnapshot(),
    supervisor: { phase: 'running', failure: null },
    signingIn: false,
    busy: false,
    lastError: null,
    operation: null,
    result: null,
    freshNotices: [],
    firstRunNotices: [],
    ...changes,
  };
}
