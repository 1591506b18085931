/*
 * Maps the service's addresses to what is done there, and shapes the answers. `routeAt` picks a
 * route by address and method, and the caller then runs its `answer` with a request whose proof
 * has been checked. A handler reads the body by its guards, finds out who asks, either from a
 * session or from a directory's sign-in, and leaves most decisions to `accounts`, `sessions`,
 * `signIns` and `statements`. Refusals are thrown, so a handler that returns has succeeded.
 * Handlers work on the shared account entries directly and count on requests being answered one at
 * a time.
 */
import { DELETION_WORD } from '../../src/main/local/account/service/account-codes.ts';
import { isDocumentKind } from '../../src/main/local/account/service/answers/account-answers.ts';
import {
  isAppVersion,
  isComputerPlatform,
} from '../../src/main/local/account/service/answers/computer-answers.ts';
import {
  isApplicationName,
  isRenewalHandle,
  isRequestId,
  isThumbprint,
} from '../../src/main/local/account/service/text-forms.ts';
import { LOCAL_LEGAL_DOCUMENTS } from '../../src/main/local/documents/legal-documents.ts';
import { isAcceptableDeviceName } from '../../src/shared/computer-names.ts';
import { LOCAL_SIGN_IN_AUDIENCE } from '../../src/shared/contracts/account-messages.ts';
import {
  isUuid,
  oneOf,
  readRecord,
  record,
  type Shape,
  text,
} from '../../src/shared/strict-read.ts';
import type { AccountEntry, ComputerEntry } from './account-book.ts';
import type { Accounts, ServiceRules } from './accounts.ts';
import { insist } from './refusal.ts';
import type { Caller, Sessions } from './sessions.ts';
import type { SignInChecks } from './sign-in-checks.ts';
import type { Statements } from './statements.ts';

/**
 * `rules` and `now` are functions because a command can change both while the service runs.
 */
interface RoutePorts {
  readonly entries: readonly AccountEntry[];
  readonly accounts: Accounts;
  readonly sessions: Sessions;
  readonly signIns: SignInChecks;
  readonly statements: Statements;
  readonly rules: () => ServiceRules;
  readonly now: () => number;
}

/** A request whose proof held. */
interface ProvedAsk {
  /**
   * The thumbprint of the key that signed the proof. By it a computer is recognised, with or
   * without a session.
   */
  readonly jkt: string;
  readonly bearer: string;
  readonly session: string;
  /** What the address names after "/v1/devices/". */
  readonly deviceId: string;
  readonly body: unknown;
}

export interface RouteAnswer {
  readonly status: number;
  readonly body: object;
}

/** The applications for which statements are written. */
const APPLICATIONS = [LOCAL_SIGN_IN_AUDIENCE, 'sagemoor'];

const isToken = text(8192);
const isDevice = record({
  name: isAcceptableDeviceName,
  platform: isComputerPlatform,
  appVersion: isAppVersion,
});
const ID_TOKEN = { idToken: isToken, nonceSalt: isThumbprint };
/**
 * The body has to carry this exact word, so a bare request can't start a deletion.
 */
const DELETION = { confirm: oneOf([DELETION_WORD]) };

/** Each route by its name, method and address; "*" stands for a computer's id. */
export function serviceRoutes(ports: RoutePorts) {
  const { entries, accounts, sessions, signIns, statements, rules } = ports;
  const callerOf = ({ session, jkt }: ProvedAsk) => sessions.callerOf(session, jkt);

  // While Microsoft sign-in is switched off, its routes answer as if they didn't exist, before the
  // token is looked at.
  function microsoft({ bearer, jkt }: ProvedAsk) {
    insist(rules().microsoftOffered, 'not-found');
    return signIns.microsoft(bearer, jkt);
  }

  // Follows `enter` or `takePlace`. Signing in doesn't call off a waiting deletion, so the due
  // date goes along for the computer to show.
  function started(caller: Caller): RouteAnswer {
    const { account, computer } = caller;
    return {
      status: 201,
      body: {
        ...sessions.start(caller),
        accountId: account.accountId,
        deviceId: computer.deviceId,
        signupCompletedVia: account.way,
        deletionDueAt: account.deletion?.dueAt ?? null,
        provisional: !account.confirmed,
      },
    };
  }

  function wayBackList(account: AccountEntry): RouteAnswer {
    const devices = account.computers.map(computer => ({
      ...shownComputer(computer),
      removable: accounts.isRemovable(computer),
    }));
    return ok({ devices });
  }

  function deletion({ state, deletion }: AccountEntry): RouteAnswer {
    // 200 means that the account has ended at once, as with a waiting time of 0 days; 202 means
    // that the deletion is waiting and can still be called off.
    return state === 'deleted' ? ok({ deleted: true }) : { status: 202, body: { deletion } };
  }

  function accountOf({ account }: Caller) {
    return {
      accountId: account.accountId,
      state: account.state,
      signupCompletedVia: account.way,
      email: account.email,
      emailVerified: true,
      displayName: account.name,
      createdAt: account.createdAt,
      documents: account.documents,
      deletion: account.deletion,
      freshSignInRequired: rules().freshSignInRequired,
    };
  }

  // `current` is found by identity, so the caller must hold the very entry from
  // `account.computers`, not a copy.
  const devicesOf = ({ account, computer }: Caller) =>
    account.computers.map(other => ({ ...shownComputer(other), current: other === computer }));

  /** A computer isn't told what it did itself, or what was before it. */
  const noticesOf = ({ account, computer }: Caller) =>
    account.notices.filter(
      ({ newDevice, actingDevice, createdAt }) =>
        createdAt >= computer.createdAt &&
        [newDevice, actingDevice].every(named => named?.deviceId !== computer.deviceId),
    );

  // The keys are also the names by which a fault command picks a route; renaming one changes what
  // such commands must say.
  return Object.freeze({
    startSession: route('POST', '/v1/sessions', ask => {
      const { device, invitationCode, ...shown } = read(
        ask,
        { device: isDevice, ...ID_TOKEN },
        { invitationCode: text(128) },
      );
      // `shown` holds the id token and its salt, which are checked together with the bearer token
      // and the proving key.
      const signIn = signIns.directory(ask.bearer, { ...shown, jkt: ask.jkt });
      return started(accounts.enter(signIn, ask.jkt, device, invitationCode));
    }),
    issueSignInNonce: route('POST', '/v1/sign-in/nonce', ({ jkt }) => {
      insist(rules().microsoftOffered, 'not-found');
      return ok(signIns.microsoftNonce(jkt));
    }),
    startMicrosoftSession: route('POST', '/v1/sessions/microsoft', ask => {
      const { device, invitationCode } = read(
        ask,
        { device: isDevice },
        { invitationCode: text(128) },
      );
      // The body has been read by now, so a malformed one is refused before the Microsoft sign-in
      // is looked at.
      return started(accounts.enter(microsoft(ask), ask.jkt, device, invitationCode));
    }),

    listRecoveryDevices: route('GET', '/v1/recovery/devices', ({ bearer, jkt }) =>
      wayBackList(accounts.forWayBack(signIns.directory(bearer), jkt)),
    ),
    recoverySession: route('POST', '/v1/recovery/sessions', ask => {
      const { removeDeviceId, device, ...shown } = read(ask, {
        removeDeviceId: isUuid,
        device: isDevice,
        ...ID_TOKEN,
      });
      const signIn = signIns.directory(ask.bearer, { ...shown, jkt: ask.jkt });
      return started(accounts.takePlace(signIn, ask.jkt, device, removeDeviceId));
    }),
    listMicrosoftRecoveryDevices: route('GET', '/v1/recovery/devices/microsoft', ask =>
      wayBackList(accounts.forWayBack(microsoft(ask), ask.jkt)),
    ),
    recoverMicrosoftSession: route('POST', '/v1/recovery/sessions/microsoft', ask => {
      const { removeDeviceId, device } = read(ask, { removeDeviceId: isUuid, device: isDevice });
      return started(accounts.takePlace(microsoft(ask), ask.jkt, device, removeDeviceId));
    }),

    renewSession: route('POST', '/v1/sessions/renew', ask => {
      // Doesn't go through `callerOf`: the renewal handle and the key decide here, not the session
      // token.
      const { renewalHandle } = read(ask, { renewalHandle: isRenewalHandle });
      return ok(sessions.renew(renewalHandle, ask.jkt));
    }),
    endSession: route('DELETE', '/v1/sessions/current', ask => {
      // Ends the session only. The computer stays in the account and still counts towards the
      // limit.
      callerOf(ask).computer.chain = null;
      return ok({ signedOut: true });
    }),

    listDevices: route('GET', '/v1/devices', ask =>
      ok({ devices: devicesOf(callerOf(ask)), maxDevices: rules().maxDevices }),
    ),
    renameDevice: route('PATCH', '/v1/devices/*', ask => {
      const { name } = read(ask, { name: isAcceptableDeviceName });
      const { account } = callerOf(ask);
      // Searched only within the caller's own account, so another account's computer is answered
      // like one that doesn't exist.
      const computer = account.computers.find(({ deviceId }) => deviceId === ask.deviceId);
      insist(computer, 'not-found');
      Object.assign(computer, { name });
      return ok({ renamed: true });
    }),
    removeDevice: route('DELETE', '/v1/devices/*', ask => {
      const accountRemoved = accounts.remove(callerOf(ask), ask.deviceId);
      // `accountRemoved` appears only when it is true; spreading `false` adds nothing.
      return ok({ removed: true, ...(accountRemoved && { accountRemoved }) });
    }),
    confirmDevice: route('POST', '/v1/devices/*/confirmed', ask => {
      const { account, computer } = callerOf(ask);
      // A computer can confirm only itself, not another one of the same account.
      insist(ask.deviceId === computer.deviceId, 'not-found');
      account.confirmed = true;
      return ok({ confirmed: true });
    }),

    issueStatement: route('POST', '/v1/statements', ask => {
      const asked = read(
        ask,
        { audience: isApplicationName, windowJkt: isThumbprint },
        { requestId: isRequestId },
      );
      const caller = callerOf(ask);
      insist(APPLICATIONS.includes(asked.audience), 'application-unknown');
      // An unconfirmed account gets statements for the local sign-in audience alone; for the other
      // application on the list it is refused until `confirmDevice` has run.
      const confirmed = caller.account.confirmed || asked.audience === LOCAL_SIGN_IN_AUDIENCE;
      insist(confirmed, 'account-not-confirmed');
      return ok(statements.issue(caller, asked));
    }),

    readAccount: route('GET', '/v1/account', ask => ok(accountOf(callerOf(ask)))),
    listNotices: route('GET', '/v1/account/notices', ask =>
      ok({ notices: noticesOf(callerOf(ask)) }),
    ),
    acceptDocument: route('POST', '/v1/account/documents', ask => {
      const { document, version } = read(ask, {
        document: isDocumentKind,
        version: text(32),
      });
      const { account } = callerOf(ask);
      const published = LOCAL_LEGAL_DOCUMENTS.documents[document].version;
      insist(version === published, 'document-not-published');
      // Keeps one acceptance for each kind of document: accepting version 2 after version 1 leaves
      // only version 2, with its own time.
      account.documents = account.documents.filter(known => known.document !== document);
      account.documents.push({ document, version, acceptedAt: instantOf(ports.now()) });
      return ok({ recorded: true });
    }),
    deleteAccount: route('POST', '/v1/account/deletion', ask => {
      read(ask, DELETION);
      const caller = callerOf(ask);
      accounts.insistFresh(caller);
      accounts.askDeletion(caller);
      return deletion(caller.account);
    }),
    deleteAccountByDevice: route('POST', '/v1/account/deletion/by-device', ask => {
      read(ask, DELETION);
      // Works without a session, by the device key alone, for people whose account is suspended.
      const ofKey = entries.flatMap(account =>
        account.computers
          .filter(({ jkt }) => jkt === ask.jkt)
          .map(computer => ({ account, computer })),
      );
      // The same key may also stand in accounts that have ended. A living one is preferred; if
      // there is none, the first ended one is taken, so that the answer is 'account-deleted' and
      // not 'not-found'.
      const caller = ofKey.find(({ account }) => account.state !== 'deleted') ?? ofKey[0];
      insist(caller, 'not-found');
      insist(caller.account.state !== 'deleted', 'account-deleted');
      // Any other living account has to go through `deleteAccount`, with its session and the check
      // for a fresh sign-in.
      insist(caller.account.state === 'suspended', 'account-not-suspended');
      accounts.askDeletion(caller);
      return deletion(caller.account);
    }),
    keepAccount: route('POST', '/v1/account/deletion/keep', ask => {
      const { removeDeviceId } = read(ask, {}, { removeDeviceId: isUuid });
      const caller = callerOf(ask);
      if (removeDeviceId !== undefined) {
        // Removing itself would take away the very computer that is to keep the account.
        insist(removeDeviceId !== caller.computer.deviceId, 'bad-request');
        // Has to come before `keep`: `remove` checks the caller's sign-in against the waiting
        // deletion, and `keep` clears it. If the removal is refused, the deletion goes on waiting.
        accounts.remove(caller, removeDeviceId);
      }
      accounts.keep(caller);
      return ok({ kept: true, removed: removeDeviceId !== undefined });
    }),
    exportAccount: route('GET', '/v1/account/export', ask => {
      const caller = callerOf(ask);
      accounts.insistFresh(caller);
      // The other computers are told of the export. The notice is missing from the export itself,
      // because `noticesOf` leaves out what the caller did.
      accounts.note(caller.account, 'account-exported', { acting: caller.computer });
      return ok({
        format: 'vimra-account-export/v1',
        exportedAt: instantOf(ports.now()),
        account: accountOf(caller),
        devices: devicesOf(caller),
        notices: noticesOf(caller),
      });
    }),
  });
}

type Routes = ReturnType<typeof serviceRoutes>;
export type RouteName = keyof Routes;

/** The route that stands at this address, with the computer that the address names. */
export function routeAt(routes: Routes, method: string, path: string) {
  // `/v1/devices/<id>/confirmed` splits into an empty part, `v1`, `devices`, the id and
  // `confirmed`, so the id is at index 3. In `/v1/sessions/renew` that place holds `renew`, which
  // is no UUID, and the path is compared unchanged.
  const deviceId = path.split('/')[3] ?? '';
  const pattern = isUuid(deviceId) ? path.replace(deviceId, '*') : path;
  // Several routes may share an address, as PATCH and DELETE do for a computer. Looking for the
  // address first tells an unknown one from a known one asked with the wrong method.
  const there = (Object.keys(routes) as RouteName[]).filter(name => routes[name].path === pattern);
  insist(there.length > 0, 'not-found');
  const name = there.find(known => routes[known].method === method);
  insist(name, 'method-not-allowed');
  return { name, route: routes[name], deviceId };
}

interface Route {
  readonly method: string;
  readonly path: string;
  answer(ask: ProvedAsk): RouteAnswer;
}

function route(method: string, path: string, answer: Route['answer']): Route {
  return { method, path, answer };
}

/**
 * Lets a handler state its body as guards and get the matching types back; a body that doesn't fit
 * ends the request here.
 */
function read<Required extends Shape, Optional extends Shape = Record<never, never>>(
  { body }: ProvedAsk,
  required: Required,
  optional?: Optional,
) {
  const given = readRecord(body, required, optional);
  insist(given, 'bad-request');
  return given;
}

function ok(body: object): RouteAnswer {
  return { status: 200, body };
}

function instantOf(ms: number): string {
  return new Date(ms).toISOString();
}

/**
 * Names what may be shown, so the key's thumbprint, `authTime` and the session chain with its
 * handles stay out of answers. A new field of the entry remains hidden until it is added here.
 */
function shownComputer({
  deviceId,
  name,
  platform,
  appVersion,
  createdAt,
  lastSeenAt,
}: ComputerEntry) {
  return { deviceId, name, platform, appVersion, createdAt, lastSeenAt };
}
