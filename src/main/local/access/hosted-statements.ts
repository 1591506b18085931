/*
 * Hands a hosted window a statement obtained from the account while the workspace is open.
 * Audience, open workspace and sign-in are checked before the request. After it, a lock that began
 * meanwhile or a changed sign-in turns even a successful answer into a refusal.
 */
import { LOCAL_SIGN_IN_AUDIENCE } from '../../../shared/contracts/account-messages.ts';
import { type AccessCore, refuse } from './access-core.ts';
import type { SuspensionMark } from './suspension-mark.ts';
import type { LocalWorkspaceAccess } from './workspace-access.ts';

/** The partner service's window. */
const DEFAULT_HOSTED_AUDIENCES: readonly string[] = ['sagemoor'];

/** Statements for hosted windows, handed out only if nothing changed while they were asked for. */
export function hostedStatements(
  core: AccessCore,
  suspension: SuspensionMark,
): LocalWorkspaceAccess['requestHostedStatement'] {
  const { options, memory, locks } = core;
  const { account, hostedAudiences = DEFAULT_HOSTED_AUDIENCES } = options;

  function signInRefusal() {
    const signIn = account.current();
    if (signIn === null) return refuse('sign-in-needed');
    return signIn.accountId === memory.boundAccountId
      ? null
      : refuse('LOCAL_ACCOUNT_OTHER_ACCOUNT');
  }

  return async (audience, windowJkt, requestId) => {
    // The local sign-in audience is refused even when the `hostedAudiences` option lists it.
    if (audience === LOCAL_SIGN_IN_AUDIENCE || !hostedAudiences.includes(audience)) {
      return refuse('LOCAL_ACCESS_AUDIENCE_REFUSED');
    }
    if (!core.isOpen()) return refuse('LOCAL_ACCESS_NOT_NOW');
    const before = signInRefusal();
    if (before !== null) return before;

    // Must come before the request: a watch begun after the wait would miss a lock raised during
    // it.
    const lockBegan = locks.watch();
    const result = await account
      .requestStatement(audience, windowJkt, requestId)
      .catch(() => refuse('LOCAL_ACCESS_FAILED'));
    if (lockBegan()) return refuse('LOCAL_ACCESS_LOCKED_MEANWHILE');
    const after = signInRefusal();
    if (after !== null) return after;
    if (result.ok) suspension.clearLater();
    return result;
  };
}
