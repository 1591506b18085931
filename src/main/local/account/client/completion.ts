/*
 * Turns a session that the service has just started into the sign-in kept on this computer. The
 * session is first checked against its account, the way used and the service's device list, then
 * handed to the keeper, and only after that are the way remembered and followers told. Any refusal
 * before the keeper has adopted it also ends the session at the service. The helpers for the
 * record, the result and the ending are exported, so that other steps can treat sessions alike.
 */
import type { SignInWay } from '../../../../shared/contracts/local-window-contract.ts';
import type { AccountRefusal, AccountSignIn, SignInResult } from '../account-client.ts';
import { failed } from '../account-failures.ts';
import type { Authentication } from '../browser/sign-in-results.ts';
import type { AccountCode } from '../service/account-codes.ts';
import type { ServiceOutcome } from '../service/account-service.ts';
import { doorOfAccountWay, signInCanBeFresh } from '../service/account-ways.ts';
import type { Account } from '../service/answers/account-answers.ts';
import type { StartedSession } from '../service/answers/session-answers.ts';
import type { DeviceKey } from '../stored/device-key.ts';
import { type AccountRecord, MAX_RECORD_REPEAT_SECONDS } from '../stored/sign-in-record.ts';
import type { Attempt } from './attempts.ts';
import type { ClientCore } from './client-core.ts';
import type { PendingSignIn } from './pending-sign-in.ts';
import type { ShownAccounts } from './shown-account.ts';

export type Started = ServiceOutcome<StartedSession> & { readonly ok: true };

/** Keeps a session that the service has started, or ends it there: none is left without a record. */
export type CompleteSignIn = (
  attempt: Attempt,
  pending: Pick<PendingSignIn, 'way' | 'key'>,
  started: Started,
  authTime: number | null,
) => Promise<SignInResult>;

export function signInCompletion(core: ClientCore, shown: ShownAccounts): CompleteSignIn {
  const { keeper, log, scheduler, service, settings } = core;

  // With fewer than two ways there is nothing to choose between. A failing read or write is only
  // logged, because the session is already kept by now and the sign-in must still count as done.
  async function rememberWay(way: SignInWay, accountId: string) {
    // It would be the one recommended right after the person was told that it was the wrong one.
    if (core.availableWays.length < 2 || core.isOtherAccount?.(accountId)) return;
    try {
      if ((await core.lastWay.read()) !== way) await core.lastWay.write(way);
    } catch {
      log({ event: 'storage-failed', code: 'sign-in-way' });
    }
  }

  return async (attempt, { way, key }, started, authTime) => {
    const { value: session } = started;
    // Read before the calls below, so that the time they take doesn't make the session look
    // younger than it is.
    const issuedAtMs = scheduler.now();
    // The refusal is returned at once; ending the session runs on in the background.
    const giveUp = (refusal: AccountRefusal) => {
      endUnkept(core, key, session);
      return refusal;
    };
    const read = await service.readAccount(key, session.sessionToken);
    if (!read.ok) return giveUp(core.failureOf(read));
    const account = read.value;
    const unfit = whyUnfit(session, account, way, attempt.authentication);
    if (unfit) return giveUp(failed(unfit));
    if (await namesAnotherComputer(core, key, session)) {
      return giveUp(failed('service-answer-invalid'));
    }

    const record: AccountRecord = {
      accountId: session.accountId,
      issuer: settings.serviceOrigin,
      signupCompletedVia: account.signupCompletedVia ?? session.signupCompletedVia ?? '',
      ...chainOf(started, authTime),
    };
    try {
      // Adopting comes after all checks, so no unfit session reaches the keeper. If it throws, the
      // session is ended like any other that isn't kept.
      await keeper.adoptNew(record, session, issuedAtMs);
    } catch {
      return giveUp(failed('storage-failed'));
    }
    // Cleared only now: while a sign-in with a new key hasn't succeeded, signInFailureOf may still
    // replace that key when the service says it is in use.
    core.inForce.isDeviceKeyNew = false;
    shown.keep(account);
    log({ event: 'sign-in-completed' });
    await rememberWay(way, account.accountId);
    // Whoever hears of another account than the workspace's ends its session right away.
    core.tellChange('signed-in');
    // The sign-in is read again after the awaits above. If the client was closed meanwhile, it is
    // null and the result becomes 'closed'.
    return signInResult(core.current(), attempt.authentication, authTime, session);
  };
}

/**
 * The service would vouch for no such sign-in; and whoever removed this computer from the account
 * would remove the other one.
 */
export async function namesAnotherComputer(
  { service }: ClientCore,
  key: DeviceKey,
  { sessionToken, deviceId }: StartedSession,
): Promise<boolean> {
  const listed = await service.listDevices(key, sessionToken);
  // Only a contradiction counts. If the session says device "a" and the list marks "b" as current,
  // this is true; if the list can't be read or marks no device as current, it is false.
  return listed.ok && listed.value.devices.some(one => one.current && one.deviceId !== deviceId);
}

/** Ends a session that is not kept here. Nobody waits for the answer: a silent service has none. */
export function endUnkept(
  { guarded, service }: ClientCore,
  key: DeviceKey,
  { sessionToken }: StartedSession,
) {
  // The promise is dropped, so guarded is needed here: a fault becomes a log entry instead of an
  // unhandled rejection.
  void guarded('sign-in', () => service.endSession(key, sessionToken));
}

/** What a new chain of sessions puts into the record. */
export function chainOf(
  { value: session, serverTimeMs }: Started,
  authTime: number | null,
): Omit<AccountRecord, 'accountId' | 'issuer' | 'signupCompletedVia'> {
  // The sign-in time is the service's, not this computer's. The repeat time is capped at the
  // record's maximum. Freshness depends on authTime being known at all, so even 0 counts as fresh.
  return {
    deviceId: session.deviceId,
    signedInAtMs: serverTimeMs,
    renewalHandle: session.renewalHandle,
    presenting: false,
    presentingSinceMs: null,
    renewalRepeatSeconds: Math.min(session.renewalRepeatSeconds, MAX_RECORD_REPEAT_SECONDS),
    signOutPending: false,
    deletionDueAt: session.deletionDueAt,
    chainStartFresh: authTime !== null,
    chainStartProvisional: session.provisional,
  };
}

export function signInResult(
  signIn: AccountSignIn | null,
  authentication: Authentication,
  authTime: number | null,
  { deletionDueAt }: StartedSession,
): SignInResult {
  if (signIn === null) return failed('closed');
  return Object.freeze({
    ok: true,
    signIn,
    ...(authentication === 'fresh' && {
      authentication: Object.freeze({ requested: 'fresh', authTime }),
    }),
    ...(deletionDueAt !== null && { deletionDueAt }),
  });
}

/**
 * Null means that the session fits. The account must match first, then the way, and last the wish
 * for a fresh sign-in.
 */
function whyUnfit(
  session: StartedSession,
  account: Account,
  way: SignInWay,
  authentication: Authentication,
): AccountCode | null {
  if (account.accountId !== session.accountId) return 'service-answer-invalid';
  const stated = [session.signupCompletedVia, account.signupCompletedVia].filter(
    one => one !== null,
  );
  // An empty list passes every(), hence the length check. With neither side stating a way, google
  // is refused as 'service-answer-invalid', while a usual email sign-in passes, since email isn't
  // compared. A fresh email sign-in would be refused as 'sign-in-cannot-be-fresh'.
  const all = (fits: (one: string) => boolean) => stated.length > 0 && stated.every(fits);
  if (way !== 'email' && !all(one => doorOfAccountWay(one) === way)) {
    return 'service-answer-invalid';
  }
  return authentication === 'fresh' && !all(signInCanBeFresh) ? 'sign-in-cannot-be-fresh' : null;
}
