/*
 * Builds the client through which the program calls the account service. Methods that check their
 * arguments do so first, and one out of form ends the call with INVALID_REQUEST before anything is
 * sent. What passes goes to the one call function of serviceExchange, with a route, often a body,
 * and a reader that turns the answer into a value or null. Session starts and recoveries meet in
 * start, while calls that need only a session are made by plain. The client keeps no key or
 * session: the caller passes them each time.
 */
import { isAcceptableDeviceName } from '../../../../shared/computer-names.ts';
import type { DocumentKind } from '../../../../shared/contracts/documents-view.ts';
import { isInvitationCodeShape } from '../../../../shared/sign-in-ways.ts';
import { type Fields, isUuid, SIGNED_TOKEN, text } from '../../../../shared/strict-read.ts';
import { systemClock } from '../../../../shared/timers.ts';
import { DELETION_WORD } from './account-codes.ts';
import type {
  DeviceRegistration,
  DirectorySignIn,
  ProofKey,
  ServiceOutcome,
} from './account-service.ts';
import {
  exactlyTrue,
  isDocumentKind,
  parseAccount,
  parseDeletionAnswer,
  parseExport,
  parseKept,
  readDeviceRemovedAnswer,
} from './answers/account-answers.ts';
import {
  isAppVersion,
  isComputerPlatform,
  parseComputers,
  parseWayBackDevices,
} from './answers/computer-answers.ts';
import { parseNotices } from './answers/notice-answers.ts';
import {
  parseCredentials,
  parseSignInNonce,
  parseStartedSession,
  type StartedSession,
} from './answers/session-answers.ts';
import { parseIssuedStatement, type StatementRequest } from './answers/signed-statement.ts';
import {
  type ServiceCall,
  type ServiceExchangeOptions,
  serviceExchange,
} from './service-exchange.ts';
import { SERVICE_ROUTES, type ServiceRoute } from './service-routes.ts';
import { isApplicationName, isRenewalHandle, isRequestId, isThumbprint } from './text-forms.ts';

interface AccountServiceClientOptions extends Omit<ServiceExchangeOptions, 'clock'> {
  readonly clock?: ServiceExchangeOptions['clock'] | undefined;
}

export type AccountServiceClient = ReturnType<typeof createAccountServiceClient>;

/**
 * The account service as this program asks it: one call for each of its routes, each proved with
 * this computer's device key. What a refusal means for the sign-in is the caller's to decide.
 */
export function createAccountServiceClient({
  clock = systemClock,
  ...options
}: AccountServiceClientOptions) {
  const { origin } = options;
  // Every method below sends through this one call, and edgeHoldSeconds and serviceTimeMs come
  // from the same exchange, so the three belong together.
  const { call, edgeHoldSeconds, serviceTimeMs } = serviceExchange({ ...options, clock });

  /** Starts a session by what a sign-in at the directory gave, or by the one token of Microsoft's. */
  async function start(
    route: ServiceRoute,
    key: ProofKey,
    signIn: DirectorySignIn | string,
    device: DeviceRegistration,
    { removeDeviceId, invitationCode }: { removeDeviceId?: string; invitationCode?: string },
    signal: AbortSignal | undefined,
  ): Promise<ServiceOutcome<StartedSession>> {
    // The type of the argument chooses the form of the request. A string is a single token and
    // travels only as the bearer; a directory sign-in sends its access token as the bearer, and
    // its ID token and nonce salt in the body.
    const ofMicrosoft = typeof signIn === 'string';
    const isUsable = ofMicrosoft
      ? isToken(signIn)
      : isToken(signIn.idToken) && isThumbprint(signIn.nonceSalt);
    if (!isRegistration(device) || !isUsable) return INVALID_REQUEST;
    // Picked by name, so that anything more on the caller's object stays out of the body.
    const { name, platform, appVersion } = device;
    const proof = ofMicrosoft ? {} : { idToken: signIn.idToken, nonceSalt: signIn.nonceSalt };
    return call(key, {
      route,
      bearer: ofMicrosoft ? signIn : signIn.accessToken,
      // JSON leaves out what is undefined.
      body: { removeDeviceId, device: { name, platform, appVersion }, ...proof, invitationCode },
      read: parseStartedSession,
      signal,
    });
  }

  // Both ordinary starts come through here, and only they can carry an invitation code; the
  // recoveries call start directly.
  async function startWithCode(
    route: ServiceRoute,
    key: ProofKey,
    signIn: DirectorySignIn | string,
    device: DeviceRegistration,
    invitationCode: string | undefined,
    signal: AbortSignal | undefined,
  ) {
    if (invitationCode === undefined) return start(route, key, signIn, device, {}, signal);
    // A code out of shape refuses the whole start. Leaving it out instead would start a session as
    // if the person had given none.
    if (!isInvitationCodeShape(invitationCode)) return INVALID_REQUEST;
    // Who brings a code tries to sign up, which the service counts apart.
    const signUp = { ...route, longerLimit: 'sign-up-tries-this-hour' } as const;
    // The route is copied, not changed, since the same route also serves starts without a code. By
    // rateLimitKindOf, a wait of 3600 seconds under this limit is "sign-up-tries-this-hour", but
    // one of 60 seconds is still "short".
    return start(signUp, key, signIn, device, { invitationCode }, signal);
  }

  // Makes a method that starts a session and names the computer to be removed for it. The type
  // parameter ties each route to its form of sign-in, so that a bare token cannot be passed where
  // a directory sign-in is due: start itself would accept either.
  function startInPlaceOfAnother<SignIn extends DirectorySignIn | string>(route: ServiceRoute) {
    return async (
      key: ProofKey,
      signIn: SignIn,
      device: DeviceRegistration,
      removeDeviceId: string,
      signal?: AbortSignal,
    ) =>
      isUuid(removeDeviceId)
        ? start(route, key, signIn, device, { removeDeviceId }, signal)
        : INVALID_REQUEST;
  }

  // Makes a method that is let in by a sign-in token instead of a session. An answer that names
  // the same computer twice is refused by parseWayBackDevices.
  function listOfWayBack(route: ServiceRoute) {
    return async (key: ProofKey, bearer: string, signal?: AbortSignal) =>
      isToken(bearer)
        ? call(key, { route, bearer, read: parseWayBackDevices, signal })
        : INVALID_REQUEST;
  }

  /** Takes nothing but the session. */
  function plain<Value>(route: ServiceRoute, read: ServiceCall<Value>['read'], body?: Fields) {
    // Route, reader and body are fixed when the client is built; only key and session vary from
    // call to call.
    return (key: ProofKey, session: string) => call(key, { route, session, read, body });
  }

  return Object.freeze({
    /** Also the issuer that a signed statement must name. */
    origin,
    edgeHoldSeconds,
    serviceTimeMs,

    // Here the signal comes before the invitation code, while startMicrosoftSession takes them the
    // other way round.
    startSession: (
      key: ProofKey,
      signIn: DirectorySignIn,
      device: DeviceRegistration,
      signal?: AbortSignal,
      invitationCode?: string,
    ) => startWithCode(SERVICE_ROUTES.startSession, key, signIn, device, invitationCode, signal),
    issueSignInNonce: (key: ProofKey, signal?: AbortSignal) =>
      call(key, { route: SERVICE_ROUTES.issueSignInNonce, read: parseSignInNonce, signal }),
    startMicrosoftSession: (
      key: ProofKey,
      idToken: string,
      device: DeviceRegistration,
      invitationCode?: string,
      signal?: AbortSignal,
    ) =>
      startWithCode(
        SERVICE_ROUTES.startMicrosoftSession,
        key,
        idToken,
        device,
        invitationCode,
        signal,
      ),

    listRecoveryDevices: listOfWayBack(SERVICE_ROUTES.listRecoveryDevices),
    recoverySession: startInPlaceOfAnother<DirectorySignIn>(SERVICE_ROUTES.recoverySession),
    listMicrosoftRecoveryDevices: listOfWayBack(SERVICE_ROUTES.listMicrosoftRecoveryDevices),
    recoverMicrosoftSession: startInPlaceOfAnother<string>(SERVICE_ROUTES.recoverMicrosoftSession),

    // No session is needed: the handle in the body and the device key take its place. Being async,
    // the method gives its early refusal as a promise too, as the other checking methods do.
    async renewSession(key: ProofKey, renewalHandle: string) {
      if (!isRenewalHandle(renewalHandle)) return INVALID_REQUEST;
      return call(key, {
        route: SERVICE_ROUTES.renewSession,
        body: { renewalHandle },
        read: parseCredentials,
      });
    },
    endSession: plain(SERVICE_ROUTES.endSession, exactlyTrue('signedOut')),

    listDevices: plain(SERVICE_ROUTES.listDevices, parseComputers),
    async renameDevice(key: ProofKey, session: string, deviceId: string, name: string) {
      // The id becomes part of the path, so it must be a UUID before ofComputer appends it; a
      // slash or a question mark in it would lead to another address.
      if (!isUuid(deviceId) || !isAcceptableDeviceName(name)) return INVALID_REQUEST;
      const route = ofComputer(SERVICE_ROUTES.renameDevice, deviceId);
      return call(key, { route, session, body: { name }, read: exactlyTrue('renamed') });
    },
    async removeDevice(key: ProofKey, session: string, deviceId: string) {
      if (!isUuid(deviceId)) return INVALID_REQUEST;
      const route = ofComputer(SERVICE_ROUTES.removeDevice, deviceId);
      return call(key, { route, session, read: readDeviceRemovedAnswer });
    },
    /** The person said yes to this computer's provisional account. */
    async confirmDevice(key: ProofKey, session: string, deviceId: string) {
      if (!isUuid(deviceId)) return INVALID_REQUEST;
      const route = ofComputer(SERVICE_ROUTES.confirmDevice, `${deviceId}/confirmed`);
      return call(key, { route, session, read: exactlyTrue('confirmed') });
    },

    // The same request is used twice: its members make the body, and the whole of it is handed to
    // the reader as what the answer is expected to match.
    async issueStatement(key: ProofKey, session: string, expect: StatementRequest) {
      const { audience, windowJkt, requestId } = expect;
      const isRequest = requestId === null || isRequestId(requestId);
      if (!isApplicationName(audience) || !isThumbprint(windowJkt) || !isRequest) {
        return INVALID_REQUEST;
      }
      // A null requestId is left out of the body altogether, because spreading false adds no
      // member.
      return call(key, {
        route: SERVICE_ROUTES.issueStatement,
        session,
        body: { audience, windowJkt, ...(requestId !== null && { requestId }) },
        // The reader also gets the origin, since the statement must name it as its issuer.
        read: body => parseIssuedStatement(body, origin, expect),
      });
    },

    readAccount: plain(SERVICE_ROUTES.readAccount, parseAccount),
    listNotices: plain(SERVICE_ROUTES.listNotices, parseNotices),
    async acceptDocument(key: ProofKey, session: string, document: DocumentKind, version: string) {
      if (!isDocumentKind(document) || !isPublishedVersion(version)) return INVALID_REQUEST;
      return call(key, {
        route: SERVICE_ROUTES.acceptDocument,
        session,
        body: { document, version },
        read: exactlyTrue('recorded'),
      });
    },
    deleteAccount: plain(SERVICE_ROUTES.deleteAccount, parseDeletionAnswer, DELETION),
    /** Without a session: the one road for a suspended account, whose sessions have all ended. */
    deleteAccountByDevice: (key: ProofKey) =>
      call(key, {
        route: SERVICE_ROUTES.deleteAccountByDevice,
        body: DELETION,
        read: parseDeletionAnswer,
      }),
    /** Calls the waiting deletion off and, in the same step, removes another computer. */
    async keepAccount(
      key: ProofKey,
      session: string,
      thisDeviceId: string,
      removeDeviceId: string | null,
    ) {
      const removes = removeDeviceId !== null;
      // The computer to remove must be another than this one. thisDeviceId serves this comparison
      // alone and is not sent.
      if (removes && (!isUuid(removeDeviceId) || removeDeviceId === thisDeviceId)) {
        return INVALID_REQUEST;
      }
      // The limit on removals applies only when a computer is removed. Without one,
      // rateLimitKindOf has no longer limit to name, so a wait of 3600 seconds is "later" and not
      // "removals-today".
      return call(key, {
        route: { ...SERVICE_ROUTES.keepAccount, longerLimit: removes ? 'removals-today' : null },
        session,
        body: removes ? { removeDeviceId } : {},
        // The answer must agree with what was asked. If a removal was asked for and the answer
        // says removed: false, the result is null, so the caller never takes the other computer
        // for removed. An unreadable answer gives null as well, since undefined equals neither
        // true nor false.
        read(body) {
          const kept = parseKept(body);
          return kept?.removed === removes ? kept : null;
        },
      });
    },
    exportAccount: plain(SERVICE_ROUTES.exportAccount, parseExport),
  });
}

/**
 * One frozen object for every early refusal. As an outcome of never it fits the result type of
 * each method, whatever value that method would give.
 */
const INVALID_REQUEST: ServiceOutcome<never> = Object.freeze({
  ok: false,
  kind: 'invalid-request',
});
/**
 * Both ways of deleting send this object. It is read while a client is being built, so
 * createAccountServiceClient must not be called before this module has finished loading.
 */
const DELETION = Object.freeze({ confirm: DELETION_WORD });

const isToken = text(8192, { pattern: SIGNED_TOKEN });
const isPublishedVersion = text(32, { pattern: /^[a-z0-9-]+$/ });

function isRegistration({ name, platform, appVersion }: DeviceRegistration): boolean {
  return isAcceptableDeviceName(name) && isComputerPlatform(platform) && isAppVersion(appVersion);
}

/**
 * Joins the two without a separator, so the route's path must already end where the id begins. The
 * copy leaves the shared route as it was.
 */
function ofComputer(route: ServiceRoute, rest: string): ServiceRoute {
  return { ...route, path: route.path + rest };
}
