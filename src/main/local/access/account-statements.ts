/*
 * Obtains account statements for two kinds of receiver: the backend, which gets one in answer to
 * its own challenge, and hosted windows, whose caller gets it returned. On both paths a lock that
 * begins during the request turns the result into a refusal. The hosted path also needs an open
 * workspace, and the bound account signed in both before and after the request.
 */
import type { Refusal } from '../../../shared/coded-error.ts';
import {
  type AccountReply,
  LOCAL_SIGN_IN_AUDIENCE,
  type SignInPurpose,
} from '../../../shared/contracts/account-messages.ts';
import { safely } from '../../../shared/guarded.ts';
import { plainHttpAllowed } from '../../../shared/service-origin.ts';
import { type AccessCore, refuse } from './access-core.ts';
import type { WorkspaceAccessOptions } from './access-ports.ts';
import type { AccountWaits } from './account-waits.ts';
import type { BoundAccount } from './bound-account.ts';

type Accepted = { readonly ok: true; readonly value: AccountReply['sign-in'] };

/** Has the account service vouch to the backend for who is signed in on this computer. */
export async function presentStatement(
  options: WorkspaceAccessOptions,
  { unlessLocked }: AccountWaits,
  purpose: SignInPurpose,
  lockBegan: () => boolean,
): Promise<Accepted | Refusal> {
  const { channel, account, issuer } = options;
  const challenge = await channel.challenge();
  if (!challenge.ok) return challenge;
  if (lockBegan()) return refuse('LOCAL_ACCESS_LOCKED_MEANWHILE');
  const { windowJkt, requestId } = challenge.value;
  // A lock ends this wait at once, even if the account service never answers; the request itself
  // runs on and its result is dropped.
  const issued = await unlessLocked(
    account.requestStatement(LOCAL_SIGN_IN_AUDIENCE, windowJkt, requestId),
  );
  if (!issued.ok) return issued;
  if (lockBegan()) return refuse('LOCAL_ACCESS_LOCKED_MEANWHILE');
  const { statement } = issued;
  return channel.signIn({ statement, issuer, loopbackHttp: loopbackHttp(options), purpose });
}

function loopbackHttp({ loopbackHttp, issuer }: WorkspaceAccessOptions): boolean {
  return loopbackHttp === true && safely(() => plainHttpAllowed(new URL(issuer).hostname), false);
}

/** The partner service's window. */
const DEFAULT_HOSTED_AUDIENCES: readonly string[] = ['sagemoor'];

/** Statements for hosted windows, handed out only if nothing changed while they were asked for. */
export function hostedStatements(core: AccessCore, { standing }: BoundAccount) {
  const { options, memory, locks } = core;
  const { account, hostedAudiences = DEFAULT_HOSTED_AUDIENCES } = options;

  function signInRefusal() {
    const signIn = account.current();
    if (signIn === null) return refuse('sign-in-needed');
    return signIn.accountId === memory.boundAccountId
      ? null
      : refuse('LOCAL_ACCOUNT_OTHER_ACCOUNT');
  }

  return async (audience: string, windowJkt: string, requestId?: string | null) => {
    // The local audience is refused even if the configured list contains it, so a statement for
    // the backend is not handed out this way.
    if (audience === LOCAL_SIGN_IN_AUDIENCE || !hostedAudiences.includes(audience)) {
      return refuse('LOCAL_ACCESS_AUDIENCE_REFUSED');
    }
    if (!core.isOpen()) return refuse('LOCAL_ACCESS_NOT_NOW');
    const before = signInRefusal();
    if (before !== null) return before;

    const lockBegan = locks.watch();
    const result = await account
      .requestStatement(audience, windowJkt, requestId)
      .catch(() => refuse('LOCAL_ACCESS_FAILED'));
    if (lockBegan()) return refuse('LOCAL_ACCESS_LOCKED_MEANWHILE');
    // The sign-in may have changed during the wait: if A is bound and B is signed in by now, the
    // issued statement is withheld.
    const after = signInRefusal();
    if (after !== null) return after;
    // An issued statement shows the account is active, so a noted suspension is cleared, through
    // the queue because this function runs outside it.
    if (result.ok) standing.clearLater();
    return result;
  };
}
