import { isAcceptableDeviceName } from '../../../../shared/computer-names.ts';
import { isInvitationCodeShape } from '../../../../shared/sign-in-ways.ts';
import { type Guard, isUuid, SIGNED_TOKEN, text } from '../../../../shared/strict-read.ts';
import { systemClock } from '../../../../shared/timers.ts';
import { DELETION_WORD } from './account-codes.ts';
import type {
  AccountServiceClient,
  DeviceRegistration,
  DirectorySignIn,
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
} from './answers/session-answers.ts';
import { parseIssuedStatement } from './answers/signed-statement.ts';
import { type ServiceExchangeOptions, serviceExchange } from './service-exchange.ts';
import { SERVICE_ROUTES, type ServiceRoute } from './service-routes.ts';
import { isApplicationName, isRenewalHandle, isRequestId, isThumbprint } from './text-forms.ts';

interface AccountServiceClientOptions extends Omit<ServiceExchangeOptions, 'now'> {
  /** The clock by which the transport stamps its answers. */
  readonly now?: (() => number) | undefined;
}

export function createAccountServiceClient({
  now = systemClock.now,
  ...options
}: AccountServiceClientOptions): AccountServiceClient {
  const { origin } = options;
  const { call, edgeHoldSeconds, serviceTimeMs } = serviceExchange({ ...options, now });

  return Object.freeze<AccountServiceClient>({
    origin,
    edgeHoldSeconds,
    serviceTimeMs,

    async startSession(key, signIn, device, signal, invitationCode) {
      if (!isRegistration(device) || !isDirectorySignIn(signIn) || !isCodeOrNone(invitationCode)) {
        return INVALID_REQUEST;
      }
      const { accessToken, idToken, nonceSalt } = signIn;
      return call(key, {
        route: withCode(SERVICE_ROUTES.startSession, invitationCode),
        bearer: accessToken,
        body: { device: registrationOf(device), idToken, nonceSalt, ...codeMember(invitationCode) },
        read: parseStartedSession,
        signal,
      });
    },
    issueSignInNonce: (key, signal) =>
      call(key, { route: SERVICE_ROUTES.issueSignInNonce, read: parseSignInNonce, signal }),
    async startMicrosoftSession(key, idToken, device, invitationCode, signal) {
      if (!isRegistration(device) || !isToken(idToken) || !isCodeOrNone(invitationCode)) {
        return INVALID_REQUEST;
      }
      return call(key, {
        route: withCode(SERVICE_ROUTES.startMicrosoftSession, invitationCode),
        bearer: idToken,
        body: { device: registrationOf(device), ...codeMember(invitationCode) },
        read: parseStartedSession,
        signal,
      });
    },

    async listRecoveryDevices(key, accessToken, signal) {
      if (!isToken(accessToken)) return INVALID_REQUEST;
      return call(key, {
        route: SERVICE_ROUTES.listRecoveryDevices,
        bearer: accessToken,
        read: parseWayBackDevices,
        signal,
      });
    },
    async recoverySession(key, signIn, device, removeDeviceId, signal) {
      if (!isRegistration(device) || !isUuid(removeDeviceId) || !isDirectorySignIn(signIn)) {
        return INVALID_REQUEST;
      }
      const { accessToken, idToken, nonceSalt } = signIn;
      return call(key, {
        route: SERVICE_ROUTES.recoverySession,
        bearer: accessToken,
        body: { removeDeviceId, device: registrationOf(device), idToken, nonceSalt },
        read: parseStartedSession,
        signal,
      });
    },
    async listMicrosoftRecoveryDevices(key, idToken, signal) {
      if (!isToken(idToken)) return INVALID_REQUEST;
      return call(key, {
        route: SERVICE_ROUTES.listMicrosoftRecoveryDevices,
        bearer: idToken,
        read: parseWayBackDevices,
        signal,
      });
    },
    async recoverMicrosoftSession(key, idToken, device, removeDeviceId, signal) {
      if (!isRegistration(device) || !isUuid(removeDeviceId) || !isToken(idToken)) {
        return INVALID_REQUEST;
      }
      return call(key, {
        route: SERVICE_ROUTES.recoverMicrosoftSession,
        bearer: idToken,
        body: { removeDeviceId, device: registrationOf(device) },
        read: parseStartedSession,
        signal,
      });
    },

    async renewSession(key, renewalHandle) {
      if (!isRenewalHandle(renewalHandle)) return INVALID_REQUEST;
      return call(key, {
        route: SERVICE_ROUTES.renewSession,
        body: { renewalHandle },
        read: parseCredentials,
      });
    },
    endSession: (key, session) =>
      call(key, {
        route: SERVICE_ROUTES.endSession,
        session,
        read: exactlyTrue('signedOut'),
      }),

    listDevices: (key, session) =>
      call(key, {
        route: SERVICE_ROUTES.listDevices,
        session,
        read: parseComputers,
      }),
    async renameDevice(key, session, deviceId, name) {
      if (!isUuid(deviceId) || !isAcceptableDeviceName(name)) return INVALID_REQUEST;
      return call(key, {
        route: ofComputer(SERVICE_ROUTES.renameDevice, deviceId),
        session,
        body: { name },
        read: exactlyTrue('renamed'),
      });
    },
    async removeDevice(key, session, deviceId) {
      if (!isUuid(deviceId)) return INVALID_REQUEST;
      return call(key, {
        route: ofComputer(SERVICE_ROUTES.removeDevice, deviceId),
        session,
        read: readDeviceRemovedAnswer,
      });
    },
    async confirmDevice(key, session, deviceId) {
      if (!isUuid(deviceId)) return INVALID_REQUEST;
      return call(key, {
        route: ofComputer(SERVICE_ROUTES.confirmDevice, `${deviceId}/confirmed`),
        session,
        read: exactlyTrue('confirmed'),
      });
    },

    async issueStatement(key, session, expect) {
      const { audience, windowJkt, requestId } = expect;
      const isRequest = requestId === null || isRequestId(requestId);
      if (!isApplicationName(audience) || !isThumbprint(windowJkt) || !isRequest) {
        return INVALID_REQUEST;
      }
      return call(key, {
        route: SERVICE_ROUTES.issueStatement,
        session,
        body: { audience, windowJkt, ...(requestId !== null && { requestId }) },
        read: body => parseIssuedStatement(body, origin, expect),
      });
    },

    readAccount: (key, session) =>
      call(key, {
        route: SERVICE_ROUTES.readAccount,
        session,
        read: parseAccount,
      }),
    listNotices: (key, session) =>
      call(key, {
        route: SERVICE_ROUTES.listNotices,
        session,
        read: parseNotices,
      }),
    async acceptDocument(key, session, document, version) {
      if (!isDocumentKind(document) || !isPublishedVersion(version)) return INVALID_REQUEST;
      return call(key, {
        route: SERVICE_ROUTES.acceptDocument,
        session,
        body: { document, version },
        read: exactlyTrue('recorded'),
      });
    },
    deleteAccount: (key, session) =>
      call(key, {
        route: SERVICE_ROUTES.deleteAccount,
        session,
        body: DELETION,
        read: parseDeletionAnswer,
      }),
    deleteAccountByDevice: key =>
      call(key, {
        route: SERVICE_ROUTES.deleteAccountByDevice,
        body: DELETION,
        read: parseDeletionAnswer,
      }),
    async keepAccount(key, session, thisDeviceId, removeDeviceId) {
      const removes = removeDeviceId !== null;
      if (removes && (!isUuid(removeDeviceId) || removeDeviceId === thisDeviceId)) {
        return INVALID_REQUEST;
      }
      return call(key, {
        route: { ...SERVICE_ROUTES.keepAccount, longerLimit: removes ? 'removals-today' : null },
        session,
        body: removes ? { removeDeviceId } : {},
        read(body) {
          const kept = parseKept(body);
          return kept?.removed === removes ? kept : null;
        },
      });
    },
    exportAccount: (key, session) =>
      call(key, {
        route: SERVICE_ROUTES.exportAccount,
        session,
        read: parseExport,
      }),
  });
}

const INVALID_REQUEST: ServiceOutcome<never> = Object.freeze({
  ok: false,
  kind: 'invalid-request',
});
const DELETION = Object.freeze({ confirm: DELETION_WORD });

const isToken = text(8192, { pattern: SIGNED_TOKEN });
const isPublishedVersion = text(32, { pattern: /^[a-z0-9-]+$/ });
const isCodeOrNone: Guard<string | undefined> = (code): code is string | undefined =>
  code === undefined || isInvitationCodeShape(code);

function isDirectorySignIn({ idToken, nonceSalt }: DirectorySignIn): boolean {
  return isToken(idToken) && isThumbprint(nonceSalt);
}

function isRegistration({ name, platform, appVersion }: DeviceRegistration): boolean {
  return isAcceptableDeviceName(name) && isComputerPlatform(platform) && isAppVersion(appVersion);
}

function registrationOf({ name, platform, appVersion }: DeviceRegistration): DeviceRegistration {
  return { name, platform, appVersion };
}

function codeMember(invitationCode: string | undefined) {
  return invitationCode === undefined ? {} : { invitationCode };
}

/** Who brings a code tries to sign up, which the service counts apart. */
function withCode(route: ServiceRoute, invitationCode: string | undefined): ServiceRoute {
  return invitationCode === undefined
    ? route
    : { ...route, longerLimit: 'sign-up-tries-this-hour' };
}

function ofComputer(route: ServiceRoute, rest: string): ServiceRoute {
  return { ...route, path: route.path + rest };
}
