/*
 * Signs this computer's person in to the backend by a challenge and its answer. The backend's
 * challenge supplies the windowJkt and requestId that the account client's statement is requested
 * for, and that statement goes back over the same channel. A refusal at either step is returned as
 * it came and ends the sequence.
 */
import type { Refusal } from '../../../shared/coded-error.ts';
import {
  type AccountReply,
  LOCAL_SIGN_IN_AUDIENCE,
  type SignInPurpose,
} from '../../../shared/contracts/account-messages.ts';
import { safely } from '../../../shared/guarded.ts';
import { LOOPBACK_HTTP_BUILT_IN, plainHttpAllowed } from '../../../shared/service-origin.ts';
import { refuse } from './access-core.ts';
import type { WorkspaceAccessOptions } from './access-ports.ts';

type Accepted = { readonly ok: true; readonly value: AccountReply['sign-in'] };

/** Has the account service vouch to the backend for who is signed in on this computer. */
export async function presentStatement(
  options: WorkspaceAccessOptions,
  purpose: SignInPurpose,
  lockBegan: () => boolean,
): Promise<Accepted | Refusal> {
  const { channel, account, issuer } = options;
  const challenge = await channel.challenge();
  if (!challenge.ok) return challenge;
  const { windowJkt, requestId } = challenge.value;
  const issued = await account.requestStatement(LOCAL_SIGN_IN_AUDIENCE, windowJkt, requestId);
  if (!issued.ok) return issued;
  // A lock that began during the two waits stops here, before the statement reaches the backend.
  if (lockBegan()) return refuse('LOCAL_ACCESS_LOCKED_MEANWHILE');
  const { statement } = issued;
  return channel.signIn({ statement, issuer, loopbackHttp: loopbackHttp(options), purpose });
}

/** The build decides first; a caller may only restrict it. */
function loopbackHttp(options: WorkspaceAccessOptions): boolean {
  if (!LOOPBACK_HTTP_BUILT_IN || options.loopbackHttp !== true) return false;
  const allowed = options.plainHttpAllowed ?? plainHttpAllowed;
  // An issuer that does not parse as a URL makes the constructor throw, which counts as not
  // allowed.
  return safely(() => allowed(new URL(options.issuer).hostname), false);
}
