/*
 * Plays the account service in memory for one person, so that the client can be tested without a
 * network. Its routes pass through `answer`, which notes the request, lets the test step in, and
 * then gives a queued refusal or a success. Tests change the fields of the returned object, and
 * these are read when a request is answered, so a change also takes effect in the middle of a run.
 */
import type {
  ServiceOutcome,
  UnansweredCall,
} from '../../../../../src/main/local/account/service/account-service.ts';
import type { AccountServiceClient } from '../../../../../src/main/local/account/service/account-service-client.ts';
import type {
  Account,
  Deletion,
} from '../../../../../src/main/local/account/service/answers/account-answers.ts';
import type { Computer } from '../../../../../src/main/local/account/service/answers/computer-answers.ts';
import type {
  SessionCredentials,
  StartedSession,
} from '../../../../../src/main/local/account/service/answers/session-answers.ts';
import type { ManualClock } from '../../../../support/manual-clock.ts';
import { handle } from '../account-record.ts';

export const ORIGIN = 'https://account.example.org';
export const NOA = '0b5f2c52-6d0e-4c5f-9a37-6a2f4f0f6a11';
export const SOMEBODY_ELSE = '55c1a3e4-9a0c-4d1f-8a0e-0f6b1c2d3e4f';
export const THIS_COMPUTER = '7f0d2b1e-52a4-4b0e-8a55-1c9f3f0b7d22';
export const OTHER_COMPUTER = '3c1f6d0a-4a0b-4f5e-8f43-0f8f5d1f2a33';
export const THIRD_COMPUTER = '9b2e7c41-1d3f-4c5a-b6e7-8f9a0b1c2d3e';

/**
 * The names left out send no request, so they can be neither refused nor noted.
 */
type Call = Exclude<keyof AccountServiceClient, 'origin' | 'edgeHoldSeconds' | 'serviceTimeMs'>;

/** The account service with one person, who may do anything that no test refuses. */
export function playedService(clock: ManualClock) {
  let sessions = 0;
  // Starting, recovering and renewing a session all count up here, so `endSession session 1` in
  // `asked` shows which session was ended.
  const credentials = (): SessionCredentials => {
    sessions += 1;
    return {
      sessionToken: `session ${sessions}`,
      sessionExpiresIn: 900,
      renewalHandle: handle(sessions),
      renewalExpiresAt: '2030-01-01T00:00:00Z',
      renewalRepeatSeconds: 60,
    };
  };
  const service = {
    /** Every request as it arrived: its route and what it was about. */
    asked: [] as string[],
    /** How the next requests of a route go wrong. */
    refusals: new Map<Call, UnansweredCall[]>(),
    /** Runs before a request is answered. */
    arriving: async (_call: Call) => {},
    edgeHold: null as number | null,
    /** How wrong the computer's clock is, which only an answer corrects. */
    clockErrorMs: 0,
    account: {
      accountId: NOA,
      state: 'active',
      signupCompletedVia: 'platform-email',
      email: 'noa@example.org',
      emailVerified: true,
      displayName: 'Noa Example',
      createdAt: '2026-01-01T00:00:00Z',
      documents: [],
      deletion: null,
      freshSignInRequired: false,
    } as Account,
    started: {} as Partial<StartedSession>,
    deletion: { state: 'deleted' } as Deletion,

    refuse(call: Call, ...answers: UnansweredCall[]) {
      // Replaces what was still queued for this route. Several answers given in one call are used
      // one after the other.
      service.refusals.set(call, answers);
    },
  };

  async function answer<T>(call: Call, about: string, value: () => T): Promise<ServiceOutcome<T>> {
    // Noted before anything can hold it up, so a request that gets no answer is in the list too.
    service.asked.push(about === '' ? call : `${call} ${about}`);
    // Runs before the refusal is looked up, so a test can still queue one for this very request. A
    // promise that never resolves keeps the service silent.
    await service.arriving(call);
    const refusal = service.refusals.get(call)?.shift();
    // `value` is called for a success alone, so a refused start uses up no session number.
    return refusal ?? { ok: true, value: value(), serverTimeMs: clock.now() };
  }
  // `service.started` comes last and overrides the rest, so a test can answer with a foreign
  // account or computer.
  const started = (): StartedSession => ({
    ...credentials(),
    accountId: service.account.accountId,
    deviceId: THIS_COMPUTER,
    signupCompletedVia: service.account.signupCompletedVia,
    deletionDueAt: service.account.deletion?.dueAt ?? null,
    provisional: false,
    ...service.started,
  });
  const done = (): true => true;

  const client: AccountServiceClient = {
    origin: ORIGIN,
    edgeHoldSeconds: () => service.edgeHold,
    // The error counts until the first request is noted. With 3,600,000 the client begins an hour
    // ahead and is right afterwards.
    serviceTimeMs: () => clock.now() + (service.asked.length === 0 ? service.clockErrorMs : 0),
    // The code is the fifth argument here but the fourth for Microsoft. Without one the route is
    // noted by its name alone, otherwise as `startSession RIGHT`.
    startSession: (_, __, ___, ____, code = '') => answer('startSession', code, started),
    startMicrosoftSession: (_, __, ___, code = '') =>
      answer('startMicrosoftSession', code, started),
    // Dated after `arriving`, so time that a test lets pass there lies before the nonce was
    // issued.
    issueSignInNonce: () =>
      answer('issueSignInNonce', '', () => ({
        nonce: 'a nonce',
        issuedAtSeconds: clock.now() / 1000,
        expiresIn: 600,
      })),
    listRecoveryDevices: () => answer('listRecoveryDevices', '', () => WAY_BACK),
    listMicrosoftRecoveryDevices: () => answer('listMicrosoftRecoveryDevices', '', () => WAY_BACK),
    recoverySession: (_, __, ___, removed) => answer('recoverySession', removed, started),
    recoverMicrosoftSession: (_, __, ___, removed) =>
      answer('recoverMicrosoftSession', removed, started),
    renewSession: () => answer('renewSession', '', credentials),
    endSession: (_, token) => answer('endSession', token, done),
    listDevices: (_, token) =>
      answer('listDevices', token, () => ({ devices: [computer(THIS_COMPUTER)], maxDevices: 3 })),
    renameDevice: (_, __, id, name) => answer('renameDevice', `${id} ${name}`, done),
    removeDevice: (_, __, id) => answer('removeDevice', id, done),
    confirmDevice: (_, __, id) => answer('confirmDevice', id, done),
    issueStatement: (_, __, { audience }) =>
      answer('issueStatement', audience, () => ({ statement: 'signed', expiresIn: 60 })),
    readAccount: (_, token) => answer('readAccount', token, () => service.account),
    listNotices: () => answer('listNotices', '', () => []),
    acceptDocument: (_, __, document, version) =>
      answer('acceptDocument', `${document} ${version}`, done),
    deleteAccount: () => answer('deleteAccount', '', () => service.deletion),
    deleteAccountByDevice: () => answer('deleteAccountByDevice', '', () => service.deletion),
    // `null` means that no computer is given up: it is noted as `alone` and answered with
    // `removed: false`.
    keepAccount: (_, __, ___, removed) =>
      answer('keepAccount', removed ?? 'alone', () => ({ kept: true, removed: removed !== null })),
    exportAccount: () =>
      answer('exportAccount', '', () => ({
        accountId: service.account.accountId,
        exportedAt: '2026-01-01T00:00:00Z',
        text: '{}\n',
      })),
  };
  // Adds `client` to the same object instead of copying it, because `answer` and the routes read
  // the very fields that tests assign.
  return Object.assign(service, { client });
}

function computer(deviceId: string): Computer {
  const at = '2026-01-01T00:00:00Z';
  return {
    deviceId,
    name: 'Windows computer',
    platform: 'windows',
    appVersion: '1.0.0',
    createdAt: at,
    lastSeenAt: at,
    current: deviceId === THIS_COMPUTER,
  };
}

/**
 * The way back lists computers without `current`. One of the two can be removed and the other
 * cannot, so tests can try both.
 */
const WAY_BACK = [OTHER_COMPUTER, THIRD_COMPUTER].map(id => {
  const { current: _, ...one } = computer(id);
  return { ...one, removable: id === OTHER_COMPUTER };
});
