/*
 * Presents a sign-in to the account service and turns the answer into a result. A started session
 * is completed and the door's listener is told; a refusal that asks for an invitation code or a
 * free place hands the sign-in to the holder. When the service is unavailable and names a wait,
 * the loop pauses and presents the same sign-in once more.
 */
import { safely } from '../../../../shared/guarded.ts';
import type { HeldSignIn, SignInResult } from '../account-client.ts';
import { failed } from '../account-failures.ts';
import type { ServiceRefusalCode } from '../service/account-codes.ts';
import type { Attempt } from './attempts.ts';
import type { ClientCore } from './client-core.ts';
import type { CompleteSignIn, Started } from './completion.ts';
import type { HeldSignIns } from './held-sign-ins.ts';
import type { PendingSignIn } from './pending-sign-in.ts';

/** Shows a sign-in to the account service, which starts the session or asks for something more. */
export type PresentSignIn = (
  attempt: Attempt,
  pending: PendingSignIn,
  given?: { readonly authTime?: number | null; readonly invitationCode?: string | undefined },
) => Promise<SignInResult>;

/** What the service asks for without having spent anything, so that the same sign-in may return. */
const ASKS_FOR: Partial<Record<ServiceRefusalCode, HeldSignIn['next']>> = {
  'signup-code-required': 'invitation-code',
  'signup-code-refused': 'invitation-code',
  'device-limit-reached': 'way-back',
};

export function signInPresentation(
  core: ClientCore,
  held: HeldSignIns,
  complete: CompleteSignIn,
): PresentSignIn {
  const { log, heard, onDoorSignedIn } = core;

  async function completed(
    attempt: Attempt,
    pending: PendingSignIn,
    started: Started,
    authTime: number | null,
  ) {
    const result = await complete(attempt, pending, started, authTime);
    const { way } = pending;
    if (result.ok && way !== 'email' && onDoorSignedIn) {
      const { accountId } = result.signIn;
      // The listener hears only of a completed sign-in, and what it returns is ignored.
      const fact = Object.freeze({ way, accountId, loginHint: pending.address() });
      safely(() => onDoorSignedIn(fact), undefined);
    }
    return result;
  }

  return async (attempt, pending, { authTime = null, invitationCode } = {}) => {
    for (;;) {
      const started = await pending.start(invitationCode);
      if (started.ok) return completed(attempt, pending, started, authTime);

      const failure = await core.signInFailureOf(started);
      if (started.kind !== 'refused' || pending.way === 'email') return failure;
      // Tells the caller that the code given with this try was not used up; without a code the
      // failure goes on unchanged.
      const refusal =
        invitationCode === undefined
          ? failure
          : Object.freeze({ ...failure, invitationCodeNotUsed: true as const });
      const next = ASKS_FOR[started.code];
      if (next) return held.hold(attempt, pending, next, refusal);
      if (started.code !== 'service-unavailable' || pending.way === 'microsoft') return refusal;
      if (pending.retried) return Object.freeze({ ...refusal, afterAutomaticRetry: true });

      const { retryAfterSeconds: seconds } = started;
      // The wait must end while the service would still take the sign-in: with 15 seconds
      // remaining, a wait of 20 is refused at once, while with 60 remaining it goes ahead.
      if (seconds === null || seconds * 1000 >= pending.remainingMs()) return refusal;
      // Kept on the sign-in and not in this call, so the repeat stays spent when it is held and
      // presented again later.
      pending.retried = true;
      log({ event: 'sign-in-waiting', count: seconds });
      // Queued, so listeners run only after the pause below has been asked for.
      queueMicrotask(() => heard.waiting.tell(seconds));
      if (!(await attempt.pause(seconds * 1000))) return attempt.cutShort();
      // The computer may have slept through the wait.
      if (pending.remainingMs() <= 0) return failed('sign-in-expired');
    }
  };
}
