/*
 * Holds a frozen entry for each call to the service, with what is needed to send it and to judge
 * its answer. The service exchange takes from an entry which edge hold applies, how to build the
 * request, how large an answer may be and which statuses mean success. An entry names only what
 * differs from the defaults that route() fills in.
 */
import type { RateLimitKind } from './account-codes.ts';
import type { EdgeFamily } from './account-service.ts';

export interface ServiceRoute {
  readonly method: 'GET' | 'POST' | 'PATCH' | 'DELETE';
  /** What follows the service's origin, before a computer's id. */
  readonly path: string;
  /**
   * Exact statuses, not a range: any other is read as a refusal, and without a refusal code that
   * belongs to that status it ends as invalid-answer.
   */
  readonly success: readonly number[];
  /**
   * Holds for refusals as well, so it must leave room for their body too.
   */
  readonly maxAnswerBytes: number;
  /** What a wait of more than a minute has counted here, where the route has such a limit. */
  readonly longerLimit: RateLimitKind | null;
  /**
   * A hold on 'requests' keeps the other families back as well; a hold on another family stops
   * just that one.
   */
  readonly edge: EdgeFamily;
}

/**
 * Must stand above the table, which is built as the module loads; route() may follow it because
 * function declarations are hoisted.
 */
const LIST_BYTES = 65_536;

export const SERVICE_ROUTES = Object.freeze({
  startSession: route('POST', '/v1/sessions', 2048, {
    success: [201],
    longerLimit: 'sign-ins-this-hour',
    edge: 'sign-in',
  }),
  issueSignInNonce: route('POST', '/v1/sign-in/nonce', 512),
  startMicrosoftSession: route('POST', '/v1/sessions/microsoft', 2048, {
    success: [201],
    longerLimit: 'sign-ins-this-hour',
  }),

  listRecoveryDevices: route('GET', '/v1/recovery/devices', LIST_BYTES, {
    longerLimit: 'way-back-limit',
  }),
  recoverySession: route('POST', '/v1/recovery/sessions', 2048, {
    success: [201],
    longerLimit: 'way-back-limit',
    edge: 'sign-in',
  }),
  listMicrosoftRecoveryDevices: route('GET', '/v1/recovery/devices/microsoft', LIST_BYTES, {
    longerLimit: 'way-back-limit',
  }),
  recoverMicrosoftSession: route('POST', '/v1/recovery/sessions/microsoft', 2048, {
    success: [201],
    longerLimit: 'way-back-limit',
  }),

  renewSession: route('POST', '/v1/sessions/renew', 1024, { longerLimit: 'renewals-this-hour' }),
  endSession: route('DELETE', '/v1/sessions/current', 256),

  listDevices: route('GET', '/v1/devices', LIST_BYTES),
  renameDevice: route('PATCH', '/v1/devices/', 256),
  removeDevice: route('DELETE', '/v1/devices/', 256, { longerLimit: 'removals-today' }),
  confirmDevice: route('POST', '/v1/devices/', 256),

  issueStatement: route('POST', '/v1/statements', 8192, { edge: 'statements' }),

  readAccount: route('GET', '/v1/account', LIST_BYTES),
  listNotices: route('GET', '/v1/account/notices', LIST_BYTES),
  acceptDocument: route('POST', '/v1/account/documents', 256),
  deleteAccount: route('POST', '/v1/account/deletion', 512, {
    success: [202, 200],
    longerLimit: 'deletion-requests-today',
  }),
  deleteAccountByDevice: route('POST', '/v1/account/deletion/by-device', 512, {
    success: [202, 200],
    longerLimit: 'deletion-requests-today',
  }),
  keepAccount: route('POST', '/v1/account/deletion/keep', 256),
  exportAccount: route('GET', '/v1/account/export', 262_144, { longerLimit: 'exports-today' }),
});

function route(
  method: ServiceRoute['method'],
  path: string,
  maxAnswerBytes: number,
  own: Partial<Pick<ServiceRoute, 'success' | 'longerLimit' | 'edge'>> = {},
): ServiceRoute {
  // What a route gives replaces the default whole: success [202, 200] is not added to [200].
  const common = { success: [200], longerLimit: null, edge: 'requests' } as const;
  return Object.freeze({ method, path, maxAnswerBytes, ...common, ...own });
}
